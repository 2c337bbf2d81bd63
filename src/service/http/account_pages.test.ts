import { chromium, type Page } from 'playwright';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { servicePrefixes } from '../../shared/protocol/routes';
import { findChromium } from '../../../tools/chromium.js';
import { Replica } from '../test_replica';
import { type Json, list, set, startTestService, TestClient, type TestService } from '../test_service';
import { Accounts } from './accounts';
import { appCode, newAppSecret } from './secrets';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

const credentials = { email: 'ann@example.org', password: 'correct horse' };

/** In a real browser: what it sends along with a form decides whether the site takes it. */
async function inBrowser<T>(use: (page: Page) => Promise<T>): Promise<T> {
  const browser = await chromium.launch({ executablePath: findChromium(), chromiumSandbox: process.getuid?.() !== 0 });
  try {
    return await use(await browser.newPage());
  } finally {
    await browser.close();
  }
}

async function openAccountSite(client: TestClient): Promise<string> {
  const { body } = await client.post('/auth/one-time-auth', {});
  return `${service.url}/account/auth-one-time?token=${String(body['authToken'])}`;
}

test('the link to the account site is good for one visit, and leads nowhere else', async () => {
  const address = `${await openAccountSite(await service.signUp('ann'))}&continue=//evil.example`;
  const entered = await fetch(address, { redirect: 'manual' });
  expect([entered.status, entered.headers.get('location')]).toEqual([303, '/account/']);
  expect((await fetch(address, { redirect: 'manual' })).status).toBe(401);
  const headers = { Cookie: entered.headers.get('set-cookie')?.split(';')[0] ?? '', Origin: 'http://127.0.0.1:1' };
  expect((await fetch(`${service.url}/account/app/start`, { method: 'POST', headers })).status).toBe(403);
});

test('a visit to the account site ends with the sign-in from which it came', async () => {
  const ann = await service.signUp('ann');
  const entered = await fetch(await openAccountSite(ann), { redirect: 'manual' });
  const headers = { Cookie: entered.headers.get('set-cookie')?.split(';')[0] ?? '' };
  const visit = async (): Promise<number> => (await fetch(`${service.url}/account/`, { headers })).status;
  expect(await visit()).toBe(200);
  await ann.post('/auth/logout', {});
  expect(await visit()).toBe(401);
});

test('the link to the account site opens for a minute, the site for half an hour, and neither signs in elsewhere', async () => {
  const start = Date.now();
  vi.setSystemTime(start);
  const ann = await service.signUp('ann');
  const [used, unused] = [await openAccountSite(ann), await openAccountSite(ann)];
  const entered = await fetch(used, { redirect: 'manual' });
  const headers = { Cookie: entered.headers.get('set-cookie')?.split(';')[0] ?? '' };
  const thief = new TestClient(service.url);
  thief.token = new URL(unused).searchParams.get('token') ?? '';
  expect((await thief.get('/api/v2/pulse')).status).toBe(401);
  const visit = async (minutes: number): Promise<number> => {
    vi.setSystemTime(start + minutes * 60_000);
    return (await fetch(`${service.url}/account/`, { headers })).status;
  };
  expect([await visit(2), (await fetch(unused, { redirect: 'manual' })).status, await visit(31)]).toEqual([
    200, 401, 401,
  ]);
});

test.each([
  ['/account/request-demo', 'nobody to ask for a demo'],
  ['/account/notifications', 'under the bell'],
  [`${servicePrefixes.webapp}/help/task-board-permissions`, 'Assigned Tasks'],
  [`${servicePrefixes.webapp}/leave-review/?utm_content=5-star-review`, 'collects no ratings'],
])('the link to %s is answered with what it asks', async (path, text) => {
  expect(await (await fetch(service.url + path)).text()).toContain(text);
});

test('whoever guesses passwords on the account site is told to wait', async () => {
  const entered = await fetch(await openAccountSite(await service.signUp('ann')), { redirect: 'manual' });
  const headers = { Cookie: entered.headers.get('set-cookie')?.split(';')[0] ?? '', Origin: service.url };
  const guess = async (password: string): Promise<string> => {
    const body = new URLSearchParams({ password });
    return (await fetch(`${service.url}/account/app/start`, { method: 'POST', headers, body })).text();
  };
  for (let attempt = 0; attempt < 5; attempt++) expect(await guess('wrong')).toContain('The password is wrong');
  const answers: string[] = [];
  for (let attempt = 0; attempt < 6; attempt++) {
    guess('wrong').then(
      (text) => answers.push(text),
      () => undefined,
    );
  }
  await expect.poll(() => answers.join()).toContain('try again in a few seconds');
});

