import { htmlOfText } from '../../shared/html_text';
import { i18n } from '../../shared/i18n/current';
import { Alert } from '../base/alert/alert';
import { forgetSignedIn } from '../base/cache/drafts';
import { conf } from '../base/conf';
import { reportFailure } from '../base/error_reporting/error_reporting';
import { Events } from '../base/halvoran/events';
import { mayLoseSketch } from '../base/on_screen';
import type { ApiResult } from '../sync/service_types';
import { copyStoresAside } from '../sync/storage/local_store';
import { hasFilesOnTheWay } from '../sync/upload/on_the_way';
import { tellUnsentPlaces } from '../view/common/unsent_words';
import type { Controller } from './controller';
import { signOutLocally, writesEnded } from './sign_out';

export interface LogoutOptions {
  /** Neither asks nor drops what was not sent yet. */
  force?: boolean;
  logoutAtServer?: boolean;
  /** What this machine holds is copied to a folder of its own before it is emptied. */
  keepsCopy?: boolean;
}

const longestLogoutMs = 5000;
const onItsWayMs = 1500;

/** Signs out, asked or not. */
export class Account {
  #leaving: Promise<void> | undefined;
  #isAskedToUpdate = false;

  constructor(private readonly controller: Controller) {}

  get isLeaving(): boolean {
    return this.#leaving !== undefined;
  }

