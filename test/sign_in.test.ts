/*
 * Drives the program's window, largely by keyboard, against service processes started for each
 * test. `service` and `program` hold what is running at the moment; the clean-up after each test
 * ends both, so every test has to set them, through `start` or by itself. Typing goes to whatever
 * has the focus, so the helpers wait for the right field first. Requests are held back in places
 * to look at the program while the service has not answered.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { appCode } from '../src/service/http/secrets';
import { waitForRest } from './day/colleague';
import { createFolder, removeFolder, type RunningProgram, startProgram } from './program';
import { passWelcome } from './seat';
import { type RunningService, ServiceLine, startService } from './service_line';

const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };

let service: RunningService;
let program: RunningProgram;

/**
 * The service picks a free port itself, so it must be up before the arguments of the program can
 * be written.
 */
async function start(...serviceArgs: string[]): Promise<Page> {
  service = await startService(serviceArgs);
  const args = ['--service', `http://127.0.0.1:${service.port}`, '--env', 'development'];
  program = await startProgram({ args });
  return program.page;
}

// The program ends first, so it doesn't see its service vanish while it still runs.
afterEach(async () => {
  await program.end();
  await service.end();
});

/** Types into the focused field; each text that is a key's name is pressed. */
async function type(page: Page, ...texts: string[]): Promise<void> {
  for (const text of texts) {
    // A key that is missing from this list would be typed letter by letter as a word, so a test
    // that needs another key has to add it here.
    if (['Enter', 'Tab', 'Space', 'ArrowRight'].includes(text)) await page.keyboard.press(text);
    else await page.keyboard.type(text);
  }
}

/** Goes on with Tab to what has this text, and presses it. */
async function tabTo(page: Page, text: string): Promise<void> {
  // The focus comes round again at the end of a page, so without a limit a missing button would
  // mean an endless loop. The text must match as a whole, apart from blanks around it.
  for (let presses = 0; presses < 20; presses++) {
    await page.keyboard.press('Tab');
    if ((await page.evaluate('document.activeElement.textContent.trim()')) === text)
      return page.keyboard.press('Enter');
  }
  throw new Error(`No way leads to "${text}"`);
}

const isFocused = (page: Page, name: string): Promise<unknown> => page.waitForSelector(`[name=${name}]:focus`);

/**
 * Follows the tab order of the form: name, email, password, then one more stop that takes Space,
 * from where Enter sends it all.
 */
async function signUp(page: Page): Promise<void> {
  await isFocused(page, 'email');
  await tabTo(page, 'Create an account');
  await isFocused(page, 'fullname');
  await type(page, ann.fullname, 'Tab', ann.email, 'Tab', ann.password, 'Tab', 'Space', 'Enter');
}

const isSignedIn = (page: Page): Promise<unknown> => page.waitForSelector('#app-content');

/** What is asked for before the service has answered doesn't start the program again. */
async function signOut(page: Page): Promise<void> {
  let answer = (): void => undefined;
  // The executor runs at once, so `answer` is the real `resolve` before the route can need it; the
  // empty function only gives it a first value.
  const answered = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/auth/logout', async (route) => {
    await answered;
    await route.continue();
  });
  // `evaluate` waits for a promise that its expression yields. `void` turns it into undefined, so
  // the test can go on while the logout request is still held.
  await page.evaluate('void halvoran.controller.logout({ force: true })');
  await page.evaluate('halvoran.controller.showAppContent("recent")');
  // Read once and not polled: what counts is that the content is absent now, before the answer is
  // let through.
  expect(await page.locator('#app-content').count()).toBe(0);
  answer();
  await isFocused(page, 'email');
  await page.unroute('**/auth/logout');
}

const messages = (page: Page): Promise<string[]> => page.locator('.messages li').allTextContents();