test('once the authenticator app is on, signing in takes a code once, or a recovery code once', async () => {
  // A code is good for the half minute it belongs to and its neighbours: the test must not run into the next one.
  vi.setSystemTime(Date.now());
  const address = await openAccountSite(await service.signUp('ann'));
  let secret = '';
  const code = (ahead = 0): string => appCode(secret, Math.floor(Date.now() / 30_000) + ahead);
  const recovery = await inBrowser(async (page) => {
    await page.goto(address);
    await page.fill('[name=password]', credentials.password);
    await page.click('button');
    secret = (await page.textContent('code'))?.replaceAll(' ', '') ?? '';
    await page.fill('[name=code]', code(-1));
    await page.click('button');
    return page.textContent('code');
  });

  const client = new TestClient(service.url);
  expect((await client.post('/auth/login', credentials)).body).toEqual({ twoFactorAuthFactor: 'APP' });
  const statuses: number[] = [];
  for (const [path, fields] of [
    ['two-factor', { token: '000000x' }],
    ['two-factor', { token: code() }],
    ['two-factor', { token: code() }],
    ['two-factor/recovery', { code: recovery?.replace('-', '') }],
    ['two-factor/recovery', { code: recovery }],
  ] as const) {
    statuses.push((await client.post(`/auth/${path}`, { ...credentials, ...fields })).status);
  }
  expect(statuses).toEqual([422, 200, 422, 200, 422]);

  const token = code(1);
  const both = await Promise.all([1, 2].map(() => client.post('/auth/two-factor', { ...credentials, token })));
  expect(both.filter(({ status }) => status === 200)).toHaveLength(1);
});

test('whoever has the password tries five codes in a quarter of an hour, however often they begin anew', async () => {
  await service.signUp('ann');
  const accounts = new Accounts(service.core);
  const appSecret = newAppSecret();
  const account = accounts.find(credentials.email);
  if (account) accounts.save(credentials.email, { ...account, appSecret });
  const client = new TestClient(service.url);
  const guess = async (token: string): Promise<number> => {
    expect((await client.post('/auth/login', credentials)).body).toEqual({ twoFactorAuthFactor: 'APP' });
    return (await client.post('/auth/two-factor', { ...credentials, token })).status;
  };
  for (let count = 0; count < 5; count++) expect(await guess('wrong')).toBe(422);
  const code = (): string => appCode(appSecret, Math.floor(Date.now() / 30_000));
  expect(await guess(code())).toBe(429);
  expect((await client.post('/auth/two-factor/recovery', { ...credentials, code: 'wrong' })).status).toBe(429);
  vi.setSystemTime(Date.now() + 16 * 60_000);
  expect(await guess(code())).toBe(200);
});

test('the authenticator app is on once its code was right, and off with the password only', async () => {
  const entered = await fetch(await openAccountSite(await service.signUp('ann')), { redirect: 'manual' });
  const headers = { Cookie: entered.headers.get('set-cookie')?.split(';')[0] ?? '', Origin: service.url };
  const press = async (button: string, fields: Record<string, string>): Promise<[number, string]> => {
    const request = { method: 'POST', headers, body: new URLSearchParams(fields) };
    const answer = await fetch(`${service.url}/account/app/${button}`, request);
    return [answer.status, await answer.text()];
  };
  const isOn = async (): Promise<boolean> =>
    'twoFactorAuthFactor' in (await new TestClient(service.url).post('/auth/login', credentials)).body;
  const [, page] = await press('start', credentials);
  expect([(await press('confirm', { code: 'wrong' }))[0], await isOn()]).toEqual([422, false]);
  const secret = /<code>(.*?)<\/code>/.exec(page)?.[1]?.replaceAll(' ', '') ?? '';
  await press('confirm', { code: appCode(secret, Math.floor(Date.now() / 30_000)) });
  expect([(await press('off', { password: 'wrong' }))[0], await isOn()]).toEqual([422, true]);
  expect([(await press('off', credentials))[0], await isOn()]).toEqual([200, false]);
});

