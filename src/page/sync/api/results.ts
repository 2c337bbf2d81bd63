import type { ApiResult } from '../service_types';
import type { Outcome } from './transmission';

export const abortedResult = (): ApiResult => ({ status: 0, textStatus: 'abort', body: null, aborted: true });

/** The result of one attempt: an answer that is no JSON keeps its status and has no body. */
export function resultOf(outcome: Outcome): ApiResult {
  if (outcome.kind !== 'answer') return withoutAnswer(outcome.kind);
  const { status, isOk, reason, content } = outcome;
  const result: ApiResult = { status, textStatus: isOk ? reason : 'error' };
  if (typeof content !== 'string') return { ...result, body: bodyOf(content) };
  const body = parseJson(content);
  return body === undefined ? result : { ...result, body: bodyOf(body) };
}

/** The same for callers that rely on a body: it is a record at least, and what should be JSON but isn't counts as no answer. */
export function strictResultOf(outcome: Outcome): ApiResult {
  const result = resultOf(outcome);
  if (result.aborted || result.body !== undefined) return result;
  const isEmpty = outcome.kind !== 'answer' || outcome.status === 204 || outcome.content === '';
  if (isEmpty) return { ...result, body: {} };
  console.error('API: the answer is no JSON', { status: result.status });
  return { status: 0, textStatus: 'error', body: {} };
}

/** Whoever reads a cannot-load notice does not care whether the connection failed or took too long. */
const withoutAnswer = (kind: 'error' | 'timeout' | 'abort'): ApiResult =>
  kind === 'abort' ? abortedResult() : { status: 0, textStatus: 'error' };

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** The route of a call says what the service puts into its answer. */
const bodyOf = (content: unknown): ApiResult['body'] => content as ApiResult['body'];
