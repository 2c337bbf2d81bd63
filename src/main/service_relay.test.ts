import { once } from 'node:events';
import { type IncomingMessage, request as ask, type RequestListener, type ServerResponse } from 'node:http';
import { globalAgent } from 'node:https';
import { connect } from 'node:net';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { startRelay } from './service_relay';
import { createCertificate, startWebServer } from './test_web_server';

const name = 'service.halvoran.localhost';
const certificate = createCertificate();
const logged: string[] = [];
const log = { info: () => undefined, error: (line: string) => void logged.push(line) };

beforeAll(() => {
  globalAgent.options.ca = certificate.cert;
});

/** Answers how to ask the service that answers so through a relay. */
async function relayTo(answer: RequestListener) {
  const { server, url } = await startWebServer(certificate, answer);
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  const address = await startRelay(new URL(url.replace('//', '//team:a%40b%3A@')), [name], log);
  const begin = (method: string, host = name) => ask(`http://${address}/api/tasks?x=1`, { method, headers: { host } });
  const answerTo = async (request: ReturnType<typeof ask>): Promise<IncomingMessage> => {
    const [response] = (await once(request, 'response')) as [IncomingMessage];
    return response;
  };
  return { url, address, begin, answerTo };
}

test('the web server is asked by its own name, with its password, and for nobody but the window', async () => {
  const { url, begin, answerTo } = await relayTo(({ method, url: path, headers }, response) => {
    response.end(JSON.stringify({ method, path, host: headers.host, authorization: headers.authorization }));
  });
  const own = await answerTo(begin('GET').end());
  expect(JSON.parse(await text(own))).toEqual({
    method: 'GET',
    path: '/api/tasks?x=1',
    host: new URL(url).host,
    authorization: `Basic ${btoa('team:a@b:')}`,
  });
  const other = await answerTo(begin('GET', 'evil.example').end());
  expect(other.statusCode).toBe(403);
});

test('what is live comes at once, and its end is seen at the other end', async () => {
  const open: ServerResponse[] = [];
  const { begin, answerTo } = await relayTo((_, response) => {
    open.push(response.writeHead(200, { 'content-type': 'text/event-stream' }));
    response.flushHeaders();
  });
  for (const end of ['window', 'service']) {
    const stream = await answerTo(begin('GET').end());
    const [there] = open.splice(0);
    there?.write('data: news\n\n');
    expect(String(await once(stream, 'data'))).toBe('data: news\n\n');
    const [leaving, left] = end === 'window' ? [stream, there] : [there, stream];
    const isSeen = new Promise((resolve) => left?.on('error', () => undefined).once('close', resolve));
    leaving?.destroy();
    await isSeen;
  }
});

test('a large file arrives whole; one that is refused in the middle brings its answer', async () => {
  const { address, begin, answerTo } = await relayTo((request, response) => {
    if (request.headers['x-refused']) {
      response.writeHead(400).end('too large');
      request.resume();
      return;
    }
    let size = 0;
    request.on('data', (part: Buffer) => (size += part.length)).on('end', () => response.end(String(size)));
  });
  const file = Readable.from(Array.from({ length: 20 }, () => Buffer.alloc(1_000_000)));
  expect(await text(await answerTo(file.pipe(begin('POST'))))).toBe('20000000');

  // A browser reads nothing before it has sent everything.
  const [host, port] = address.split(':');
  const socket = connect(Number(port), host);
  const head = `POST / HTTP/1.1\r\nhost: ${name}\r\nx-refused: yes\r\ncontent-length: 20000000\r\n\r\n`;
  await new Promise((resolve) => socket.write(Buffer.concat([Buffer.from(head), Buffer.alloc(20_000_000)]), resolve));
  const [answer] = (await once(socket, 'data')) as [Buffer];
  expect(answer.toString()).toMatch(/^HTTP\/1.1 400 /);
  socket.destroy();
});

test('a web server that refuses the password makes no browser ask for it', async () => {
  const { begin, answerTo } = await relayTo((_, response) => {
    response.writeHead(401, { 'www-authenticate': 'Basic realm="x"' }).end();
  });
  const { statusCode, headers } = await answerTo(begin('GET').end());
  expect([statusCode, headers['www-authenticate']]).toEqual([401, undefined]);
  expect(logged.at(-1)).toContain('401 Unauthorized');
});
