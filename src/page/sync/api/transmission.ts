import type { RequestHandle } from '../service_types';

export interface Transmission {
  method: string;
  url: string;
  headers: Readonly<Record<string, string>>;
  body?: string | undefined;
  /** So long nothing may come. */
  timeoutMs: number;
  responseType: 'text' | 'blob';
}

export type Outcome =
  | { kind: 'answer'; status: number; isOk: boolean; reason: string; content: string | Blob }
  | { kind: 'error' | 'timeout' | 'abort' };

/** Sends one request. It ends exactly once: by the first of answer, failure, time limit and abort. */
export function transmit(transmission: Transmission, done: (outcome: Outcome) => void): RequestHandle {
  const controller = new AbortController();
  let isOpen = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = (outcome: Outcome): void => {
    if (!isOpen) return;
    isOpen = false;
    clearTimeout(timer);
    if (outcome.kind !== 'answer') controller.abort();
    done(outcome);
  };
  // All that somebody has takes its time over a slow line, and would else never arrive.
  const goOnWaiting = (): void => {
    clearTimeout(timer);
    if (isOpen) timer = setTimeout(() => end({ kind: 'timeout' }), transmission.timeoutMs);
  };
  goOnWaiting();
  void receive(transmission, controller.signal, goOnWaiting).then(end, () => end({ kind: 'error' }));
  return { abort: () => end({ kind: 'abort' }) };
}

async function receive(
  { method, url, headers, body, responseType }: Transmission,
  signal: AbortSignal,
  onPart: () => void,
): Promise<Outcome> {
  const response = await fetch(url, { method, headers, signal, ...(body !== undefined && { body }) });
  const noted = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform: (part, controller) => {
      onPart();
      controller.enqueue(part);
    },
  });
  const { headers: given } = response;
  const whole = response.body ? new Response(response.body.pipeThrough(noted), { headers: given }) : response;
  const content = await (responseType === 'blob' ? whole.blob() : whole.text());
  // An answer that breaks off within its headers counts for the browser as a whole one. What is asked for is never nothing.
  if (method === 'GET' && response.status === 200 && content === '') return { kind: 'error' };
  return { kind: 'answer', status: response.status, isOk: response.ok, reason: response.statusText, content };
}
