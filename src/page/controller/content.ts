import type { Controller } from './controller';

export type ContentOptions = Readonly<Record<string, unknown>>;

const authContents = {
  login: 'showLogin',
  signup: 'showSignup',
  'two-factor-auth': 'showTwoFactorAuth',
  'activation-required': 'showActivationRequired',
} as const;

/** Brings what was asked for onto the screen. */
export class Content {
  constructor(private readonly controller: Controller) {}

  async show(contentId: string, options: ContentOptions = {}): Promise<void> {
    const { controller } = this;
    controller.viewAuth?.remove();
    controller.viewAuth = undefined;
    if (contentId in authContents) {
      await controller[authContents[contentId as keyof typeof authContents]](options as never);
      return;
    }
    if (!controller.service.isAuthenticated()) {
      await controller.showLogin();
      return;
    }
    if (!controller.viewApp && !(await controller.showApp())) return;
    controller.viewApp?.renderContent(contentId, options);
  }
}
