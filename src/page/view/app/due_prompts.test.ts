import { expect, test } from 'vitest';
import { User } from '../../model/user';
import {
  isFirstRatePopupDue,
  isMaintenanceNoticeDue,
  isMarketingQuestionDue,
  isPrivacyNoticeDue,
  isSecondRatePopupDue,
  isTeamsTermsNoticeDue,
  type PromptState,
} from './due_prompts';

const privacy = 'GDPR_PRIVACY_POLICY_UPDATE';
const teams = 'TEAMS_TERMS_UPDATE';
const canvas = 'WEBAPP_ONBOARDING_CANVAS';
const inTeam = { teamOwner: 'ann' };
/** No time zone changes its clocks in the month before. */
const now = '2026-07-15T12:00:00.000Z';
const maintenance = {
  date: '2026-07-16T12:00:00.000Z',
  dateKey: 'JULY',
  timeframe: '1 hour',
  showBeforeMs: 86_400_000,
};

const aState = (user: Partial<User['attributes']> = {}, state: Partial<PromptState> = {}): PromptState => ({
  user: new User({ _id: 'ann', fullname: 'Ann', createdAt: '2024-01-01T00:00:00.000Z', ...user }),
  now,
  isOnline: true,
  isTourShown: false,
  ...state,
});

const checks = {
  maintenance: isMaintenanceNoticeDue,
  privacy: isPrivacyNoticeDue,
  teams: isTeamsTermsNoticeDue,
  rating: isFirstRatePopupDue,
  marketing: isMarketingQuestionDue,
  stars: isSecondRatePopupDue,
};
const asked = { seenInfoMessages: [canvas], needToUpdateMarketingEmailsV2: true };
const justOpen = { ...maintenance, date: '2026-07-16T11:59:59.999Z' };

test.each<[string, PromptState, string]>([
  ['a new account', aState({ createdAt: now }), ''],
  ['an old account, in a team', aState({ createdAt: '2017-01-01T00:00:00.000Z', ...inTeam, ...asked }), 'privacy'],
  ['a tour', aState({ createdAt: '2017-01-01T00:00:00.000Z' }, { isTourShown: true }), ''],
  [
    'the older notice seen',
    aState({ createdAt: '2017-01-01T00:00:00.000Z', ...inTeam, seenInfoMessages: [privacy] }),
    'teams',
  ],
  [
    'the older notice seen, no team: it stays due and holds others back',
    aState({ createdAt: '2017-01-01T00:00:00.000Z', ...asked, seenInfoMessages: [privacy, canvas] }),
    '',
  ],
  [
    'both seen',
    aState({ createdAt: '2017-01-01T00:00:00.000Z', seenInfoMessages: [privacy, teams, canvas] }),
    'rating',
  ],
  ['exactly one month old', aState({ createdAt: '2026-06-15T12:00:00.000Z', ...asked }), 'marketing'],
  ['older than one month', aState({ createdAt: '2026-06-15T11:59:00.000Z', ...asked }), 'rating'],
  ['asked while offline', aState({ createdAt: now, ...asked }, { isOnline: false }), ''],
  ['the service goes down soon', aState(asked, { maintenance: justOpen }), 'maintenance'],
  ['a day before it goes down to the moment', aState({}, { maintenance }), ''],
  ['the moment itself', aState({}, { maintenance: { ...maintenance, date: now } }), ''],
  [
    'another schedule was seen',
    aState({ seenInfoMessages: ['WEBAPP_MAINTENANCE_NOTICE_JUNE'] }, { maintenance: justOpen }),
    'maintenance',
  ],
  ['two tasks done', aState({ completedTasksAchievementCurrentCount: 2 }), ''],
  ['three tasks done', aState({ completedTasksAchievementCurrentCount: 3 }), 'stars'],
  ['three tasks done in Korean', aState({ completedTasksAchievementCurrentCount: 3, language: 'ko' }), ''],
])('%s', (_title, state, due) => {
  const all = Object.entries(checks).filter(([, isDue]) => isDue(state));
  expect(all.map(([name]) => name).join(' ')).toBe(due);
});
