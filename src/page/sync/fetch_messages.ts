import type { ServerMessageRecord } from '../../shared/protocol/message';
import type { AnswerOf } from '../../shared/protocol/routes';
import type { ApiResult } from './service_types';

export interface MessageRange {
  readonly start: number;
  readonly end?: number;
}

type Result = ApiResult<AnswerOf<'getMessages'>>;

/** The service answers a long range in parts: asks on until all are there, or one answer is none. Gives the last answer. */
export async function fetchMessages(
  ask: (range: MessageRange) => Promise<Result>,
  range: MessageRange,
  take: (messages: readonly ServerMessageRecord[]) => Promise<void> | void,
): Promise<Result> {
  for (let { start } = range; ;) {
    const result = await ask({ ...range, start });
    if (result.status !== 200) return result;
    const { messages = [], more = false } = result.body ?? {};
    await take(messages);
    const last = messages.at(-1);
    if (!more || !last) return result;
    start = last.sequenceNumber + 1;
  }
}
