import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import type { User } from '../../model/user';
import { markAsSeen } from '../common/seen';
import { PublicBoardAuthPopup, type PublicBoardAuthOptions } from '../public/public_board_auth_popup';
import { PublicUserNamePopup } from '../public/public_user_name_popup';
import { PublicUserSignup } from '../public/public_user_signup';
import { PrivacyPolicyUpdate } from '../release_popups/privacy_policy_update';
import { TeamsTermsUpdate } from '../release_popups/teams_terms_update';
import type { App } from './app';
import type { ShellEntityManager } from './contracts';
import {
  findDueReleaseNotice,
  FIRST_RATE_ZUVO_POPUP_KEY,
  isFirstRatePopupDue,
  isMaintenanceNoticeDue,
  isMarketingQuestionDue,
  isPrivacyNoticeDue,
  isSecondRatePopupDue,
  isTeamsTermsNoticeDue,
  maintenance,
  maintenanceKey,
  type PromptState,
  SECOND_RATE_ZUVO_POPUP_KEY,
  TEAMS_TERMS_UPDATE_KEY,
} from './due_prompts';

interface Popups {
  maintenanceNotice?: (options: {
    entityManager: ShellEntityManager;
    maintenanceDate: string;
    maintenanceTimeframe: string;
  }) => View;
  rateService?: (options: { service: string; static: boolean }) => View;
  rateStars?: () => View;
  marketingEmails?: (options: { entityManager: ShellEntityManager }) => View;
  forceUpdate?: (options: { entityManager: ShellEntityManager }) => View;
}
/** Popups that stand among the shared widgets. */
const popups: Popups = {};

const signupPromptAfterMs = 10_000;

/** The notices and questions that a person sees once. */
export class Prompts {
  constructor(private readonly app: App) {}

  /** Once after the start. At most one of the notices, the rating prompt and the marketing question opens. */
  start(): void {
    const state = this.#state();
    if (!state || conf.device || state.user.isRenderer()) return;
    this.maybeShowMaintenanceNoticePopup(state);
    if (isPrivacyNoticeDue(state)) this.#hold('privacy-policy-update', new PrivacyPolicyUpdate(this.app));
    if (isTeamsTermsNoticeDue(state)) {
      this.#hold('teams-terms-update-popup', new TeamsTermsUpdate(this.app), TEAMS_TERMS_UPDATE_KEY);
    }
    this.#maybeShowFirstRatePopup(state);
    this.#maybeShowPublicUserSignupPopup(state.user);
    if (popups.marketingEmails && isMarketingQuestionDue(state)) {
      this.#hold('marketing-emails-v2-popup', popups.marketingEmails(this.app));
    }
  }

  isReleaseNoticeDue(): boolean {
    const state = this.#state();
    return state !== undefined && findDueReleaseNotice(state) !== undefined;
  }

  isFirstRatePopupDue(): boolean {
    const state = this.#state();
    return state !== undefined && isFirstRatePopupDue(state);
  }

  maybeShowMaintenanceNoticePopup(state: PromptState): void {
    if (!popups.maintenanceNotice || !state.maintenance || !isMaintenanceNoticeDue(state)) return;
    const { date: maintenanceDate, timeframe: maintenanceTimeframe } = state.maintenance;
    const { entityManager } = this.app;
    const notice = popups.maintenanceNotice({ entityManager, maintenanceDate, maintenanceTimeframe });
    this.#hold('maintenance-notice', notice, maintenanceKey(state.maintenance));
  }

  maybeShowSecondRatePopup(): void {
    const state = this.#state();
    if (!popups.rateStars || this.app.hasView('second-rate-zuvo-popup') || !state || !isSecondRatePopupDue(state))
      return;
    this.#hold('second-rate-zuvo-popup', popups.rateStars(), SECOND_RATE_ZUVO_POPUP_KEY);
  }

  /** The service refuses this version. Whatever closes the notice loads the page anew. */
  showForceUpdatePopup(): void {
    const reload = (): void => location.reload();
    if (!popups.forceUpdate) {
      const text = i18n.getSingular('This version of Zuvo is too old. Please load the new one.');
      Alert.info(text, reload);
    } else if (!this.app.hasView('force-update')) {
      this.app.hold('force-update', popups.forceUpdate(this.app), reload);
    }
  }

  // Visitors of public boards

  showPublicBoardAuthPopup(board: Omit<PublicBoardAuthOptions, 'entityManager'>, onSuccess?: () => void): void {
    this.app.removeView('public-board-auth-popup');
    const { entityManager } = this.app;
    this.app.hold('public-board-auth-popup', new PublicBoardAuthPopup({ ...board, entityManager }), ({ success }) => {
      if (success) onSuccess?.();
      else Events.trigger('router/navigate', 'all-tasks/my-planner', { trigger: true });
    });
  }

  maybeShowPublicUserNamePopup(board: { readonly attributes: object }): void {
    const { user } = this.app.entityManager;
    if (!user?.isAnonUser() || user.isRenderer()) return;
    const permissions: unknown = Reflect.get(board.attributes, 'publicPermissions');
    if (typeof permissions !== 'object' || !permissions || !Object.values(permissions).some(Boolean)) return;
    this.app.removeView('public-user-name-popup');
    this.#hold('public-user-name-popup', new PublicUserNamePopup(this.app));
  }

  #maybeShowPublicUserSignupPopup(user: User): void {
    if (!user.isAnonUser()) return;
    this.app.after(signupPromptAfterMs, () => this.#hold('public-user-signup', new PublicUserSignup()));
  }

  #maybeShowFirstRatePopup(state: PromptState): void {
    if (!popups.rateService || !isFirstRatePopupDue(state)) return;
    // The same person is always sent to the same site.
    const service = Number.parseInt(state.user.id.slice(-1), 16) % 2 ? 'facebook' : 'capterra';
    this.#hold('first-rate-zuvo-popup', popups.rateService({ service, static: true }), FIRST_RATE_ZUVO_POPUP_KEY);
  }

  #hold(name: string, popup: View, seenKey?: string): void {
    this.app.hold(name, popup, () => {
      if (seenKey) markAsSeen(this.app.entityManager, seenKey);
    });
  }

  #state(): PromptState | undefined {
    const { entityManager, isOnline } = this.app;
    const { user } = entityManager;
    const isTourShown = document.body.classList.contains('onboarding-shown');
    return user && { user, now: serverNow(), isOnline, isTourShown, maintenance };
  }
}
