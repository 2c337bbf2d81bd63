import { setTimeout as pause } from 'node:timers/promises';
import { isRecord } from '../../shared/json';
import { isCopyOfBoard } from '../core/client/custom';
import { Refusal } from '../core/refusal';
import { maxMessages } from '../core/sync';
import type { Handler } from './call';
import { Turns } from './turns';
import { Values } from './values';

/** A client sends a refused batch again in halves. */
const maxCopies = 10;
/** In it what others have sent meanwhile is read and answered. */
const pauseMs = 20;

/**
 * Copying a board takes as long as hundreds of edits. So a batch is applied in pieces that end with a copy, with a pause
 * after each, and no two people's copies follow each other without one.
 */
export function copyingInTurns(sync: Handler<'sync'>): Handler<'sync'> {
  const turns = new Turns();
  return async (call) => {
    const { session, values } = call;
    const given = values.all['messages'];
    const pieces = Array.isArray(given) && given.length <= maxMessages ? piecesOf(given) : [];
    if (pieces.length <= 1) return sync(call);
    if (pieces.length > maxCopies + 1) throw new Refusal(400, 'TOO_MANY_COPIES');
    for (const messages of pieces) {
      await turns.take(session.userId, async () => {
        await sync({ ...call, values: new Values({ ...values.all, messages }) });
        await pause(pauseMs);
      });
    }
    return undefined;
  };
}

/** Each ends with a copy; the last holds what comes after them, perhaps nothing. */
function piecesOf(messages: readonly unknown[]): unknown[][] {
  const pieces: unknown[][] = [[]];
  for (const message of messages) {
    pieces.at(-1)?.push(message);
    if (isRecord(message) && isCopyOfBoard(message['type'])) pieces.push([]);
  }
  return pieces;
}
