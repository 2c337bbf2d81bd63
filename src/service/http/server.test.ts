import { once } from 'node:events';
import { request as httpRequest } from 'node:http';
import { connect, type Socket } from 'node:net';
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { hashToken } from './secrets';
import {
  address,
  origin,
  type Reply,
  set,
  startTestService,
  TestClient,
  type TestService,
  workedMs,
} from '../test_service';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(() => service.close());

interface RawAnswer {
  status: number | undefined;
  message: string | undefined;
  body: string;
}

/** Sends a request as it is; `fetch` would put it right. */
const raw = (
  path: string,
  method: string,
  body: string | Buffer,
  headers: Record<string, string> = {},
): Promise<RawAnswer> =>
  new Promise((resolve, reject) => {
    const request = httpRequest(service.url + path, { method, headers }, (response) => {
      let text = '';
      response.on('data', (chunk: Buffer) => (text += chunk.toString()));
      response.on('end', () => resolve({ status: response.statusCode, message: response.statusMessage, body: text }));
    });
    request.on('error', reject);
    request.end(body);
  });

describe('a bad request', () => {
  const cases: [string, string, string, string | Buffer, number][] = [
    ['without a token', 'POST', '/api/v2/init', '{}', 401],
    ['to an unknown path', 'GET', '/api/v3/init', '', 404],
    ['by another method', 'DELETE', '/api/v2/init', '', 404],
    ['that climbs out of its path', 'GET', '/api/v2/tasks/..%2f..%2fetc%2fpasswd', '', 401],
    ['with broken JSON', 'POST', '/auth/login', '{"email":', 422],
    ['with bytes that are no text', 'POST', '/auth/login', Buffer.from([0x22, 0xff, 0xfe, 0x22]), 422],
    ['with values of another form', 'POST', '/auth/login', '{"email":{},"password":["x"]}', 422],
    ['with a list in place of a record', 'POST', '/auth/login', '[1,2]', 422],
    ['with half an address', 'GET', '//', '', 404],
    ['to a channel that is not there', 'GET', '/realtime/channels/none?key=x', '', 404],
  ];
  test.for(cases)('%s gets its status and changes nothing', async ([, method, path, body, status]) => {
    expect(await raw(path, method, body)).toMatchObject({ status, message: '' });
    expect(service.logged.join()).not.toContain(' at ');
    expect((await raw('/api/v2/status', 'GET', '')).status).toBe(200);
  });

  test.for([{}, { 'Transfer-Encoding': 'chunked' }])(
    'that is too large is answered before it is over, and read to its end, with %j',
    async (headers) => {
      const body = Buffer.alloc(65 * 1024 * 1024, 0x20);
      const status = await new Promise((resolve, reject) => {
        const request = httpRequest(`${service.url}/auth/login`, { method: 'POST', headers }, (response) => {
          response.resume();
          if (request.writableFinished) reject(new Error('It was over'));
          request.once('finish', () => resolve(response.statusCode));
        });
        request.on('error', reject).end(body);
      });
      expect(status).toBe(413);
    },
  );

  test('with a faulty batch makes the client give the batch up, and logs no contents', async () => {
    const ann = await service.signUp('ann');
    expect(await ann.post('/api/v2/sync', { messages: 'secret' })).toMatchObject({ status: 400 });
    const message = ann.message('UPDATE_ENTITY', { type: 'TASK', id: 'x', patches: [] });
    expect(await ann.sync({ ...message, data: 'secret' }, { ...message, type: 'secret', _id: randomUUID() })).toBe(204);
    expect(service.logged.join()).not.toContain('secret');
  });
});

test('of all pages in the browsers of this machine only one may call', async () => {
  const allowed = async (from: string): Promise<string | null> =>
    (await fetch(`${service.url}/api/v2/status`, { headers: { Origin: from } })).headers.get(
      'access-control-allow-origin',
    );
  expect([await allowed(origin), await allowed('http://evil.example')]).toEqual([origin, null]);
  // Browsers send such a post without asking first. A name of the page's own may also lead to this address.
  const signup = JSON.stringify({ fullname: 'Eve', email: 'eve@example.org', password: 'correct horse' });
  const evil = 'http://evil.example';
  expect((await raw('/auth/signup', 'POST', signup, { Origin: evil })).status).toBe(403);
  expect((await raw('/auth/signup', 'POST', signup, { Origin: evil, Host: 'evil.example' })).status).toBe(403);
  expect((await raw('/api/v2/status', 'GET', '', { Host: 'evil.example' })).status).toBe(403);
  expect((await raw('/auth/signup', 'POST', signup, { Origin: origin })).status).toBe(200);
});

