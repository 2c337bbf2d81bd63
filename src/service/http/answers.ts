import type { ServerResponse } from 'node:http';
import type { ServiceError } from '../../shared/protocol/routes';

/** A JSON answer whose text is already there. */
export class JsonText {
  readonly text: string;
  constructor(text: string) {
    this.text = text;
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

export const sendJson = (response: ServerResponse, status: number, text: string): void =>
  send(response, status, 'application/json; charset=utf-8', text);

export const sendError = (response: ServerResponse, status: number, error: ServiceError): void =>
  sendJson(response, status, JSON.stringify({ error }));

export function sendAnswer(response: ServerResponse, answer: unknown): void {
  if (answer === handled) return;
  if (answer === undefined) send(response, 204);
  else if (answer instanceof JsonText) sendJson(response, 200, answer.text);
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
