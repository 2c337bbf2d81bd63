import type { ServerResponse } from 'node:http';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { ServiceError } from '../../shared/protocol/routes';
import type { LongText } from '../core/payload';

/** A JSON answer whose text is already there, perhaps in pieces. */
export class JsonText {
  readonly pieces: LongText;
  constructor(text: string | LongText) {
    this.pieces = typeof text === 'string' ? [text] : text;
  }
}

/** A small page for people, without scripts. */
export class Page {
  readonly html: string;
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  constructor(
    html: string,
    { status = 200, headers = {} }: { status?: number; headers?: Record<string, string> } = {},
  ) {
    this.html = html;
    this.status = status;
    this.headers = headers;
  }
}

/** The handler has written the whole answer itself, or goes on writing it. */
export const handled = Symbol('handled');

/** Status lines go without a reason phrase: clients show their own notice for an empty one. */
export function send(response: ServerResponse, status: number, type?: string, body?: string): void {
  if (response.headersSent || response.destroyed) {
    response.destroy();
    return;
  }
  response.setHeader('Cache-Control', 'no-store');
  if (type === undefined || body === undefined) {
    response.writeHead(status, '').end();
    return;
  }
  const bytes = Buffer.from(body);
  response.setHeader('Content-Type', type);
  response.setHeader('Content-Length', bytes.length);
  response.writeHead(status, '').end(bytes);
}

const jsonType = 'application/json; charset=utf-8';

export const sendJson = (response: ServerResponse, status: number, text: string): void =>
  send(response, status, jsonType, text);

export const sendError = (response: ServerResponse, status: number, error: ServiceError): void =>
  sendJson(response, status, JSON.stringify({ error }));

/** So much is joined, encoded and written in a few milliseconds. */
const portionLength = 256 * 1024;

/** A long text goes out as fast as it is read, and others are answered in between. */
async function sendLong(response: ServerResponse, pieces: LongText): Promise<void> {
  let portion: string[] = [];
  let length = 0;
  for (const piece of pieces) {
    portion.push(piece);
    length += piece.length;
    if (length < portionLength) continue;
    if (!response.headersSent) {
      response.writeHead(200, '', { 'Cache-Control': 'no-store', 'Content-Type': jsonType });
    }
    const isTaking = response.write(portion.join(''));
    [portion, length] = [[], 0];
    await (isTaking ? nextTurn() : whenTaking(response));
    if (response.destroyed) return;
  }
  const rest = portion.join('');
  if (response.headersSent) response.end(rest);
  else sendJson(response, 200, rest);
}

const whenTaking = (response: ServerResponse): Promise<void> =>
  new Promise((resolve) => {
    const end = (): void => {
      response.off('drain', end).off('close', end);
      resolve();
    };
    response.on('drain', end).on('close', end);
  });

export async function sendAnswer(response: ServerResponse, answer: unknown): Promise<void> {
  if (answer === handled) return;
  if (answer === undefined) send(response, 204);
  else if (answer instanceof JsonText) await sendLong(response, answer.pieces);
  else if (answer instanceof Page) {
    for (const [name, value] of Object.entries(answer.headers)) response.setHeader(name, value);
    response.setHeader(
      'Content-Security-Policy',
      "default-src 'none'; style-src 'unsafe-inline'; img-src data:; form-action 'self'; frame-ancestors 'none'",
    );
    // Without any referrer browsers name no origin either, and the site would refuse its own forms.
    response.setHeader('Referrer-Policy', 'same-origin');
    send(response, answer.status, 'text/html; charset=utf-8', answer.html);
  } else sendJson(response, 200, JSON.stringify(answer));
}