test('under its own address the service takes pages from there, and tells them where to send files', async () => {
  const ann = await service.signUp('ann');
  const body = JSON.stringify({ filename: 'a.txt', filesize: 1, contentType: 'text/plain' });
  const place = async (from: string): Promise<string> => {
    const headers = { Host: new URL(address).host, Origin: from, 'X-Auth-Token': ann.token };
    const answer = await raw('/api/v2/upload-locations', 'POST', body, headers);
    return answer.status === 200 ? new URL((JSON.parse(answer.body) as { form: { url: string } }).form.url).origin : '';
  };
  expect(await place(address)).toBe(address);
  // The window has its own names for a service elsewhere.
  expect(await place(origin)).toBe('http://service.halvoran.localhost');
  expect(await place(address.replace('https:', 'http:'))).toBe('');
});

test('a question that never ends is broken off after a minute, but no file that has its place', async () => {
  const ann = await service.signUp('ann');
  const request = { filename: 'a.txt', filesize: 1000, contentType: 'text/plain' };
  const { form } = (await ann.post('/api/v2/upload-locations', request)).body as { form: { url: string } };
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const begin = async (path: string): Promise<Socket> => {
    const socket = connect(Number(new URL(service.url).port), '127.0.0.1').on('error', () => undefined);
    onTestFinished(() => void socket.destroy());
    const isThere = once(service.service.server, 'request');
    socket.write(`POST ${path} HTTP/1.1\r\nHost: localhost\r\nContent-Length: 2000\r\n`);
    socket.write('Content-Type: multipart/form-data; boundary=x\r\n\r\n--x\r\n');
    await isThere;
    return socket.resume();
  };
  const file = await begin(new URL(form.url).pathname);
  const isOver = once(await begin('/auth/login'), 'close');
  vi.advanceTimersByTime(61_000);
  await isOver;
  expect(file.destroyed).toBe(false);
});

