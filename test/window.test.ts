/*
 * Starts the real program as a process of its own and watches it from outside: through its page,
 * its windows, its log, its exit status and what it prints. Each test gets a fresh user data
 * folder, which decides whether two starts belong together: a second start with the same folder
 * meets the first. Many tests therefore start several processes on one folder and check which one
 * goes on. Window states are read through DevTools sessions, and vi.waitFor repeats a check until
 * it holds.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer, request } from 'node:http';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findFreePort } from '../src/main/local_service';
import { findChromium } from '../tools/chromium.js';
import { attach, createFolder, endProcess, readNotice, removeFolder, spawnProgram, startProgram } from './program';

/**
 * Set anew before each test. The helpers below read it when they are called, so they follow the
 * folder of the running test.
 */
let userDataFolder = '';
beforeEach(() => {
  userDataFolder = createFolder();
});
afterEach(() => removeFolder(userDataFolder));

/** The machine may be busy. */
const boundsFile = (): string => join(userDataFolder, 'windowBounds.json');
const readBounds = (): unknown => JSON.parse(readFileSync(boundsFile(), 'utf8'));
/**
 * Joins all log files, so a test can look for the order of lines across several starts. Without a
 * log folder it throws, which vi.waitFor takes as a reason to try again.
 */
const readLog = (): string => {
  const folder = join(userDataFolder, 'logs');
  return readdirSync(folder)
    .map((file) => readFileSync(join(folder, file), 'utf8'))
    .join('');
};

/** All processes that were started with this test's folder: the program, its browser and its service. */
function listProcesses(): string[] {
  // Processes are recognised by the folder in their arguments; one started without it would not be
  // found.
  const lines = execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).split('\n');
  return lines.filter((line) => line.includes(userDataFolder) && !line.startsWith('ps'));
}

test('the window keeps its place and its page the local storage', async () => {
  // A width of 300 is less than the window allows. It opens 500 wide, and that corrected width is
  // what the file holds after the end.
  writeFileSync(boundsFile(), '{"x":40,"y":30,"width":300,"height":700}');
  const first = await startProgram({ userDataFolder });
  await vi.waitFor(async () => {
    expect(await first.page.evaluate('[screenX, screenY, outerWidth, outerHeight]')).toEqual([40, 30, 500, 700]);
  });
  expect(await first.page.evaluate('[isSecureContext, Notification.permission]')).toEqual([true, 'granted']);
  // Has to survive a complete end and a new start, which needs the same profile and the same
  // origin for the page both times.
  await first.page.evaluate('localStorage.setItem("kept", "yes")');
  expect(await first.end()).toBe(0);
  expect(readBounds()).toEqual({ x: 40, y: 30, width: 500, height: 700 });

  const second = await startProgram({ userDataFolder });
  expect(await second.page.evaluate('localStorage.getItem("kept")')).toBe('yes');
  await second.end();
});

test('a window whose display has gone moves into the work area', async () => {
  writeFileSync(boundsFile(), '{"x":-5000,"y":200,"width":800,"height":600}');
  const program = await startProgram({ userDataFolder });
  await vi.waitFor(async () => {
    // The size is kept, but both coordinates are replaced, not just the one that lay far outside.
    expect(await program.page.evaluate('[screenX, screenY, outerWidth, outerHeight]')).toEqual([0, 0, 800, 600]);
  });
  await program.end();
});

test('a page with writes to finish stays a while, hidden, and then closes by itself', async () => {
  const program = await startProgram({ userDataFolder });
  // Without a listener Playwright dismisses dialogs by itself. This one does nothing, which leaves
  // the question about leaving the page unanswered.
  program.page.on('dialog', () => undefined);
  // The page refuses to go until finish has been called, which sets the flag, writes a line to the
  // log and closes the window itself.
  await program.page.evaluate(`{
    window.skipBeforeunload = true;
    addEventListener('beforeunload', (event) => window.isDone || event.preventDefault());
    window.finish = () => { window.isDone = true; hostBridge.log('writes are finished'); window.close(); };
  }`);
  // Not awaited here, because the promise settles only with the end of the process, and the window
  // is to be looked at before that.
  const ended = program.end();
  const session = await program.page.context().newCDPSession(program.page);
  await vi.waitFor(async () => {
    expect((await session.send('Browser.getWindowForTarget')).bounds.windowState).toBe('minimized');
  });
  // Started again meanwhile, the program waits for its former self in place of handing over to it.
  const next = startProgram({ userDataFolder });
  // The timer lets this call return before the page goes; called directly, finish could take the
  // answer along with the window.
  await session.send('Runtime.evaluate', { expression: 'setTimeout(finish)' });
  expect(await ended).toBe(0);
  await (await next).end();
  // The order matters: the page finishes, the first program ends, and only then does the second
  // start. The first program's own start stands earlier in the log and cannot satisfy the last
  // part.
  expect(readLog()).toMatch(/writes are finished[^]*Ended[^]*Started/);
});

