import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { request as ask } from 'node:https';
import { type AddressInfo, setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { pipeline } from 'node:stream';
import { urlToHttpOptions } from 'node:url';
import { maxHeaderSize } from '../shared/protocol/limits';
import type { Log } from './daily_log';

/** On a machine that has no IPv6, Node.js gives up the other way after a quarter of a second. A slow line, or a lost packet, takes longer. */
const connectMs = 2000;

/**
 * Leads the window to a service elsewhere, under the names by which it knows one on this machine. So nothing in the page, and no stored
 * address, depends on where the service is. Answers its own `host:port`.
 */
export async function startRelay(service: URL, names: readonly string[], log: Log): Promise<string> {
  const { hostname, port, auth } = urlToHttpOptions(service);
  setDefaultAutoSelectFamilyAttemptTimeout(connectMs);
  let fault = '';
  /** Once, for the page goes on asking. */
  const note = (text: string): void => {
    if (text !== '' && text !== fault) log.error(text);
    fault = text;
  };
  const passOn = (request: IncomingMessage, response: ServerResponse): void => {
    // Another site whose name leads to this machine sends its own name here.
    if (!names.includes(request.headers.host ?? '')) {
      response.writeHead(403).end();
      return;
    }
    const { method, url: path } = request;
    const headers = { ...request.headers, host: service.host };
    const question = ask({ hostname, port, auth, method, path, headers }, (answer) => {
      const { statusCode = 0, statusMessage } = answer;
      // The window would ask for a password in a box of the browser's, without a word about the start that has to name it.
      const { 'www-authenticate': wanted, ...headers } = answer.headers;
      // To the page these are no answers: the service never gives them.
      const isAnswer = wanted === undefined && statusCode < 502;
      note(isAnswer ? '' : `The web server before the service answers: ${statusCode} ${statusMessage}`);
      response.writeHead(statusCode, headers);
      // An event stream has nothing to say yet.
      response.flushHeaders();
      // Either end sees by itself that the other has gone.
      pipeline(answer, response, () => undefined);
      // Of what is refused already the window has to get rid, or it never reads the answer.
      request.unpipe(question).resume();
    });
    question.on('error', (error: NodeJS.ErrnoException) => {
      if (response.headersSent || response.destroyed) return;
      note(`The service can't be reached: ${error.message || error.code}`);
      response.destroy();
    });
    // What the page has given up must not hold a connection that may have died.
    response.once('close', () => question.destroy());
    request.pipe(question);
  };
  const server = createServer({ maxHeaderSize }, passOn);
  // The service knows how long a file may take.
  server.requestTimeout = 0;
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', resolve);
  });
  return `127.0.0.1:${(server.address() as AddressInfo).port}`;
}
