import type { DiscussionMessageFields } from '../../../shared/protocol/fields/discussion_message';
import { storeLocalServerTimeDifference } from '../../base/server_time/server_time';
import { generateDiscussionUuid } from '../../base/uuid/util';
import type { Discussion } from '../../model/discussion';
import { type ScreenOptions, startScreen, type TestScreen } from '../../test_screen';
import { editorCode } from '../input/input';
import { contentCode, controlsCode } from './sidebar';

// With the imports, so that it takes none of the first test's time.
await Promise.all([editorCode.load(), controlsCode.load(), contentCode.load()]);

// Not at midnight, for then it would lie in April west of Greenwich.
const begun = '2024-05-02T12:00:00.000Z';

/** Ann, who has seen the tours, with her contacts Ben and Cleo. */
export async function startChats(options: ScreenOptions = {}) {
  const contacts = ['ben', 'cleo'].map((userId) => ({ userId, status: 'CURRENT' as const }));
  const seenInfoMessages = ['', '_ONE_TO_ONE_MESSAGING', '_ONE_TO_ONE_TASKS'].map(
    (end) => `WEBAPP_ONBOARDING_CHAT${end}`,
  );
  const screen = await startScreen({ ...options, user: { contacts, seenInfoMessages, ...options.user } });
  return { screen, store: screen.entityManager, ben: screen.aUser('Ben'), cleo: screen.aUser('Cleo') };
}

/** An open chat of Ann and the others, of which the service knows. */
export function aChat(
  screen: TestScreen,
  userIds: readonly string[],
  given: Partial<Discussion['attributes']> = {},
): Discussion {
  const members = ['ann', ...userIds].map((userId) => ({ userId, addedBy: 'ann', addedAt: begun }));
  const kind =
    userIds.length > 1
      ? { type: 'MULTI_USER' as const }
      : { type: 'ONE_TO_ONE' as const, _id: generateDiscussionUuid(['ann', userIds[0] ?? 'ann']) };
  const chat = screen.put('DISCUSSION', { ...kind, createdBy: 'ann', members, ...given });
  screen.changeElsewhere(screen.user, {
    discussions: { ...screen.user.get('discussions'), [chat.id]: { lastInteractedAt: begun } },
  });
  return chat;
}

export const timeAt = (minute: number): string => new Date(Date.parse(begun) + (minute + 1) * 60_000).toISOString();

/** Sets the service's clock. */
export const beginAt = (minute: number): void =>
  storeLocalServerTimeDifference(Date.now() - Date.parse(timeAt(minute)));

export const recordOf = (chat: Discussion, minute: number, given: Partial<DiscussionMessageFields> = {}) => ({
  _id: `message-${minute}`,
  version: 1,
  discussionId: chat.id,
  type: 'USER' as const,
  createdBy: 'ben',
  text: `Message ${minute}`,
  createdAt: timeAt(minute),
  ...given,
});

export const recordsOf = (chat: Discussion, from: number, to: number) =>
  Array.from({ length: to - from }, (_, at) => recordOf(chat, from + at));

export const textsIn = (el: Element, selector = '.discussion-message-content'): string[] =>
  [...el.querySelectorAll(selector)].map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim());

export function click(el: Element, selector: string): void {
  const found = el.querySelector(selector);
  if (!(found instanceof HTMLElement)) throw new Error(`There is no ${selector}`);
  found.click();
}

export const aFrame = (): Promise<unknown> => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