test('a page that never lets go is closed after five seconds', async () => {
  const program = await startProgram({ userDataFolder });
  program.page.on('dialog', () => undefined);
  await program.page.evaluate(`addEventListener('beforeunload', (event) => event.preventDefault())`);
  const started = Date.now();
  expect(await program.end()).toBe(0);
  // The lower bound lies half a second below the five seconds, to allow for differences in timing.
  // The status is still 0, although the page never agreed.
  expect(Date.now() - started).toBeGreaterThan(4500);
});

test('a page that asks to stay ends the closing that had begun, and only that', async () => {
  const program = await startProgram({ userDataFolder });
  program.page.on('dialog', () => undefined);
  await program.page.evaluate(`addEventListener('beforeunload', (event) => event.preventDefault())`);
  const session = await program.page.context().newCDPSession(program.page);
  const isHidden = async (): Promise<boolean> =>
    (await session.send('Browser.getWindowForTarget')).bounds.windowState === 'minimized';
  // A bare signal in place of program.end(), since this time the program is meant to go on.
  program.process.kill('SIGTERM');
  await vi.waitFor(async () => expect(await isHidden()).toBe(true));
  // Nothing holds the window any more when its time would be up.
  await program.page.evaluate('hostBridge.keepWindow(true); hostBridge.keepWindow(false)');
  // Longer than the five seconds after which a closing is forced. Had the closing not been called
  // off, the program would be gone by now.
  await wait(6000);
  // This start finds the first program alive, hands over to it and ends with 0, and the hidden
  // window comes back.
  const second = spawnProgram(userDataFolder, []);
  expect(await new Promise((resolve) => second.once('exit', resolve))).toBe(0);
  await vi.waitFor(async () => expect(await isHidden()).toBe(false));
  // The next signal is a first one again.
  const started = Date.now();
  expect(await program.end()).toBe(0);
  // The full wait again shows that the earlier, abandoned closing has left no count behind that
  // would shorten this one.
  expect(Date.now() - started).toBeGreaterThan(4500);
});

test('a page that crashes starts anew', async () => {
  const program = await startProgram({ userDataFolder });
  // Counts the starts of the page by a line that the log receives at each of them. match gives
  // null when there is none, hence the zero.
  const starts = (): number => readLog().match(/HV: app version/g)?.length ?? 0;
  // The first start has to be in the log before the crash, or the count of two would not prove a
  // new one.
  await vi.waitFor(() => expect(starts()).toBe(1));
  const session = await program.page.context().newCDPSession(program.page);
  // The crash may take the answer along, so the call is not awaited and its failure is ignored.
  session.send('Page.crash').catch(() => undefined);
  await vi.waitFor(() => expect(starts()).toBe(2));
  await program.end();
});

test('a killed program leaves nothing running and starts again at once', async () => {
  // One kill comes right after the start and one a little later. Each following start uses the
  // same folder at once, with whatever the killed program has left there.
  for (const delayMs of [0, 300]) {
    const program = await startProgram({ userDataFolder });
    await wait(delayMs);
    await program.end('SIGKILL');
  }
  const last = await startProgram({ userDataFolder });
  await last.end('SIGKILL');
  // The other processes notice the death of the program with some delay, so the list is asked for
  // until it is empty.
  await vi.waitFor(() => expect(listProcesses()).toEqual([]));
});

test('a second start hands over its deep link, brings the window forward and ends', async () => {
  const program = await startProgram({ userDataFolder });
  // Appends each link to a list, so that a second or an unwanted one would be seen too.
  await program.page.evaluate('hostBridge.handleDeepLink((url) => (window.links = [...(window.links ?? []), url]))');
  const links = ['com.zuvo://google-oauth?code=1', 'com.zuvo://google-oauth?code=2'];
  // Three links are given, but just the first that the program knows is expected to arrive: the
  // other address is passed over, and so is the second sign-in link.
  const second = spawnProgram(userDataFolder, ['com.zuvo://other', ...links]);
  expect(await new Promise((resolve) => second.once('exit', resolve))).toBe(0);
  await vi.waitFor(async () => expect(await program.page.evaluate('window.links')).toEqual([links[0]]));
  await program.end();
});

