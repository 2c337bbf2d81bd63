import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { clipText } from '../../base/text/util';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { ReleaseNotice } from './release_notice';

const seenKey = 'GDPR_PRIVACY_POLICY_UPDATE';
const maxNameLength = 22;

/** Shows itself a moment after it is drawn, and remembers for the user that it was seen. */
export class PrivacyPolicyUpdate extends ReleaseNotice {
  readonly timeout = 2000;
  readonly #entityManager: EntityStore;
  #isStarted = false;

  constructor({ entityManager }: { entityManager: EntityStore }) {
    super(entityManager);
    this.#entityManager = entityManager;
    this.modal.on('hiding', () => this.#remember());
  }

  override render(): this {
    super.render();
    if (this.#isStarted) return this;
    this.#isStarted = true;
    this.after(this.timeout, () => {
      sendWebEvent('Marketing', 'Privacy Policy Popup - Viewed', 'Privacy Policy');
      this.modal.show();
    });
    return this;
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

  #remember(): void {
    const { user } = this.#entityManager;
    user?.updateSeenInfoMessagesValues(
      this.#entityManager,
      new PatchBuilder().add('seenInfoMessages', seenKey).getPatches(),
    );
  }
}
