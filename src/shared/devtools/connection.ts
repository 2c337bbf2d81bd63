import type { Protocol, ProtocolEvents } from './protocol';

interface Answer {
  result?: unknown;
  error?: { code: number; message: string };
}

interface Message extends Answer {
  id?: number;
  method?: string;
  params?: unknown;
  sessionId?: string;
}

/** The two ends of the pipe, as streams have them. */
interface Writable {
  write(text: string): unknown;
  on(event: 'error', listener: () => void): unknown;
}
interface Readable {
  on(event: 'data' | 'error' | 'close', listener: (chunk: Uint8Array) => void): unknown;
}

type Listener = (params: never) => void;

/** What the browser answers when a window closed while it was asked something. */
const goneMessages =
  /session with given id|no target with|target closed|not attached|navigated or closed|context with specified id|context was destroyed|browser window not found|no dialog is showing/i;

/** The browser's debugging pipe: texts that end with a zero byte. */
export class Connection {
  readonly #input: Writable;
  readonly #pending = new Map<number, (answer: Answer) => void>();
  readonly #listeners = new Map<string, Listener[]>();
  #lastId = 0;
  #isOpen = true;

  constructor(input: Writable, output: Readable) {
    this.#input = input;
    // The browser may end while something is being written to it.
    input.on('error', () => this.#end());
    output.on('error', () => this.#end());
    output.on('close', () => this.#end());
    const decoder = new TextDecoder();
    let parts: string[] = [];
    output.on('data', (chunk) => {
      const texts = decoder.decode(chunk, { stream: true }).split('\0');
      for (const text of texts.slice(0, -1)) {
        this.#receive([...parts, text].join(''));
        parts = [];
      }
      parts.push(texts.at(-1) ?? '');
    });
  }

  /** No answer: the window or the browser has gone. */
  async send<M extends keyof Protocol>(
    method: M,
    params: Protocol[M][0],
    sessionId?: string,
  ): Promise<Protocol[M][1] | undefined> {
    if (!this.#isOpen) return undefined;
    const id = ++this.#lastId;
    const answer = await new Promise<Answer>((resolve) => {
      this.#pending.set(id, resolve);
      this.#input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
    if (answer.error && !goneMessages.test(answer.error.message)) {
      throw new Error(`${method}: ${answer.error.message}`);
    }
    // The one place where the protocol's answers get their types.
    return answer.result as Protocol[M][1] | undefined;
  }

  on<E extends keyof ProtocolEvents>(event: E, listener: (params: ProtocolEvents[E]) => void, sessionId = ''): void {
    const key = `${sessionId} ${event}`;
    this.#listeners.set(key, [...(this.#listeners.get(key) ?? []), listener]);
  }

  #receive(text: string): void {
    const message: Message = JSON.parse(text);
    if (message.id !== undefined) {
      this.#pending.get(message.id)?.(message);
      this.#pending.delete(message.id);
      return;
    }
    const listeners = this.#listeners.get(`${message.sessionId ?? ''} ${message.method}`) ?? [];
    for (const listener of listeners) listener(message.params as never);
  }

  #end(): void {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    for (const answer of this.#pending.values()) answer({});
    this.#pending.clear();
  }
}
