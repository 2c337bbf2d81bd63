/*
 * Replaces the global `fetch` with answers that a test sets up, and builds a `Service` to go with
 * it. Each request is recorded first and then answered by a responder from `on` or `hold`, so a
 * request that fails still appears in `requests`. The stub is set in the constructor, so a network
 * must exist before the code under test sends anything.
 */
import { vi } from 'vitest';
import { createDesktopConf } from '../../../shared/desktop_conf';
import { Service } from '../../sync/api/service';

type Answer = readonly [status: number, body?: unknown];
type Responder = (body: string) => Answer | Promise<Answer>;

/** For tests of screens: what lies behind `fetch`, by the last part of the path. */
export class TestNetwork {
  /** The path and the body of each request. */
  readonly requests: [path: string, body: string][] = [];
  readonly #responders = new Map<string, Responder>();

  constructor() {
    vi.stubGlobal('fetch', async (url: string, { body = '' }: { body?: string | URLSearchParams } = {}) => {
      const { pathname } = new URL(url);
      const text = String(body);
      this.requests.push([pathname, text]);
      // Responders are tried in the order they were first registered, and the first whose key ends
      // the path wins.
      const respond = [...this.#responders].find(([end]) => pathname.endsWith(end))?.[1];
      // A real `fetch` also rejects with a TypeError when the network fails.
      if (!respond) throw new TypeError('No connection');
      const [status, answer] = await respond(text);
      // A `Response` with status 204 must not have a body; its constructor throws otherwise.
      return new Response(status === 204 ? null : JSON.stringify(answer ?? {}), { status });
    });
  }

  on(pathEnd: string, respond: Responder): void {
    this.#responders.set(pathEnd, respond);
  }

  /** The next answers wait until one is given. */
  hold(pathEnd: string): (...answer: Answer) => void {
    let release = (_answer: Answer): void => undefined;
    // The promise runs its function at once, so `release` is the real resolver before it can be
    // called. Later requests to this path get the same answer.
    const answer = new Promise<Answer>((resolve) => (release = resolve));
    this.on(pathEnd, () => answer);
    return (...given) => release(given);
  }
}

export const aService = (): Service =>
  new Service({
    serviceConf: createDesktopConf().services,
    sourceName: 'linux-desktop',
    sourceVersion: '1.0.0',
    agent: 'tests',
    clientId: 'client',
    showAlert: () => undefined,
  });
