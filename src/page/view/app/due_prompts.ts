import dayjs from 'dayjs';
import { conf } from '../../base/conf';
import type { User } from '../../model/user';
import { PRIVACY_POLICY_UPDATE_KEY } from '../release_popups/keys';

// Kept in the user's list of what was seen: they stay the same for ever.
export const MAINTENANCE_NOTICE_KEY = 'WEBAPP_MAINTENANCE_NOTICE';
export const TEAMS_TERMS_UPDATE_KEY = 'TEAMS_TERMS_UPDATE';
export const FIRST_RATE_ZUVO_POPUP_KEY = 'WEBAPP_FIRST_RATE_POPUP';
export const SECOND_RATE_ZUVO_POPUP_KEY = 'WEBAPP_SECOND_RATE_POPUP';
const canvasTourKey = 'WEBAPP_ONBOARDING_CANVAS';

export interface Maintenance {
  /** An instant. */
  date: string;
  /** Names the date in the list of what was seen: a new schedule is shown again. */
  dateKey: string;
  timeframe: string;
  /** How long before it the notice is shown. */
  showBeforeMs: number;
}

/** Set for a release whose service will be down for a time; usually there is none. */
export const maintenance: Maintenance | undefined = undefined;

/** What decides whether one of the notices that come once is due. */
export interface PromptState {
  user: User;
  /** An instant. */
  now: string;
  isOnline: boolean;
  isTourShown: boolean;
  maintenance?: Maintenance | undefined;
}

/** Whether the account is older than this. Exactly as old is not older. */
const isOlderThan = ({ user, now }: PromptState, months: number): boolean =>
  dayjs(now).subtract(months, 'month').isAfter(user.get('createdAt'));

export const maintenanceKey = ({ dateKey }: Maintenance): string => `${MAINTENANCE_NOTICE_KEY}_${dateKey}`;

export function isMaintenanceNoticeDue({ user, now, maintenance: planned }: PromptState): boolean {
  if (!planned) return false;
  const remainingMs = Date.parse(planned.date) - Date.parse(now);
  const isInWindow = remainingMs > 0 && remainingMs < planned.showBeforeMs;
  return isInWindow && !user.hasSeenInfoMessage(maintenanceKey(planned));
}

/** The notice of a release that the person has not seen; one at a time, the older first. */
export function findDueReleaseNotice(state: PromptState): string | undefined {
  const { user } = state;
  if (isMaintenanceNoticeDue(state)) return undefined;
  const { privacyPolicyUpdate, teamsTermsUpdate } = conf.releaseDates;
  const releases = [
    [PRIVACY_POLICY_UPDATE_KEY, privacyPolicyUpdate],
    [TEAMS_TERMS_UPDATE_KEY, teamsTermsUpdate],
  ] as const;
  return releases.find(([key, date]) => !user.hasSeenInfoMessage(key) && user.wasUserCreatedBeforeDate(date))?.[0];
}

const isNoticeDue = (state: PromptState): boolean =>
  isMaintenanceNoticeDue(state) || findDueReleaseNotice(state) !== undefined;

export const isPrivacyNoticeDue = (state: PromptState): boolean =>
  !state.isTourShown && findDueReleaseNotice(state) === PRIVACY_POLICY_UPDATE_KEY;

export const isTeamsTermsNoticeDue = (state: PromptState): boolean =>
  !state.user.isAnonUser() && state.user.hasTeam() && findDueReleaseNotice(state) === TEAMS_TERMS_UPDATE_KEY;

export const isFirstRatePopupDue = (state: PromptState): boolean =>
  !isNoticeDue(state) &&
  isOlderThan(state, 1) &&
  state.user.hasSeenInfoMessage(canvasTourKey) &&
  !state.user.hasSeenInfoMessage(FIRST_RATE_ZUVO_POPUP_KEY);

export const isSecondRatePopupDue = (state: PromptState): boolean =>
  !state.isTourShown &&
  state.user.isEnglishUser() &&
  !state.user.hasSeenInfoMessage(SECOND_RATE_ZUVO_POPUP_KEY) &&
  isOlderThan(state, 2) &&
  (state.user.get('completedTasksAchievementCurrentCount') ?? 0) >= 3;

export const isMarketingQuestionDue = (state: PromptState): boolean =>
  !conf.isBrindlewick &&
  !state.isTourShown &&
  state.user.get('needToUpdateMarketingEmailsV2') === true &&
  state.isOnline &&
  !isNoticeDue(state) &&
  !isFirstRatePopupDue(state);

const welcomeKeys = ['WEBAPP_WELCOME', 'WEBAPP_WELCOME_NEW', 'WEBAPP_ONBOARDING_WELCOME'];

export const isWelcomeDue = (state: PromptState): boolean =>
  !state.user.isAnonUser() &&
  !welcomeKeys.some((key) => state.user.hasSeenInfoMessage(key)) &&
  findDueReleaseNotice(state) === undefined &&
  state.user.wasUserCreatedBeforeDate(conf.releaseDates.trial);