test('a second start that names a service says that the open window keeps its own', async () => {
  const program = await startProgram({ userDataFolder });
  const second = spawnProgram(userDataFolder, ['--service', 'http://127.0.0.1:8080']);
  let said = '';
  second.stdout?.on('data', (data: Buffer) => (said += data.toString()));
  // Waits for close and not for exit, because output may still arrive after the exit; at close the
  // streams have ended.
  expect(await new Promise((resolve) => second.once('close', resolve))).toBe(0);
  expect(said).toContain('keeps the service that it was started with');
  await program.end();
});

test('the page opens no windows but those it may, and is never led away', async () => {
  const program = await startProgram({ userDataFolder });
  const { page } = program;
  // Without the application, which opens no windows itself and takes over all links.
  await page.route('**/assets/**', (route) => route.abort());
  // The route applies to requests made from now on, so the page has to load once more to be
  // without its scripts.
  await page.reload();
  // A window that is refused gives null. The outside address must be refused, while the blank one
  // is allowed.
  expect(await page.evaluate('window.open("https://example.com") === null')).toBe(true);
  expect(await page.evaluate('window.open("about:blank") === null')).toBe(false);
  // The two targets try both ways out: _self would lead the page itself away, _blank would open
  // another window.
  await page.evaluate(`{
    for (const target of ['_self', '_blank']) {
      const link = document.createElement('a');
      Object.assign(link, { href: 'https://example.com/', target });
      document.body.append(link);
      link.click();
    }
  }`);
  // A fixed pause, since the expected outcome is that nothing happens and there is no event to
  // wait for.
  await wait(300);
  expect(page.url()).toMatch(/^http:\/\/halvoran\.localhost\//);
  expect(
    page
      .context()
      .pages()
      .map((opened) => opened.url()),
  ).not.toContain('https://example.com/');
  await program.end();
});

test('what another machine may have open is left alone until somebody says that it is closed there', async () => {
  const profile = join(userDataFolder, 'Browser');
  mkdirSync(profile);
  // Chromium on Linux marks a profile in use by a link whose target is the host and the process
  // number, here old-laptop and 4242. The target need not exist.
  symlinkSync('old-laptop-4242', join(profile, 'SingletonLock'));

  // Headless and without a DevTools port there is nobody who could answer, so the program has to
  // give up and name the host and the lock in its error output.
  const unwatched = spawnProgram(userDataFolder, ['--headless']);
  let said = '';
  unwatched.stderr?.on('data', (data: Buffer) => (said += data.toString()));
  // The pair is the exit code and the signal: it ended by itself with 1 and was not killed.
  expect(await once(unwatched, 'close')).toEqual([1, null]);
  expect(said).toMatch(/"old-laptop".*SingletonLock/);

  const port = await findFreePort();
  // With a port, the question appears in a page that the test can reach and answer.
  const program = spawnProgram(userDataFolder, ['--headless', '--devtools-port', String(port)]);
  const asking = await attach(program, port);
  const question = asking.contexts()[0]?.pages()[0];
  await vi.waitFor(async () => expect(question && (await readNotice(question))).toMatch(/"old-laptop"/));
  // As long as the question stands, the service has not even made its folder.
  expect(existsSync(join(userDataFolder, 'Service'))).toBe(false);
  // Another start calls the question forward.
  const session = question && (await asking.contexts()[0]?.newCDPSession(question));
  const { windowId = 0 } = (await session?.send('Browser.getWindowForTarget')) ?? {};
  // Minimised first, so that the state normal afterwards can come only from the other start.
  await session?.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
  await once(spawnProgram(userDataFolder, ['--headless']), 'exit');
  await vi.waitFor(async () =>
    expect((await session?.send('Browser.getWindowForTarget'))?.bounds.windowState).toBe('normal'),
  );
  // Listened for before the key is pressed, since the browser with the question may be gone before
  // the next line runs.
  const isAnswered = new Promise((resolve) => asking.once('disconnected', resolve));
  // The window goes before the key is let go, and may take along the answer to this call.
  question?.keyboard.down('Enter').catch(() => undefined);
  await isAnswered;
  // The same process goes on after the answer and opens its real window on the same port, so a new
  // connection is needed.
  const opened = await attach(program, port);
  await opened.contexts()[0]?.pages()[0]?.waitForSelector('[name=email]');
  await endProcess(program, 'SIGTERM');
  await opened.close();
});

test('a start that fails says why in a window, and ends with it', async () => {
  // A plain file where the program needs a folder makes the start fail, and the notice has to
  // mention its name.
  writeFileSync(join(userDataFolder, 'Local'), 'no folder');
  const port = await findFreePort();
  const program = spawnProgram(userDataFolder, ['--headless', '--devtools-port', String(port)]);
  // Registered early, so that the exit cannot be missed. Closing the notice is what ends the
  // program, with status 1.
  const ended = once(program, 'exit');
  const browser = await attach(program, port);
  const page = browser.contexts()[0]?.pages()[0];
  await vi.waitFor(async () => expect(page && (await readNotice(page))).toMatch(/Zuvo could not start .*Local/));
  await page?.close();
  expect(await ended).toEqual([1, null]);
  await browser.close();
});

test('while a window says why there is no other, the program can be started anew and be ended', async () => {
  const browser = join(userDataFolder, 'browser');
  const chromium = findChromium() ?? '';
  const env = { CHROMIUM: browser };
  // The script stands in for the browser and refuses when its arguments contain the test's folder.
  // The program's real window fails that way, while the window with the notice, which gets by
  // without that folder, still opens.
  const refuse = `case "$*" in *${userDataFolder}*) exit 1;; esac`;
  writeFileSync(browser, `#!/bin/sh\n${refuse}\nexec ${chromium} "$@"\n`, { mode: 0o755 });
  const port = await findFreePort();
  const failed = spawnProgram(userDataFolder, ['--headless', '--devtools-port', String(port)], env);
  const ended = once(failed, 'exit');
  const notice = await attach(failed, port);
  const page = notice.contexts()[0]?.pages()[0];
  await vi.waitFor(async () => expect(page && (await readNotice(page))).toMatch(/Zuvo could not start/));
  // From now on the browser starts for everybody. Writing to an existing file keeps its mode, so
  // the script stays executable.
  writeFileSync(browser, `#!/bin/sh\nexec ${chromium} "$@"\n`);
  // Succeeds while the failed program still shows its notice, which proves that the notice does
  // not hold the folder.
  const next = await startProgram({ userDataFolder, env });
  // A signal ends the waiting notice as closing its window would, with status 1.
  failed.kill('SIGINT');
  expect(await ended).toEqual([1, null]);
  await next.end();
  await notice.close();
});

test('Alt calls the menu when nothing else is pressed before it is let go', async () => {
  const program = await startProgram({ userDataFolder });
  const { keyboard, mouse } = program.page;
  // The menu is looked for as the last child of the root element, outside the body, and counts as
  // open when its popover does.
  const isMenuOpen = (): Promise<unknown> =>
    program.page.evaluate('document.documentElement.lastElementChild.matches(":popover-open")');
  // As a list does whose rows are moved by these keys.
  await program.page.evaluate(`document.body.addEventListener('keydown', (event) => {
    if (event.key === 'ArrowDown') { event.preventDefault(); event.stopPropagation(); }
  })`);
  // The page stops this event on its way, and still the arrow key has to count as something
  // pressed in between.
  await keyboard.press('Alt+ArrowDown');
  expect(await isMenuOpen()).toBe(false);
  // A click between pressing and letting go of Alt has to keep the menu shut just as a key does.
  await keyboard.down('Alt');
  await mouse.click(5, 5);
  await keyboard.up('Alt');
  expect(await isMenuOpen()).toBe(false);
  // The program may just be giving the window its menu, which closes it.
  await vi.waitFor(async () => {
    await keyboard.press('Alt');
    expect(await isMenuOpen()).toBe(true);
  });
  await program.end();
});

test('a meeting has one window, and its page hears that the user closed it, not that it was closed', async () => {
  // A small local server plays the meeting. Port 0 lets the system choose a free one, which can be
  // read once the server is listening.
  const meetings = createServer((_request, response) => response.end('<title>Meeting</title>')).listen(0, '127.0.0.1');
  await once(meetings, 'listening');
  const address = meetings.address();
  const url = `http://127.0.0.1:${typeof address === 'object' && address ? address.port : 0}/`;
  const program = await startProgram({ userDataFolder });
  const context = program.page.context();
  const show = (id: string): Promise<unknown> =>
    program.page.evaluate(
      `hostBridge.showJitsiMeetingWindow(${JSON.stringify({
        videoMeetingId: id,
        url,
        confirmCloseMessage: 'Are you sure you want to leave the meeting?',
      })})`,
    );
  // Meeting windows are told from the program's own page by their address.
  const findMeetings = (): Page[] => context.pages().filter((page) => page.url() === url);
  const openMeeting = async (): Promise<Page> => {
    await vi.waitFor(() => expect(findMeetings()).toHaveLength(1));
    const [meeting] = findMeetings();
    if (!meeting) throw new Error('No meeting');
    // Nobody closes a window in the moment in which it loads.
    await meeting.waitForFunction('navigator.userActivation.hasBeenActive');
    meeting.on('dialog', () => undefined);
    return meeting;
  };

  // Two requests at the same moment must end in one window. The id reported further down shows
  // that it belongs to the first.
  await Promise.all([show('one'), show('two')]);
  const meeting = await openMeeting();
  // The question about leaving is drawn into the meeting's page as a div at the end of the root
  // element.
  const isAsking = (): Promise<unknown> =>
    meeting.evaluate('document.documentElement.lastElementChild.localName === "div"');
  const closeByUser = (): Promise<unknown> =>
    vi.waitFor(async () => {
      // With runBeforeUnload the page is asked as if a user closed it; without it Playwright would
      // close the window outright and no question would appear.
      await meeting.close({ runBeforeUnload: true });
      expect(await isAsking()).toBe(true);
    });
  await closeByUser();
  // Escape declines, so the meeting stays and can be closed a second time. Enter, further down,
  // accepts.
  await meeting.keyboard.press('Escape');
  await vi.waitFor(async () => expect(await isAsking()).toBe(false));
  await closeByUser();
  // In place of the page's own listener: a channel has one.
  await program.page.waitForSelector('[name=email]');
  await program.page.evaluate('hostBridge.handleJitsiMeetingWindowClosed((id) => (window.closed_ = id))');
  // The window goes before the key is let go.
  await meeting.keyboard.down('Enter');
  await vi.waitFor(async () => expect(await program.page.evaluate('window.closed_')).toBe('one'));
  await vi.waitFor(() => expect(findMeetings()).toHaveLength(0));

  // The other way to close: the page asks for it through the bridge, and no question has to be
  // answered.
  await show('three');
  await openMeeting();
  await program.page.evaluate('hostBridge.closeJitsiMeetingWindow()');
  await vi.waitFor(() => expect(findMeetings()).toHaveLength(0));
  // Still the id of the first meeting. Had this closing been reported like one by the user, it
  // would read three.
  expect(await program.page.evaluate('window.closed_')).toBe('one');
  await program.end();
  meetings.close();
});

test('only the page itself is served and only to its own name, never the secret of the bridge', async () => {
  const program = await startProgram({ userDataFolder });
  // The port is chosen anew at each start, so it is taken from the browser's command line, where a
  // rule maps the page's name to the local address. The argument --app= picks out the right
  // process.
  const port = Number(
    /MAP halvoran\.localhost:80 127\.0\.0\.1:(\d+)/.exec(
      listProcesses().find((line) => line.includes('--app=')) ?? '',
    )?.[1],
  );
  const ask = (path: string, host: string): Promise<{ status: number | undefined; text: string }> =>
    new Promise((resolve, reject) => {
      // Connects to the local address whatever the Host header says, so that the header alone
      // makes the difference.
      request({ host: '127.0.0.1', port, path, headers: { host } }, (response) => {
        let text = '';
        response.setEncoding('utf8').on('data', (part: string) => (text += part));
        response.on('end', () => resolve({ status: response.statusCode, text }));
      })
        .on('error', reject)
        .end();
    });
  expect((await ask('/', 'evil.example')).status).toBe(403);
  // A path that names no file gets the page itself, and this text is the measure for the next
  // request.
  const page = await ask('/any/place', 'halvoran.localhost');
  expect(page.text).toContain('<title>');
  // The encoded slashes lead out of the served folder when decoded; the answer must be the same
  // page and not the file.
  expect((await ask('/..%2f..%2fpackage.json', 'halvoran.localhost')).text).toBe(page.text);
  // Looks for any run of 64 hexadecimal digits, so the test need not know the secret.
  expect((await ask('/bridge', 'halvoran.localhost')).text).not.toMatch(/[0-9a-f]{64}/);
  await program.end();
});

// Each row holds the arguments, the exit status and a piece of the answer: 0 for help that was
// asked for, 2 for a command line that is refused.
test.each([
  [['--help'], 0, /--user-data DIR/],
  [['--colour', 'red'], 2, /Unknown option '--colour'/],
  [['--devtools-port', 'x'], 2, /needs a number/],
  [['--service', 'ftp://example.com'], 2, /needs an address like https/],
])('the command line %j is answered with status %i', async (args, status, text) => {
  const child = spawnProgram(userDataFolder, args);
  let output = '';
  // Both streams go into one string, so the test does not fix which of them carries the answer.
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (data: Buffer) => (output += data.toString()));
  expect(await new Promise((resolve) => child.once('close', resolve))).toBe(status);
  expect(output).toMatch(text);
});
