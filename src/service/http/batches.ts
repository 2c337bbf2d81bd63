import { setImmediate as nextTurn } from 'node:timers/promises';
import { isGuest } from '../core/sight';
import type { Handler } from './call';
import { Turns } from './turns';

/**
 * Applies the batches of all people in turns, each for so long and then to the end of a message, and looks in between at what
 * else has arrived. A client's own batches follow each other whole: the second may be the first one once more.
 */
export function applyingInTurns(shareMs: number): Handler<'sync'> {
  const turns = new Turns();
  /** The end of what each client has sent so far. */
  const ends = new Map<string, Promise<void>>();
  return async ({ core, session, values, push }) => {
    const client = `${session.userId}/${session.clientId}`;
    const before = ends.get(client);
    // A stranger can be many guests: together they get the turns of one person.
    const person = isGuest(core.work(session).find('USER', session.userId)) ? 'guests' : session.userId;
    const apply = async (): Promise<void> => {
      await before;
      for (let body = values.all; ;) {
        const rest = await turns.take(person, async () => {
          const end = performance.now() + shareMs;
          const applied = core.sync(session, body, () => performance.now() < end);
          push(applied.deliveries);
          await nextTurn();
          return applied.rest;
        });
        if (rest.length === 0) return;
        body = { messages: rest };
      }
    };
    const applying = apply();
    const end = applying.catch(() => undefined);
    ends.set(client, end);
    await applying.finally(() => {
      if (ends.get(client) === end) ends.delete(client);
    });
    return undefined;
  };
}