describe('signing in', () => {
  const credentials = { email: 'ann@example.org', password: 'correct horse' };

  test.for([
    [{ fullname: ' ', email: 'ann', password: 'short' }, ['FULLNAME_MISSING', 'EMAIL_NOT_VALID', 'PASSWORD_TOO_SHORT']],
    [{ fullname: 'Ann', ...credentials, email: 'ANN@example.org' }, ['EMAIL_ALREADY_REGISTERED']],
  ] as const)('a faulty sign-up names its faults: %j', async ([request, validationErrors]) => {
    await service.signUp('ann');
    const { status, body } = await new TestClient(service.url).post('/auth/signup', request);
    expect({ status, body }).toEqual({ status: 422, body: { error: { code: 'VALIDATION_ERROR', validationErrors } } });
  });

  test('of two who sign up with one address at the same time only the first has the account', async () => {
    const signUp = (password: string): Promise<Reply> =>
      new TestClient(service.url).post('/auth/signup', { fullname: 'Ann', email: credentials.email, password });
    const answers = await Promise.all([signUp('correct horse'), signUp('battery staple')]);
    expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([200, 422]));
  });

  /**
   * More wrong passwords than may wait. Settles once all have come, and answers what they were told, and how to end it. Until then
   * nobody who waits gets a turn: on a busy machine others would find a place.
   */
  async function flood(): Promise<{ answers: readonly number[]; leave: () => Promise<void> }> {
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const leaving = new AbortController();
    const answers: number[] = [];
    const guess = async (): Promise<void> => {
      const body = JSON.stringify({ ...credentials, password: 'wrong' });
      const given = fetch(`${service.url}/auth/login`, { method: 'POST', body, signal: leaving.signal });
      answers.push((await given).status);
    };
    const guesses = Promise.allSettled(Array.from({ length: 12 }, guess));
    const leave = async (): Promise<void> => {
      leaving.abort();
      await guesses;
      vi.runAllTimers();
      vi.useRealTimers();
    };
    await expect.poll(() => answers.filter((status) => status === 429)).toHaveLength(2);
    return { answers, leave };
  }

  test('wrong passwords slow the guessing down and shut nobody out', async () => {
    const ann = await service.signUp('ann');
    const { answers, leave } = await flood();
    // Those who still wait give their places free, and whoever knows the password waits for one guess only.
    await leave();
    const signIn = async (): Promise<number> => (await ann.post('/auth/login', credentials)).status;
    await expect.poll(signIn).toBe(200);
    expect(answers.length).toBeLessThan(12);
  });

  test('a flood of guesses keeps nobody from signing in where they were signed in before', async () => {
    const ann = await service.signUp('ann');
    const formerSignIn = hashToken(ann.token);
    await ann.post('/auth/logout', {});
    const stranger = await service.signUp('bob');
    const signIn = async (more: object): Promise<number> =>
      (await ann.post('/auth/login', { ...credentials, ...more })).status;
    const { leave } = await flood();
    expect(await signIn({ formerSignIn })).toBe(200);
    expect([await signIn({}), await signIn({ formerSignIn: hashToken(stranger.token) })]).toEqual([429, 429]);
    await leave();
  });

  test.for(['a\u00adnn@example.org', 'ann\u200b@example.org', 'a\0nn@example.org', '\uff41nn@example.org'])(
    '%j is the address that it looks like',
    async (email) => {
      await service.signUp('ann');
      const { body } = await new TestClient(service.url).post('/auth/signup', {
        ...credentials,
        fullname: 'Eve',
        email,
      });
      expect(JSON.stringify(body)).toContain('EMAIL_ALREADY_REGISTERED');
      expect((await new TestClient(service.url).post('/auth/login', { ...credentials, email })).status).toBe(200);
    },
  );

  test('an account whose address was kept as it was typed stays that of its owner', async () => {
    await service.signUp('ann');
    const { storage } = service.core;
    const email = 'a\u00adnn@example.org';
    storage.writeRecord('account', email, storage.readRecord('account', credentials.email));
    storage.writeRecord('account', credentials.email, undefined);
    const { body } = await new TestClient(service.url).post('/auth/signup', { ...credentials, fullname: 'Ann', email });
    expect(JSON.stringify(body)).toContain('EMAIL_ALREADY_REGISTERED');
    expect((await new TestClient(service.url).post('/auth/login', { ...credentials, email })).status).toBe(200);
  });

  test('goes through the steps that the service was started with, into the team of whoever invited the person', async () => {
    service.close();
    service = await startTestService(undefined, ['DATA_COLLECTION', 'JOIN_TEAM']);
    const ann = await service.signUp('ann');
    await ann.send('ADD_CONTACTS', { emails: ['bob@example.org'] });
    const bob = new TestClient(service.url);
    const { body } = await bob.post('/auth/signup', { ...credentials, fullname: 'Bob', email: 'bob@example.org' });
    expect(body).toMatchObject({ nextStep: 'DATA_COLLECTION' });
    bob.token = String(body['authToken']);
    await bob.register();
    const usage = { usage: 'WORK', jobTitle: ' Gardener ' };
    expect((await bob.post('/auth/signup/data-collection', usage)).body).toEqual({ nextStep: 'JOIN_TEAM' });
    const { invites } = (await bob.get('/auth/signup/team-invites')).body;
    expect(invites).toEqual([{ token: ann.userId, owner: { name: 'ann' } }]);
    expect((await bob.post('/auth/signup/join-team', { token: ann.userId })).status).toBe(204);
    expect(await bob.init()).toMatchObject({
      user: { signupStep: null, teamOwner: ann.userId },
      discussions: [{ type: 'PULSE', members: [{ userId: ann.userId }, {}] }],
    });
    // The others of the team see what somebody does.
    expect(JSON.stringify(await ann.init())).toContain('"jobTitle":"Gardener"');
  });

  test('asks whoever was invited to join the team, also where no steps were asked for', async () => {
    const ann = await service.signUp('ann');
    await ann.send('ADD_CONTACTS', { emails: ['bob@example.org'] });
    const bob = new TestClient(service.url);
    const { body } = await bob.post('/auth/signup', { ...credentials, fullname: 'Bob', email: 'bob@example.org' });
    expect(body).toMatchObject({ nextStep: 'JOIN_TEAM', accountTeamInvites: [{ token: ann.userId }] });
    bob.token = String(body['authToken']);
    await bob.register();
    expect((await bob.post('/auth/signup/complete-step', { step: 'JOIN_TEAM' })).body).toEqual({});
    expect(await bob.init()).toMatchObject({ user: { signupStep: null, teamOwner: null } });
  });

  test('does not begin the steps anew when the inviter has joined another team meanwhile', async () => {
    service.close();
    service = await startTestService(undefined, ['DATA_COLLECTION']);
    const cleo = await service.signUp('cleo');
    await cleo.send('ADD_CONTACTS', { emails: ['ann@example.org'] });
    const ann = await service.signUp('ann');
    await ann.send('ADD_CONTACTS', { emails: ['bob@example.org'] });
    const bob = await service.signUp('bob');
    expect((await bob.post('/auth/signup/data-collection', { usage: 'WORK' })).body).toEqual({ nextStep: 'JOIN_TEAM' });
    expect((await ann.post('/auth/signup/join-team', { token: cleo.userId })).status).toBe(204);
    expect((await bob.post('/auth/signup/complete-step', { step: 'JOIN_TEAM' })).body).toEqual({});
  });

  test('signing out ends the token and the stream', async () => {
    const ann = await service.signUp('ann');
    const stream = await fetch(`${service.url}/realtime/channels/${ann.channelId}?key=x`);
    await ann.post('/auth/logout', {});
    expect(await stream.text()).toBe('event: alive\ndata:\n\n');
    expect((await ann.get('/api/v2/messages?start=1')).status).toBe(401);
    expect((await fetch(`${service.url}/realtime/channels/${ann.channelId}?key=x`)).status).toBe(404);
  });
});

