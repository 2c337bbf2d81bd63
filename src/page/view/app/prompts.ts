/*
 * Decides which dialogs the shell opens unasked, and records those that have been seen. Release
 * notices and rating prompts are judged by the functions of `due_prompts` from a `PromptState`, a
 * snapshot that `#state` takes of the person, the time, the connection and the tour. What is due
 * goes through `#hold`, which hands the popup to the app and marks its key, if it has one, when
 * the popup closes. The dialogs for anonymous visitors depend on a board's permissions or on a
 * quiet moment instead.
 */
import { hasAbility } from '../../base/abilities';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { onScreen } from '../../base/on_screen';
import { textFields } from '../../base/overlay/focus';
import { hasOpenDialogs } from '../../base/overlay/modal';
import { serverNow } from '../../base/server_time/server_time';
import type { User } from '../../model/user';
import { markAsSeen } from '../common/seen';
import { PublicBoardAuthPopup, type PublicBoardAuthOptions } from '../public/public_board_auth_popup';
import { PublicUserNamePopup } from '../public/public_user_name_popup';
import { PublicUserSignup } from '../public/public_user_signup';
import { PrivacyPolicyUpdate } from '../release_popups/privacy_policy_update';
import { TeamsTermsUpdate } from '../release_popups/teams_terms_update';
import { ForceUpdatePopup } from '../widgets/popups/force_update';
import { MaintenanceNoticePopup } from '../widgets/popups/maintenance_notice';
import { MarketingEmailsV2 } from '../widgets/popups/marketing_emails_v2';
import { RateZuvoServicePopup } from '../widgets/popups/rate_zuvo/service';
import { RateZuvoStarsPopup } from '../widgets/popups/rate_zuvo/stars';
import type { App } from './app';
import {
  findDueReleaseNotice,
  FIRST_RATE_ZUVO_POPUP_KEY,
  isFirstRatePopupDue,
  isMaintenanceNoticeDue,
  isMarketingQuestionDue,
  isPrivacyNoticeDue,
  isSecondRatePopupDue,
  isTeamsTermsNoticeDue,
  isWelcomeDue,
  maintenance,
  maintenanceKey,
  type PromptState,
  SECOND_RATE_ZUVO_POPUP_KEY,
  TEAMS_TERMS_UPDATE_KEY,
} from './due_prompts';

/** Whoever works may read for some seconds between one press and the next. */
const pauseMs = 10_000;
const signsOfWork = ['keydown', 'pointerdown', 'pointermove', 'wheel'] as const;

/** The notices and questions that a person sees once. */
export class Prompts {
  constructor(private readonly app: App) {}

  /** Once after the start. At most one of the notices, the rating prompt and the marketing question opens. */
  start(): void {
    // One snapshot serves all the checks below, so they judge the same moment and the same
    // connection.
    const state = this.#state();
    if (!state || conf.device || state.user.isRenderer()) return;
    this.maybeShowMaintenanceNoticePopup(state);
    if (isPrivacyNoticeDue(state)) this.#hold('privacy-policy-update', new PrivacyPolicyUpdate(this.app));
    if (isTeamsTermsNoticeDue(state)) {
      this.#hold('teams-terms-update-popup', new TeamsTermsUpdate(this.app), TEAMS_TERMS_UPDATE_KEY);
    }
    this.#maybeShowFirstRatePopup(state);
    this.#maybeShowPublicUserSignupPopup(state.user);
    if (hasAbility('MARKETING_EMAILS') && isMarketingQuestionDue(state))
      this.#hold('marketing-emails-v2-popup', new MarketingEmailsV2(this.app));
  }

  isReleaseNoticeDue(): boolean {
    const state = this.#state();
    return state !== undefined && findDueReleaseNotice(state) !== undefined;
  }

  /** Accounts from before the guided start see the welcome once. */
  isWelcomeDue(): boolean {
    const state = this.#state();
    return state !== undefined && isWelcomeDue(state);
  }

  isFirstRatePopupDue(): boolean {
    const state = this.#state();
    return state !== undefined && isFirstRatePopupDue(state);
  }

  maybeShowMaintenanceNoticePopup(state: PromptState): void {
    if (!state.maintenance || !isMaintenanceNoticeDue(state)) return;
    const { date: maintenanceDate, timeframe: maintenanceTimeframe } = state.maintenance;
    const { entityManager } = this.app;
    const notice = new MaintenanceNoticePopup({ entityManager, maintenanceDate, maintenanceTimeframe });
    // This key is derived from the announced maintenance, where the other prompts use fixed ones.
    this.#hold('maintenance-notice', notice, maintenanceKey(state.maintenance));
  }

