import { request as httpRequest } from 'node:http';
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { origin, startTestService, TestClient, type TestService } from '../test_service';
import { appCode } from './secrets';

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
    ['to a channel that is not there', 'GET', '/realtime/channels/none?key=x', '', 404],
  ];
  test.for(cases)('%s gets its status and changes nothing', async ([, method, path, body, status]) => {
    expect(await raw(path, method, body)).toMatchObject({ status, message: '' });
    expect(service.logged.join()).not.toContain(' at ');
    expect((await raw('/api/v2/status', 'GET', '')).status).toBe(200);
  });

  test('that is too large is answered before it is over', async () => {
    const body = Buffer.alloc(65 * 1024 * 1024, 0x20);
    expect(await raw('/auth/login', 'POST', body)).toMatchObject({ status: 413 });
  });

  test('with a faulty batch makes the client give the batch up, and logs no contents', async () => {
    const ann = await service.signUp('ann');
    expect(await ann.post('/api/v2/sync', { messages: 'secret' })).toMatchObject({ status: 400 });
    const message = ann.message('UPDATE_ENTITY', { type: 'TASK', id: 'x', patches: [] });
    expect(await ann.sync({ ...message, data: 'secret' }, { ...message, type: 'secret', _id: randomUUID() })).toBe(204);
    expect(service.logged.join()).not.toContain('secret');
  });
});

test('only the page may call from a browser', async () => {
  const allowed = async (from: string): Promise<string | null> =>
    (await fetch(`${service.url}/api/v2/status`, { headers: { Origin: from } })).headers.get(
      'access-control-allow-origin',
    );
  expect([await allowed(origin), await allowed('http://evil.example')]).toEqual([origin, null]);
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

  test('wrong passwords close the address for a while', async () => {
    await service.signUp('ann');
    const client = new TestClient(service.url);
    const codes: unknown[] = [];
    for (let attempt = 0; attempt < 6; attempt++) {
      const { body } = await client.post('/auth/login', { ...credentials, password: 'wrong' });
      codes.push((body['error'] as { code: string }).code);
    }
    expect(codes).toEqual([...Array<string>(5).fill('AUTHENTICATION_FAILED'), 'TOO_MANY_ATTEMPTS']);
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
    expect((await bob.post('/auth/signup/data-collection', { usage: 'WORK' })).body).toEqual({ nextStep: 'JOIN_TEAM' });
    const { invites } = (await bob.get('/auth/signup/team-invites')).body;
    expect(invites).toEqual([{ token: ann.userId, owner: { name: 'ann' } }]);
    expect((await bob.post('/auth/signup/join-team', { token: ann.userId })).status).toBe(204);
    expect(await bob.init()).toMatchObject({
      user: { signupStep: null, teamOwner: ann.userId },
      discussions: [{ type: 'PULSE', members: [{ userId: ann.userId }, {}] }],
    });
  });

  test('signing out ends the token and the stream', async () => {
    const ann = await service.signUp('ann');
    const stream = await fetch(`${service.url}/realtime/channels/${ann.channelId}?key=x`);
    await ann.post('/auth/logout', {});
    expect(await stream.text()).toBe(': open\n\n');
    expect((await ann.get('/api/v2/messages?start=1')).status).toBe(401);
    expect((await fetch(`${service.url}/realtime/channels/${ann.channelId}?key=x`)).status).toBe(404);
  });

  test('with the authenticator app takes a code once, or a recovery code once', async () => {
    const ann = await service.signUp('ann');
    const cookie = await openAccountSite(ann);
    const post = async (path: string, fields: Record<string, string>): Promise<string> => {
      const headers = { Cookie: cookie, Origin: service.url };
      return (
        await fetch(`${service.url}/account/${path}`, { method: 'POST', headers, body: new URLSearchParams(fields) })
      ).text();
    };
    const secret =
      /<code>([A-Z2-7 ]+)<\/code>/.exec(await post('app/start', { password: credentials.password }))?.[1] ?? '';
    const code = (ahead = 0): string => appCode(secret.replaceAll(' ', ''), Math.floor(Date.now() / 30_000) + ahead);
    const recovery = /<code>([\da-f-]+)<\/code>/.exec(await post('app/confirm', { code: code(-1) }))?.[1];

    const client = new TestClient(service.url);
    expect((await client.post('/auth/login', credentials)).body).toEqual({ twoFactorAuthFactor: 'APP' });
    const statuses: number[] = [];
    for (const [path, fields] of [
      ['two-factor', { token: '000000x' }],
      ['two-factor', { token: code() }],
      ['two-factor', { token: code() }],
      ['two-factor/recovery', { code: recovery }],
      ['two-factor/recovery', { code: recovery }],
    ] as const) {
      statuses.push((await client.post(`/auth/${path}`, { ...credentials, ...fields })).status);
    }
    expect(statuses).toEqual([422, 200, 422, 200, 422]);
  });

  async function openAccountSite(client: TestClient): Promise<string> {
    const { body } = await client.post('/auth/one-time-auth', {});
    const address = `${service.url}/account/auth-one-time?token=${String(body['authToken'])}&continue=//evil.example`;
    const entered = await fetch(address, { redirect: 'manual' });
    expect([entered.status, entered.headers.get('location')]).toEqual([303, '/account/']);
    // The link in the address bar is worth nothing afterwards.
    expect((await fetch(address, { redirect: 'manual' })).status).toBe(401);
    return entered.headers.get('set-cookie')?.split(';')[0] ?? '';
  }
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