test('the stream brings every message once, also after it was interrupted', async () => {
  const ann = await service.signUp('ann');
  const address = `${service.url}/realtime/channels/${ann.channelId}?key=x`;
  const read = async (count: number, headers: Record<string, string> = {}): Promise<number[]> => {
    const controller = new AbortController();
    const response = await fetch(address, { headers, signal: controller.signal });
    const reading = response.body?.pipeThrough(new TextDecoderStream()).getReader();
    let text = '';
    const numbers = (): number[] =>
      [...text.matchAll(/^data: (.*)$/gm)].map(([, data = '']) =>
        Number((JSON.parse(data) as { sequenceNumber: number }).sequenceNumber),
      );
    if (!headers['Last-Event-ID']) await ann.sync(ann.message('ADD_CONTACTS', { emails: ['bob@example.org'] }));
    while (numbers().length < count) text += (await reading?.read())?.value ?? '';
    controller.abort();
    return numbers();
  };
  const first = await read(3);
  const start = first[0] ?? 0;
  expect(first).toEqual([start, start + 1, start + 2]);
  expect(await read(2, { 'Last-Event-ID': String(start) })).toEqual([start + 1, start + 2]);
});

test('what a client does not read waits on disk, not in the memory, and its newest streams stay open', async () => {
  const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
  const id = await ann.createTask({ name: 'Long' });
  const rounds = 3;
  const first = ann.number;
  for (let round = 0; round < rounds; round++) {
    const patches = [set('notes', 'x'.repeat(30_000))];
    const messages = Array.from({ length: 100 }, () => ann.message('UPDATE_ENTITY', { type: 'TASK', id, patches }));
    expect(await ann.sync(...messages)).toBe(204);
  }
  const open = (): Socket => {
    const socket = connect(Number(new URL(service.url).port), '127.0.0.1').on('error', () => undefined);
    const head = `GET /realtime/channels/${ann.channelId}?key=x HTTP/1.1\r\nHost: localhost\r\n`;
    socket.pause().write(`${head}Last-Event-ID: ${first}\r\nConnection: close\r\n\r\n`);
    return socket;
  };
  const before = process.memoryUsage.rss();
  const sockets = Array.from({ length: 60 }, open);
  const start = workedMs();
  await bob.createTask({ name: 'Quick' });
  expect(workedMs() - start).toBeLessThan(3000);
  expect((process.memoryUsage.rss() - before) / 1e6).toBeLessThan(300);
  let received = 0;
  sockets
    .at(-1)
    ?.on('data', (data) => (received += data.length))
    .resume();
  await expect.poll(() => received).toBeGreaterThan(rounds * 100 * 30_000);
  await ann.post('/auth/logout', {});
  await Promise.all(sockets.map((socket) => new Promise((resolve) => socket.once('close', resolve).resume())));
});
