import { i18n } from '../../../shared/i18n/current';
import { clipText } from '../../base/text/util';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { PRIVACY_POLICY_UPDATE_KEY } from './keys';
import { markAsSeen } from '../common/seen';
import { ReleaseNotice } from './release_notice';

const maxNameLength = 22;

/** Comes a moment after it is asked for, and remembers for the user that it was seen. */
export class PrivacyPolicyUpdate extends ReleaseNotice {
  readonly timeout = 2000;
  readonly #entityManager: EntityStore;
  #isStarted = false;

  constructor({ entityManager }: { entityManager: EntityStore }) {
    super(entityManager);
    this.#entityManager = entityManager;
    this.modal.on('hiding', () => markAsSeen(entityManager, PRIVACY_POLICY_UPDATE_KEY));
  }

  override render(): this {
    if (!this.#isStarted) this.after(this.timeout, () => super.render());
    this.#isStarted = true;
    return this;
  }

  protected override onOpen(): void {
    sendWebEvent('Marketing', 'Privacy Policy Popup - Viewed', 'Privacy Policy');
  }

  protected notice(): ReturnType<ReleaseNotice['notice']> {
    const name = clipText(this.#entityManager.user?.getFirstName() ?? '', maxNameLength);
    return {
      title: i18n.getSingular('A clearer privacy policy'),
      text: i18n.getSingular('Hi {{name}}, it now says in plain words what we keep, and for how long.', { name }),
      button: i18n.getSingular('Read it'),
      path: '/privacy-policy/',
    };
  }
}