  async logout({ force = false, logoutAtServer = true, keepsCopy = false }: LogoutOptions = {}): Promise<void> {
    console.log('CTRL: logout', { force, logoutAtServer, keepsCopy });
    if (!force && !((await mayLoseSketch()) && (await this.#mayLoseWords()) && (await this.#mayLoseUnsent()))) return;
    await this.leave({ force, logoutAtServer, keepsCopy });
    if (conf.localAuth) void this.controller.showAppContent('login');
    else location.replace(`/logout${force ? `?redirect=${encodeURIComponent(location.pathname)}` : ''}`);
  }

  /** Ends the signed-in run with all that it has left here; whoever asks meanwhile waits for the same end. */
  leave({ force = false, logoutAtServer = true, keepsCopy = false }: LogoutOptions = {}): Promise<void> {
    this.#leaving ??= this.#leave(force, logoutAtServer, keepsCopy).finally(() => {
      this.#leaving = undefined;
    });
    return this.#leaving;
  }

  /**
   * Tells that the token no longer counts, unless it was that of an outside service, or a password that was wrong. Only a
   * service that knows the sign-in to have ended still has the person's data: another one may have taken its place.
   */
  handleAPI401Error(response: ApiResult | undefined): void {
    const { service, code } = response?.body?.error ?? {};
    if (service || code === 'AUTHENTICATION_FAILED') return;
    // A web server before the service asks for a password of its own, which says nothing about this sign-in.
    if (response && response.body === undefined) return;
    if (this.#leaving || !this.controller.service.isAuthenticated()) return;
    void this.logout({ force: true, logoutAtServer: false, keepsCopy: code !== 'SIGN_IN_ENDED' });
  }

  handleMinVersionError(): void {
    console.log('CTRL: API Response [400]. Source version is smaller than minimum version');
    const { viewApp } = this.controller;
    if (viewApp) {
      viewApp.showForceUpdatePopup();
      return;
    }
    // Every further call of the service is refused alike.
    if (this.#isAskedToUpdate) return;
    this.#isAskedToUpdate = true;
    const isDesktop = conf.runEnv === 'desktop';
    const text = isDesktop
      ? 'The latest version of Zuvo is ready and waiting. Go to "Zuvo" in the menu at the top of the app and tap "Check for updates" to get the new update.'
      : 'The latest version of Zuvo is ready and waiting, so we need to update your app. It won’t take long.';
    Alert.custom(
      {
        type: 'warning',
        title: i18n.getSingular('Time for a quick update!'),
        text: i18n.getSingular(text),
        showCancelButton: true,
        cancelButtonText: i18n.getSingular('Logout'),
        showConfirmButton: !isDesktop,
        confirmButtonText: i18n.getSingular('Update Zuvo'),
      },
      (isConfirmed) => {
        this.#isAskedToUpdate = false;
        if (isConfirmed) location.reload();
        else void this.logout({ force: true });
      },
    );
  }

  async #mayLoseWords(): Promise<boolean> {
    const { entityManager } = this.controller.session ?? {};
    if (!entityManager?.user) return true;
    // What saves itself when its field goes is sent before the program asks for what was not sent.
    Events.trigger('app:closing');
    await entityManager.whenWhole({ isUrgent: true });
    const places = tellUnsentPlaces(entityManager);
    if (!places.length) return true;
    const question = i18n.getSingular(
      'You have unsent words or files, are you sure you want to logout? If you logout they will be lost.',
    );
    const text = [question, '', ...places].map(htmlOfText).join('<br>');
    return new Promise((resolve) => Alert.confirm(text, resolve, { isRisky: true, html: true }));
  }

  async #mayLoseUnsent(): Promise<boolean> {
    const { outboundMessageManager, entityManager } = this.controller.session ?? {};
    const { user } = outboundMessageManager ?? {};
    if (!user || !outboundMessageManager) return true;
    // Right after a start nothing is sent before.
    await entityManager?.whenWhole({ isUrgent: true });
    const hasUnsent = (): boolean => hasFilesOnTheWay() || outboundMessageManager.countUnsentMessages(user.id) > 0;
    // The very click that signs out tells the service that the person is active: what is on its way is no loss.
    const giveUpAt = performance.now() + onItsWayMs;
    while (this.controller.isOnline && hasUnsent() && performance.now() < giveUpAt) {
      // oxlint-disable-next-line eslint/no-await-in-loop -- asks again and again
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    if (!hasUnsent()) return true;
    const question = i18n.getSingular(
      'You have unsynced changes, are you sure you want to logout? If you logout your unsynced changes will be lost.',
    );
    return new Promise((resolve) => Alert.confirm(question, resolve, { isRisky: true }));
  }

  async #leave(force: boolean, logoutAtServer: boolean, keepsCopy: boolean): Promise<void> {
    const { controller } = this;
    const session = controller.session ?? controller.createSession();
    controller.closeApp();
    session.end();
    if (keepsCopy && conf.supportOffline) await this.#setAside();
    if (logoutAtServer) await this.#logoutAtServer();
    controller.storage.clear();
    if (conf.runEnv === 'desktop') hostBridge.updateBadge(0, false);
    // Like unsent messages, words wait for somebody who has not asked to go.
    forgetSignedIn(session.entityManager.user?.id, { keepsDrafts: force });
    await signOutLocally({ service: controller.service, session, keepsUnsentMessages: force });
    controller.forgetSession();
  }

  /** Nothing is emptied without the copy: it is tried until it succeeds. */
  async #setAside(): Promise<void> {
    await writesEnded();
    try {
      const folder = await copyStoresAside();
      if (!folder) return;
      Alert.custom({
        type: 'info',
        title: i18n.getSingular('You were signed out'),
        text: i18n.getSingular(
          'The service does not know your sign-in any more. Please sign in again. What this computer held of your work was copied to {{folder}}',
          { folder },
        ),
      });
    } catch (error) {
      reportFailure('The local stores could not be copied', error);
      const text = i18n.getSingular(
        'The service does not know your sign-in, and what this machine holds of your work could not be copied to a safe place. Make room on the disk and try again.',
      );
      await new Promise<void>((resolve) => {
        const title = i18n.getSingular('Something went wrong');
        Alert.custom({ type: 'error', title, text, confirmButtonText: i18n.getSingular('Try again') }, () => resolve());
      });
      await this.#setAside();
    }
  }

  /** Whatever the answer: without one the sign-out goes on soon. */
  #logoutAtServer(): Promise<void> {
    return new Promise((resolve) => {
      const request = this.controller.service.auth.logout(() => {
        clearTimeout(timer);
        resolve();
      });
      const timer = setTimeout(() => request.abort(), longestLogoutMs);
    });
  }
}
