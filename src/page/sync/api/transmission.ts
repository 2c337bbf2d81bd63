import { Events } from '../../base/halvoran/events';
import type { RequestHandle } from '../service_types';

export interface Transmission {
  method: string;
  url: string;
  headers: Readonly<Record<string, string>>;
  body?: string | undefined;
  /** Until the answer is there; a long one must only have begun. */
  timeoutMs: number;
  isLong: boolean;
  responseType: 'text' | 'blob';
}

export type Outcome =
  | { kind: 'answer'; status: number; isOk: boolean; reason: string; content: string | Blob }
  | { kind: 'error' | 'timeout' | 'abort' };

/**
 * All that somebody has takes its time over a slow line. It is read whole: the browser breaks off connections whose answers are read in
 * parts.
 */
const longestAnswerMs = 300_000;

/** Sends one request. It ends exactly once: by the first of answer, failure, time limit and abort. */
export function transmit(transmission: Transmission, done: (outcome: Outcome) => void): RequestHandle {
  let controller: AbortController | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOpen = true;
  const end = (outcome: Outcome): void => {
    if (!isOpen) return;
    isOpen = false;
    clearTimeout(timer);
    Events.off('network:renewed', send);
    if (outcome.kind !== 'answer') controller?.abort();
    done(outcome);
  };
  const endAfter = (ms: number): void => {
    clearTimeout(timer);
    timer = setTimeout(() => end({ kind: 'timeout' }), ms);
  };
  const send = (): void => {
    controller?.abort();
    const own = new AbortController();
    controller = own;
    endAfter(transmission.timeoutMs);
    const onBegin = (): void => {
      if (!isOpen) return;
      Events.off('network:renewed', send);
      if (transmission.isLong) endAfter(longestAnswerMs);
    };
    const finish = (outcome: Outcome): void => {
      if (own === controller) end(outcome);
    };
    void receive(transmission, own.signal, onBegin).then(finish, () => finish({ kind: 'error' }));
  };
  send();
  // Asked over a connection that has died meanwhile, it would wait in vain.
  if (transmission.method === 'GET') Events.on('network:renewed', send);
  return { abort: () => end({ kind: 'abort' }) };
}

async function receive(
  { method, url, headers, body, responseType }: Transmission,
  signal: AbortSignal,
  onBegin: () => void,
): Promise<Outcome> {
  const response = await fetch(url, { method, headers, signal, ...(body !== undefined && { body }) });
  onBegin();
  const content = await (responseType === 'blob' ? response.blob() : response.text());
  // An answer that breaks off within its headers counts for the browser as a whole one. What is asked for is never nothing.
  if (method === 'GET' && response.status === 200 && content === '') return { kind: 'error' };
  return { kind: 'answer', status: response.status, isOk: response.ok, reason: response.statusText, content };
}