/** Turns the authenticator app on, as its owner does on the account site. */
async function addAuthenticator(token: string): Promise<{ code: () => string; recoveryCode: string }> {
  const url = `http://127.0.0.1:${service.port}`;
  // One thing leads to the next here: the sign-in token buys a one-time token, that one a cookie,
  // and with the cookie the two forms give first the secret and then the recovery code.
  const asked = await fetch(`${url}/auth/one-time-auth`, { method: 'POST', headers: { 'X-Auth-Token': token } });
  const { authToken } = (await asked.json()) as { authToken: string };
  // The cookie comes with this very answer. If a redirect were followed, only the headers of the
  // last page could be read.
  const entered = await fetch(`${url}/account/auth-one-time?token=${authToken}`, { redirect: 'manual' });
  // Keeps the name and value and drops the attributes: of `a=b; Path=/` only `a=b` is sent back.
  const headers = { Cookie: entered.headers.get('set-cookie')?.split(';')[0] ?? '', Origin: url };
  const post = async (path: string, fields: Record<string, string>): Promise<string> =>
    (await fetch(`${url}/account/app/${path}`, { method: 'POST', headers, body: new URLSearchParams(fields) })).text();
  // The page shows the secret with blanks in it, so the pattern allows them and they are removed
  // before a code is computed.
  const secret = /<code>([A-Z2-7 ]+)<\/code>/.exec(await post('start', { password: ann.password }))?.[1] ?? '';
  // A code is good for its half minute and both neighbours. So neither that of now nor the next one runs out on its way.
  const code = (ahead: number): string => appCode(secret.replaceAll(' ', ''), Math.floor(Date.now() / 30_000) + ahead);
  const recoveryCode = /<code>([\da-f-]+)<\/code>/.exec(await post('confirm', { code: code(0) }))?.[1] ?? '';
  return { code: () => code(1), recoveryCode };
}

test('somebody signs up, out and in again by keyboard, with a second factor', async () => {
  const page = await start();
  await signUp(page);
  await passWelcome(page);
  const { code, recoveryCode } = await addAuthenticator(await page.evaluate('halvoran.service.authToken'));
  await signOut(page);

  // A wrong password. While the service thinks, nothing moves and Enter does nothing.
  let asked = 0;
  // Each login request puts its own `resolve` here, so `answer` can release one only after it has
  // arrived. The wait for "Loading ..." comes before the call for that.
  let answer = (): void => undefined;
  await page.route('**/auth/login', async (route) => {
    asked++;
    await new Promise<void>((resolve) => (answer = resolve));
    await route.continue();
  });
  const button = page.locator('form .btn-primary');
  // The position is compared later, so it must not be taken while something still moves.
  await waitForRest(page);
  const before = await button.boundingBox();
  // The second Enter falls into the time when the first request is held. Had it sent another,
  // `asked` would be 2 in the end.
  await type(page, ann.email, 'Tab', 'wrong', 'Enter', 'Enter');
  await page.getByText('Loading ...').waitFor();
  await expect.poll(() => button.boundingBox()).toEqual(before);
  answer();
  await expect.poll(() => messages(page)).toEqual(['This email address and password do not match an account.']);
  await expect.poll(async () => (await button.textContent())?.trim()).toBe('Login');
  expect(asked).toBe(1);
  await page.unroute('**/auth/login');

  // The refused password and code are typed over.
  await type(page, ann.password, 'Enter');
  await isFocused(page, 'code');
  await type(page, '123', 'Enter');
  await expect.poll(() => messages(page)).toEqual(['This verification code is not right. Please try again.']);
  // The blanks around the code are meant: a code entered with them has to be accepted.
  await type(page, ` ${code()} `, 'Enter');
  await isSignedIn(page);

  // Strangers who guess at the address are in the way of no computer that had a sign-in of it.
  await signOut(page);
  await page.reload();
  await isFocused(page, 'email');
  const body = JSON.stringify({ ...ann, password: 'wrong' });
  const guesses = Array.from({ length: 12 }, () =>
    fetch(`http://127.0.0.1:${service.port}/auth/login`, { method: 'POST', body }),
  );
  // Waits for the first answer only. The other guesses may still be under way while Ann signs in,
  // so her sign-in runs alongside them.
  await Promise.race(guesses);
  await type(page, ann.email, 'Tab', ann.password, 'Enter');
  await isFocused(page, 'code');
  await tabTo(page, 'Enter a recovery code');
  await isFocused(page, 'code');
  await type(page, recoveryCode, 'Enter');
  await isSignedIn(page);
});

test('the steps after the sign-up follow one another, also when the program is started in between', async () => {
  const page = await start('--signup-steps', 'DATA_COLLECTION,EMAIL_CONFIRMATION,JOIN_TEAM');
  await signUp(page);
  await isFocused(page, 'usage');
  await type(page, 'Space', 'ArrowRight', 'Tab', 'Elm Street', 'Enter');
  await expect.poll(() => messages(page)).toEqual(['Please choose the type of your company.']);
  // "Health" is typed without going to any field, so the refusal must have moved the focus to the
  // one that lacked a choice.
  await type(page, 'Health', 'Tab', 'Tab', 'Enter');

  await page.getByText('Send it again').waitFor();
  // Loading the page anew stands for a new start: the step reached has to be known without what
  // the page held in memory.
  await page.reload();
  await page.getByText('Send it again').waitFor();
  await type(page, 'Enter');
  await page.getByText('Join', { exact: true }).waitFor();
  // A second quick Enter would be meant for the step before: nobody joins what they have not read.
  await wait(500);
  await type(page, 'Enter');
  await isSignedIn(page);
});

