import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Commands, Notifications, Requests } from '../../shared/bridge/channels';
import { bridgePath, type HostFrame } from '../../shared/bridge/frames';
import { isRecord } from '../../shared/json';
import { DocumentTexts } from '../stores/document_texts';
import { commandChecks, requestChecks } from './payloads';

export type CommandHandler<C extends keyof Commands> = (...payload: Commands[C]) => void | Promise<void>;
export type RequestHandler<C extends keyof Requests> = (
  ...payload: Requests[C]['payload']
) => Answer<Requests[C]['result']> | Promise<Answer<Requests[C]['result']>>;
type Answer<Result> = Result | (Result extends unknown[] ? DocumentTexts : never);

export interface PageChannelsOptions {
  /** The server of the page's files. */
  server: Server;
  /** `http://NAME.localhost`: only a page of this origin may connect. */
  origin: string;
  reportError: (text: string) => void;
}

const maxFrameBytes = 512 * 1024 * 1024;
/** How long a list outlasts the first request for its last part. */
const listEndMs = 60_000;
/** How long a page that is gone and silent may hold up the next one. */
const handOverMs = 2000;

/** The main process's end of all page channels: one WebSocket, for one page at a time. */
export class PageChannels {
  /** Made anew at each start. */
  readonly #secret = randomBytes(32).toString('hex');
  readonly #options: PageChannelsOptions;
  readonly #sockets = new WebSocketServer({ noServer: true, maxPayload: maxFrameBytes, perMessageDeflate: false });
  readonly #handlers = new Map<string, (payload: unknown[]) => unknown>();
  /** What the page has yet to fetch, by an address that only it was told. */
  readonly #lists = new Map<string, DocumentTexts>();
  #page: WebSocket | undefined;

  constructor(options: PageChannelsOptions) {
    this.#options = options;
    options.server.on('upgrade', (request, socket, head) => this.#upgrade(request, socket, head));
    options.server.on('request', (request, response) => {
      if (request.url?.startsWith(`${bridgePath}/`)) this.#servePart(request.url, response);
    });
  }

  /** For the bridge script alone: it holds the secret. */
  get address(): string {
    return `${this.#options.origin.replace(/^http/, 'ws')}${bridgePath}?${this.#secret}`;
  }

  /** A channel has one handler: a later one replaces it. */
  onCommand<C extends keyof Commands>(channel: C, run: CommandHandler<C>): void {
    const isValid = commandChecks[channel];
    this.#handlers.set(channel, (payload) => {
      if (!isValid(payload)) throw new Error(`Wrong payload on ${channel}`);
      return run(...payload);
    });
  }

  onRequest<C extends keyof Requests>(channel: C, run: RequestHandler<C>): void {
    const isValid = requestChecks[channel];
    this.#handlers.set(channel, (payload) => {
      if (!isValid(payload)) throw new Error(`Wrong payload on ${channel}`);
      return run(...payload);
    });
  }

  /** Without a page the notification is dropped. */
  send<C extends keyof Notifications>(channel: C, ...payload: Notifications[C]): void {
    if (this.#page) sendFrame(this.#page, { channel, payload });
  }

  /** What the page has sent is still received. */
  async close(): Promise<void> {
    this.#sockets.close();
    if (this.#page) await closeSocket(this.#page);
  }

  #upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    if (!this.#isFromPage(request)) {
      this.#options.reportError('Refused a connection to the page channels');
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
      return;
    }
    this.#sockets.handleUpgrade(request, socket, head, (page) => void this.#connect(page));
  }

  #isFromPage(request: IncomingMessage): boolean {
    const expected = Buffer.from(`${bridgePath}?${this.#secret}`);
    const given = Buffer.from(request.url ?? '');
    return (
      request.headers.origin === this.#options.origin &&
      request.headers.host === new URL(this.#options.origin).host &&
      given.length === expected.length &&
      timingSafeEqual(given, expected)
    );
  }

  #servePart(address: string, response: ServerResponse): void {
    const [, list = '', number = ''] = /^(.*)\/(\d+)$/.exec(address) ?? [];
    const parts = this.#lists.get(list)?.parts ?? [];
    const part = parts[Number(number)];
    // A page that can't wait asks once more for the one that is on its way.
    if (part && part === parts.at(-1)) setTimeout(() => this.#lists.delete(list), listEndMs).unref();
    response.writeHead(part ? 200 : 404, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
    response.end(part);
  }

  async #connect(page: WebSocket): Promise<void> {
    const former = this.#page;
    this.#page = page;
    page.on('error', (error) => this.#options.reportError(`The page channels failed: ${error.message}`));
    page.on('message', (data) => {
      if (Buffer.isBuffer(data)) this.#receive(page, data.toString());
    });
    page.on('close', () => {
      this.#lists.clear();
      if (this.#page === page) this.#page = undefined;
    });
    if (former === undefined) return;
    // A reloaded page must find in its stores what it wrote just before: the former page's frames come first.
    page.pause();
    await closeSocket(former);
    page.resume();
  }

  #receive(page: WebSocket, text: string): void {
    const frame = parseFrame(text);
    if (frame === undefined) {
      this.#options.reportError('Received a frame that is none');
      return;
    }
    const { channel, payload, id } = frame;
    void this.#run(channel, payload).then(
      (result) => {
        if (id !== undefined) this.#answer(page, id, result);
      },
      (error: unknown) => {
        const failure = error instanceof Error ? error.message : String(error);
        this.#options.reportError(`${channel} failed: ${failure}`);
        if (id !== undefined) sendFrame(page, { id, failure });
      },
    );
  }

  #answer(page: WebSocket, id: number, result: unknown): void {
    if (!(result instanceof DocumentTexts)) sendFrame(page, { id, result });
    else if (result.parts.length <= 1) page.send(`{"id":${id},"result":${String(result.parts[0] ?? '[]')}}`);
    else {
      const list = `${bridgePath}/${randomBytes(32).toString('hex')}`;
      this.#lists.set(list, result);
      sendFrame(page, { id, list, partCount: result.parts.length });
    }
  }

  /** The handler starts within the turn in which its frame arrived, so that frames keep their order. */
  async #run(channel: string, payload: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (handler === undefined) throw new Error(`No handler for ${channel}`);
    return handler(payload);
  }
}

/** A page that is gone gets nothing, and that is no failure. */
function sendFrame(page: WebSocket, frame: HostFrame): void {
  page.send(JSON.stringify(frame));
}

function parseFrame(text: string): { channel: string; payload: unknown[]; id: number | undefined } | undefined {
  let frame: unknown;
  try {
    frame = JSON.parse(text);
  } catch {
    return undefined;
  }
  if (!isRecord(frame) || typeof frame['channel'] !== 'string' || !Array.isArray(frame['payload'])) return undefined;
  const { channel, payload, id } = frame;
  return { channel, payload, id: typeof id === 'number' ? id : undefined };
}

async function closeSocket(socket: WebSocket): Promise<void> {
  if (socket.readyState === socket.CLOSED) return;
  await new Promise<void>((resolve) => {
    const timer = setTimeout(() => socket.terminate(), handOverMs);
    // While frames still come in, nothing of what the page wrote may be lost.
    socket.on('message', () => timer.refresh());
    socket.once('close', () => {
      clearTimeout(timer);
      resolve();
    });
    socket.close();
  });
}
