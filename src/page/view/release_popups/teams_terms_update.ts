import { i18n } from '../../../shared/i18n/current';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { ReleaseNotice } from './release_notice';

/** Whoever shows it remembers that it was seen. */
export class TeamsTermsUpdate extends ReleaseNotice {
  constructor({ entityManager }: { entityManager: unknown }) {
    super(entityManager);
  }

  protected override onOpen(): void {
    sendWebEvent('Marketing', 'Teams Terms Update Popup - Viewed', 'Teams Terms Update');
  }

  protected notice(): ReturnType<ReleaseNotice['notice']> {
    return {
      title: i18n.getSingular('New terms for teams'),
      text: i18n.getSingular('They say more clearly who decides about the boards of a team and its members.'),
      button: i18n.getSingular('Read them'),
      path: '/terms-and-conditions/',
    };
  }
}
