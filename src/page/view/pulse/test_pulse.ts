/*
 * Supplies the records and the opened view that the pulse's tests and its benchmark start from.
 * aPulse has to come first, because the messages made by recordOf name its discussion "pulse" and
 * its members as authors.
 */
import type { Discussion } from '../../model/discussion';
import type { DiscussionMessage } from '../../model/discussion_message';
import type { TestScreen } from '../../test_screen';
import { Home } from './home';
import type { PulseRoute } from './util';

export const membersOf = (...ids: string[]): Discussion['attributes']['members'] =>
  ids.map((userId) => ({ userId, addedBy: 'ann', addedAt: '2024-05-01T00:00:00.000Z' }));

/** Of Ann, Ben and Cy. */
export function aPulse(screen: TestScreen): Discussion {
  screen.aUser('Ben');
  screen.aUser('Cy');
  return screen.put('DISCUSSION', { _id: 'pulse', type: 'PULSE', members: membersOf('ann', 'ben', 'cy') });
}

/** At noon of that day. */
export const daysAgo = (days: number): string => {
  // Date carries days below 1 over into the month before: on the 6th, 20 days back is day -14, the
  // 16th of a month with 30 days.
  const date = new Date();
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - days, 12).toISOString();
};

/**
 * The text is the id as well, so two records in one store need different texts, and a comment
 * names its pulse by that pulse's text.
 */
export const recordOf = (
  createdBy: string,
  text: string,
  days = 0,
  replyDiscussionMessageId: string | null = null,
): Partial<DiscussionMessage['attributes']> => ({
  _id: text,
  version: 1,
  discussionId: 'pulse',
  type: 'USER',
  createdBy,
  text,
  createdAt: daysAgo(days),
  replyDiscussionMessageId,
});

export const showPulse = (screen: TestScreen, route: PulseRoute = {}): Home =>
  screen.show(
    new Home({
      entityManager: screen.entityManager,
      typeId: 'pulse',
      options: Object.fromEntries(Object.entries(route)),
    }),
  );