test('a public board opens for somebody else once its password is given', async () => {
  const page = await start();
  await signUp(page);
  await passWelcome(page);
  // Given as text, since `halvoran` exists only in the page. The loop inside ends with the first
  // 204, and `evaluate` waits for it, so the board has its password before Ann signs out.
  const board = await page.evaluate<string>(`(async () => {
    const { entityManager } = halvoran.controller;
    const attributes = { name: 'Summer fair', visibility: 'PUBLIC', createdBy: entityManager.user.id };
    const { id } = entityManager.addEntity({ entityType: 'PROJECT', attributes });
    const request = { entityType: 'PROJECT', entityId: id, password: 'lemonade' };
    const setPassword = () => new Promise((done) => entityManager.getAPI().updatePublicBoardPassword(request, done));
    // The service knows the board only after the next synchronisation.
    while ((await setPassword()).status !== 204) await new Promise((done) => setTimeout(done, 100));
    return id;
  })()`);
  await signOut(page);
  await tabTo(page, 'Create an account');
  await isFocused(page, 'fullname');
  await type(page, 'Ben', 'Tab', 'ben@example.org', 'Tab', 'battery staple', 'Tab', 'Space', 'Enter');
  await passWelcome(page);

  await page.evaluate(`halvoran.controller.showAppContent('project', { projectId: '${board}' })`);
  await page.getByText('This public Task Board requires a password').waitFor();
  await type(page, 'cake', 'Enter');
  await page.getByText('Incorrect password').waitFor();
  // `fill` replaces the refused word and puts the focus into the field, so the Enter that follows
  // goes there.
  await page.fill('.public-form input', 'lemonade');
  await type(page, 'Enter');
  // The count at the end is read only once. It means something only after the form has gone and
  // the board's name is there.
  await page.waitForSelector('.public-form', { state: 'detached' });
  await page.getByText('Summer fair').first().waitFor();
  expect(await page.getByText('Task Board Unavailable').count()).toBe(0);
});

test('a sign-in lasts over restarts, and no other service gets it', async () => {
  // The clean-up after each test knows only `service`, so this second one needs its own.
  const other = await startService();
  const userDataFolder = createFolder();
  onTestFinished(async () => {
    await other.end();
    removeFolder(userDataFolder);
  });
  service = await startService();
  const [own, foreign] = [new ServiceLine(service.port), new ServiceLine(other.port)];
  const open = async (line: ServiceLine): Promise<Page> => {
    program = await startProgram({ userDataFolder, args: ['--service', line.url, '--env', 'development'] });
    return program.page;
  };
  // Until a line is open its `url` has port 0, so both are opened before the program starts. They
  // stay open over the restarts, which keeps the address the same.
  for (const line of [own, foreign]) {
    await line.open();
    onTestFinished(() => line.cut());
  }
  let page = await open(own);
  await signUp(page);
  await passWelcome(page);
  const token = await page.evaluate<string>('halvoran.service.authToken');
  // As earlier versions have left it, without the address.
  await page.evaluate(`new Promise((done) => hostBridge.storeFindOne('STORE', { key: 'authToken' }, (_, { value }) => {
    const record = { key: 'authToken', value: { protectedText: value.protectedText } };
    hostBridge.storeUpdate('STORE', { key: 'authToken' }, record, {}, done);
  }))`);
  // The first start meets the record without an address, the second whatever the first has left of
  // it.
  for (let restart = 0; restart < 2; restart++) {
    await program.end();
    page = await open(own);
    await isSignedIn(page);
  }
  await program.end();
  page = await open(foreign);
  await page.getByText('What this computer held of your work was copied to').waitFor();
  await type(page, 'Enter');
  await isFocused(page, 'email');
  // Shows that the program did speak to the other service. Without that, the missing token would
  // prove nothing.
  expect(foreign.requests).not.toEqual([]);
  // That the own line has noted the token shows that it would have been seen on the foreign one,
  // too.
  expect([own.tokens.has(token), foreign.tokens.has(token)]).toEqual([true, false]);
});
