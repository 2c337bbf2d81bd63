/*
 * Runs the service behind an HTTPS server that asks for a password, and follows one person through
 * it. Ben talks to the service's own port and makes the changes, while Ann's program goes through
 * the web server. What her program opens outside itself is noted in a file, and a separate browser
 * then visits those addresses. So uploads, account pages, shared maps and live changes are all
 * tried by way of the public address.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { request as ask } from 'node:http';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createCertificate, startWebServer } from '../src/main/test_web_server';
import { set, TestClient } from '../src/service/test_service';
import { findChromium } from '../tools/chromium.js';
import { Colleague } from './day/colleague';
import { createFolder, removeFolder } from './program';
import { startService } from './service_line';

declare const desktopConf: { shareHostname: string };

/**
 * The colon and the @ have a meaning of their own in an address, so this password shows whether it
 * is encoded there and decoded again.
 */
const password = 'a:b@c';

test('a service behind a web server with HTTPS and a password', { timeout: 300_000 }, async () => {
  const folder = createFolder();
  onTestFinished(() => removeFolder(folder));
  const certificate = createCertificate();
  const certificateFile = join(folder, 'certificate.pem');
  writeFileSync(certificateFile, certificate.cert);
  // Node reads this variable when a process starts, so it has to be set before the service and
  // Ann's program are started.
  vi.stubEnv('NODE_EXTRA_CA_CERTS', certificateFile);
  // What would open in the browser of this machine is noted.
  const opened = join(folder, 'opened');
  for (const opener of ['xdg-open', 'open']) {
    writeFileSync(join(folder, opener), `#!/bin/sh\necho "$1" > '${opened}'\n`, { mode: 0o700 });
  }
  // The folder comes first, so its openers are found before those of the system.
  vi.stubEnv('PATH', folder + delimiter + process.env['PATH']);
  onTestFinished(() => void vi.unstubAllEnvs());

  // The service needs the web server's address to start, and the web server needs the service's
  // port. The handler reads this variable at each request, so it can be filled in afterwards.
  let port = 0;
  const { server, url } = await startWebServer(certificate, (request, response) => {
    const { method, url: path, headers } = request;
    if (headers.authorization !== `Basic ${btoa(`team:${password}`)}`) {
      response.writeHead(401, { 'www-authenticate': 'Basic realm="Team"' }).end();
      return;
    }
    const question = ask({ port, method, path, headers }, (answer) => {
      // Sends the headers at once, so an answer whose body comes later is not held back.
      response.writeHead(answer.statusCode ?? 0, answer.headers).flushHeaders();
      answer.pipe(response);
    });
    question.on('error', () => response.destroy());
    // When the caller leaves, the request to the service ends too, which matters for answers that
    // stay open.
    response.once('close', () => question.destroy());
    request.pipe(question);
  });
  const service = await startService(['--address', url]);
  ({ port } = service);
  onTestFinished(async () => {
    await service.end();
    server.close();
    // `close` takes no new connections but leaves busy ones open; this ends those as well.
    server.closeAllConnections();
  });

  const ben = new TestClient(`http://127.0.0.1:${port}`);
  const signup = { fullname: 'Ben', email: 'ben@example.org', password: 'correct horse' };
  ben.token = String((await ben.post('/auth/signup', signup)).body['authToken']);
  await ben.register();
  const paperId = await ben.createMap('Garden');
  const itemId = await ben.createBranch({ type: 'mainidea', text: 'Garden', paperId });

  // Gives `team:a%3Ab%40c@` before the host.
  const address = url.replace('//', `//team:${encodeURIComponent(password)}@`);
  const ann = await Colleague.arrive({ ...service, address }, 'Ann Archer');
  onTestFinished(() => ann.leave());
  await ann.signUp();
  await ben.invite('PAPER', paperId, 'ann');
  await ann.openBoard('Garden');
  // Ann has the map open by now, so the new text has to reach her through the web server.
  await ben.update('PAPER_ITEM', itemId, set('text', 'Orchard'));
  await ann.words('Orchard').click();

  await ann.click('Comments and notes');
  await ann.find('tab', 'Attach').click();
  // Waiting begins before the click, or the event could be missed.
  const chooser = ann.page.waitForEvent('filechooser');
  await ann.click(/click to select from computer$/);
  await (await chooser).setFiles([{ name: 'trees.txt', mimeType: 'text/plain', buffer: Buffer.from('Apple') }]);
  await ann.page.getByRole('link', { name: 'trees.txt' }).click();
  const openedAddress = (): string => readFileSync(opened, 'utf8').trim();
  await expect.poll(openedAddress).toMatch(new RegExp(`^${url}/.*trees`));

  // Chromium does not start with its sandbox as root. Where `getuid` does not exist, the
  // comparison is true and the sandbox stays on.
  const browser = await chromium.launch({ executablePath: findChromium(), chromiumSandbox: process.getuid?.() !== 0 });
  onTestFinished(() => browser.close());
  const context = await browser.newContext({
    ignoreHTTPSErrors: true,
    httpCredentials: { username: 'team', password },
  });
  const page = await context.newPage();
  expect(await (await context.request.get(openedAddress())).text()).toBe('Apple');

  // Only the site itself may press the buttons of the account page.
  await ann.go('Home');
  await ann.page.locator('#menu-sidebar .btn-settings').click();
  await ann.pick('Account settings');
  // The file still holds the attachment's address at first, so this polls until the account page
  // has replaced it.
  await expect.poll(openedAddress).toMatch(new RegExp(`^${url}/account/`));
  await page.goto(openedAddress());
  await page.getByLabel('Password').fill('correct horse');
  await page.getByRole('button', { name: 'Turn on' }).click();
  await page.getByRole('heading', { name: 'Turn on the authenticator app' }).waitFor();

  await ben.update('PAPER', paperId, set('visibility', 'PUBLIC'));
  const site = await ann.page.evaluate(() => desktopConf.shareHostname);
  expect(site).toBe(`${url}/app`);
  await page.goto(`${site}/mindmaps/${paperId}`);
  await page.getByText('Orchard').first().waitFor();
  // The page is not loaded again, so 'Meadow' can appear only by a live change.
  await ben.update('PAPER_ITEM', itemId, set('text', 'Meadow'));
  await page.getByText('Meadow').first().waitFor();
});