describe('whoever leaves a team, or is removed by its owner,', () => {
  const post = (discussionId: string | undefined, text: string): Json => ({ discussionId, type: 'USER', text });
  const pulseOf = async (client: TestClient): Promise<string> => {
    const pulses = list((await client.init())['discussions']).filter(({ type }) => type === 'PULSE');
    expect(pulses).toHaveLength(1);
    return String(pulses[0]?.['_id']);
  };
  const postsOf = async (client: TestClient): Promise<unknown[]> => {
    const { body } = await client.get(`/api/v2/discussions/${await pulseOf(client)}/discussion-messages`);
    return list(body['discussionMessages']).map(({ text }) => text);
  };
  let people: TestClient[];
  let presses: ((path: string, fields?: Record<string, string>, from?: string) => Promise<Response>)[];

  beforeEach(async () => {
    const ann = await service.signUp('ann');
    await ann.update('USER', ann.userId, set('fullname', '<i>Ann'));
    people = [ann];
    presses = [];
    for (const name of ['bob', 'cleo']) {
      await ann.send('ADD_CONTACTS', { emails: [`${name}@example.org`] });
      const client = await service.signUp(name);
      await client.create('DISCUSSION_MESSAGE', post(await pulseOf(client), `own of ${name}`));
      await client.post('/auth/signup/join-team', { token: ann.userId });
      people.push(client);
    }
    for (const client of people) {
      await client.create('DISCUSSION_MESSAGE', post(await pulseOf(client), `for the team ${client.userId}`));
      await client.create('USER_GROUP', { name: 'Group', visibility: 'PLAN_MEMBERS', members: [] });
      const entered = await fetch(await openAccountSite(client), { redirect: 'manual' });
      const Cookie = entered.headers.get('set-cookie')?.split(';')[0] ?? '';
      presses.push((path, fields = {}, Origin = service.url) => {
        const body = new URLSearchParams(fields);
        return fetch(`${service.url}/account/${path}`, { method: 'POST', headers: { Cookie, Origin }, body });
      });
    }
  });

  test.each([
    ['themselves', 1, 'team/leave'],
    ['the owner', 0, 'team/remove'],
  ])('reads no more of it, and has their own pulse back: by %s', async (_, by, path) => {
    const [ann, bob, cleo] = people as [TestClient, TestClient, TestClient];
    const windows = await Promise.all(people.map((client) => Replica.of(client)));
    const asked = await presses[by]?.(path, { userId: bob.userId });
    expect([await asked?.text(), await pulseOf(bob)]).toEqual([expect.stringContaining('?</h1>'), await pulseOf(ann)]);
    const sure = { userId: bob.userId, sure: 'yes' };
    expect([(await presses[by]?.(path, sure))?.status, (await presses[by]?.(path, sure))?.status]).toEqual([200, 200]);
    for (const window of windows) {
      await window.catchUp();
      // What somebody knew of a person whom they no longer meet stays with them.
      expect((await window.differences()).filter((fault) => !fault.startsWith('USER '))).toEqual([]);
    }
    expect(await postsOf(bob)).toEqual(['own of bob']);
    expect(await pulseOf(cleo)).toBe(await pulseOf(ann));
    const groups = list((await bob.init())['userGroups']).map(({ createdBy }) => createdBy);
    expect(groups).toEqual([bob.userId]);

    await bob.news();
    await ann.create('DISCUSSION_MESSAGE', post(await pulseOf(ann), 'secret'));
    expect(JSON.stringify(await bob.news())).not.toContain('secret');
    expect((await bob.post('/auth/signup/join-team', { token: ann.userId })).status).toBe(422);
    await presses[2]?.('team/leave', { sure: 'yes' });
    expect((await ann.init())['user']).toMatchObject({ teamOwner: null });
  });

  test('is taken out by nobody else, and by no other page', async () => {
    const [ann, bob, cleo] = people as [TestClient, TestClient, TestClient];
    const { userId } = bob;
    expect((await presses[2]?.('team/remove', { userId }))?.status).toBe(403);
    expect((await presses[0]?.('team/remove', { userId }, 'http://evil.example'))?.status).toBe(403);
    expect((await presses[1]?.('team/leave', {}, 'null'))?.status).toBe(403);
    await presses[0]?.('team/remove', { userId: ann.userId, sure: 'yes' });
    expect(new Set(await Promise.all([ann, bob, cleo].map(pulseOf))).size).toBe(1);
    expect(await (await presses[1]?.('team/remove', { userId, sure: 'yes' }))?.text()).not.toContain('<i>');
  });
});