  /**
   * May be called repeatedly: while the popup is held under its name, another call does nothing.
   */
  maybeShowSecondRatePopup(): void {
    const state = this.#state();
    if (this.app.hasView('second-rate-zuvo-popup') || !state || !isSecondRatePopupDue(state)) return;
    this.#hold('second-rate-zuvo-popup', new RateZuvoStarsPopup(), SECOND_RATE_ZUVO_POPUP_KEY);
  }

  /** The service refuses this version. Whatever closes the notice loads the page anew. */
  showForceUpdatePopup(): void {
    if (this.app.hasView('force-update')) return;
    this.app.hold('force-update', new ForceUpdatePopup(this.app), () => location.reload());
  }

  // Visitors of public boards

  showPublicBoardAuthPopup(board: Omit<PublicBoardAuthOptions, 'entityManager'>, onSuccess?: () => void): void {
    // An earlier popup of this name goes first, so the one on screen belongs to the board asked
    // for last.
    this.app.removeView('public-board-auth-popup');
    const { entityManager } = this.app;
    // Closed without success, the popup sends the visitor on to the planner; with success, the
    // caller goes on through `onSuccess`.
    this.app.hold('public-board-auth-popup', new PublicBoardAuthPopup({ ...board, entityManager }), ({ success }) => {
      if (success) onSuccess?.();
      else Events.trigger('router/navigate', 'all-tasks/my-planner', { trigger: true });
    });
  }

  maybeShowPublicUserNamePopup(board: { readonly attributes: object }): void {
    const { user } = this.app.entityManager;
    if (!user?.isAnonUser() || user.isRenderer()) return;
    // The parameter promises no more than an `attributes` object, so the value is read as unknown
    // and tested: `{ vote: true }` passes, while `{ vote: false }`, `{}` and null end here.
    const permissions: unknown = Reflect.get(board.attributes, 'publicPermissions');
    if (typeof permissions !== 'object' || !permissions || !Object.values(permissions).some(Boolean)) return;
    this.app.removeView('public-user-name-popup');
    this.#hold('public-user-name-popup', new PublicUserNamePopup(this.app));
  }

  #maybeShowPublicUserSignupPopup(user: User): void {
    if (!user.isAnonUser()) return;
    this.whenNobodyIsBusy(() => this.#hold('public-user-signup', new PublicUserSignup()));
  }

  /** What nobody has asked for would take the letters or the next click, and a blank press its button. It waits for other dialogs, too. */
  whenNobodyIsBusy(show: () => void): void {
    // Does nothing at first, so that `beginPause` can call it without a test. Later it cancels the
    // running timer, which keeps a single pause alive however many events arrive.
    let endPause = (): void => {};
    const beginPause = (): void => {
      endPause();
      endPause = this.app.after(pauseMs, () => {
        // An open dialog or a focused field may give no events while the person reads, so both are
        // looked for when the pause ends, and either starts a whole new one. If a dialog is open
        // at 10 s and closes by itself at 12 s, `show` runs at 20 s.
        if (hasOpenDialogs() || document.activeElement?.matches(textFields)) return beginPause();
        // The listeners go before `show`, so it runs once and later movement starts no new pause.
        // `ends` is assigned further down, but read only when a timer fires.
        for (const end of ends) end();
        show();
      });
    };
    // Capturing hears the events even if an element further down stops them; passive listeners
    // don't hold up scrolling.
    const options = { capture: true, passive: true };
    const ends = signsOfWork.map((type) => this.app.listenToDom(document, type, beginPause, options));
    beginPause();
  }

  /**
   * The id's last character is read as a hexadecimal digit: 7 is odd and picks the first service,
   * a is 10 and picks the second. A character that is no such digit gives NaN, which counts as
   * false and picks the second too.
   */
  #maybeShowFirstRatePopup(state: PromptState): void {
    if (!isFirstRatePopupDue(state)) return;
    // The same person is always sent to the same site.
    const service = Number.parseInt(state.user.id.slice(-1), 16) % 2 ? 'facebook' : 'capterra';
    this.#hold('first-rate-zuvo-popup', new RateZuvoServicePopup({ service, static: true }), FIRST_RATE_ZUVO_POPUP_KEY);
  }

  /**
   * The key is marked at the close, not at the opening, so a page left with the popup still open
   * has not marked it through here.
   */
  #hold(name: string, popup: View, seenKey?: string): void {
    this.app.hold(name, popup, () => {
      if (seenKey) markAsSeen(this.app.entityManager, seenKey);
    });
  }

  /**
   * Undefined while there is no user, which the callers take as nothing being due.
   */
  #state(): PromptState | undefined {
    const { entityManager, isOnline } = this.app;
    const { user } = entityManager;
    const isTourShown = onScreen.hasGuide;
    return user && { user, now: serverNow(), isOnline, isTourShown, maintenance };
  }
}
