/*
 * Runs the program twice on one data folder, to see that a team's picture outlives a restart. The
 * first run signs up, loads the editor from `bundleEditor` into the window and uploads a picture
 * through it. The second run reads the address from the stored team and loads the picture from
 * there.
 */
import { join } from 'node:path';
import { build } from 'vite';
import { afterEach, expect, test } from 'vitest';
import { pageConfig, root } from '../tools/parts.js';
import { createFolder, removeFolder, type RunningProgram, startProgram } from './program';
import { passWelcome, waitForHome } from './seat';

const userDataFolder = createFolder();
let program: RunningProgram | undefined;
afterEach(async () => {
  await program?.end();
  removeFolder(userDataFolder);
});

/** What no screen leads to yet, as a script for the window. */
async function bundleEditor(): Promise<string> {
  const entry = join(root, 'src/page/view/avatar/test_editor.ts');
  const lib = { entry, name: 'editor', formats: ['iife' as const] };
  // `write: false` keeps the result in memory, and the `iife` format puts the exports into a
  // global called `editor`, which the test then calls.
  const built = await build({
    ...pageConfig,
    configFile: false,
    plugins: [],
    logLevel: 'error',
    build: { lib, write: false },
  });
  // Vite answers one output or a list of them; `flat` makes a list of either.
  const [output] = [built].flat();
  const chunk = output && 'output' in output ? output.output[0] : undefined;
  if (!chunk) throw new Error('Nothing was built');
  return chunk.code;
}

const start = async (): Promise<RunningProgram['page']> => {
  program = await startProgram({ userDataFolder, args: ['--env', 'development'] });
  return program.page;
};

test('a picture cut for a team is kept by the service and seen again after a restart', async () => {
  const page = await start();
  await page.getByText('Create an account').click();
  await page.fill('[name=fullname]', 'Ann');
  await page.fill('[name=email]', 'ann@example.org');
  await page.check('[name=terms]');
  await page.fill('[name=password]', 'correct horse');
  await page.keyboard.press('Enter');
  await passWelcome(page);

  await page.evaluate(`${await bundleEditor()}; editor.editNewTeam(halvoran.controller.entityManager)`);
  await page.click('.avatar-edit');
  // The wait begins before the click and is awaited after it, or the event could pass unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await page.click('.edit-avatar');
  await (await chooser).setFiles(join(root, 'public/images/navigation_mode/pan_mouse.png'));
  await page.click('.set-cover-image');
  const address = await page.locator('.avatar-editable .avatar img').getAttribute('src');
  expect(address).toMatch(/^http:\/\/service\./);

  await program?.end();
  const again = await start();
  const kept = 'halvoran.controller.entityManager.getCollection("USER_GROUP").models[0].get("avatarUrl")';
  await waitForHome(again);
  expect(await again.evaluate(kept)).toBe(address);
  // The address alone doesn't show that the picture is still there. `decode` rejects if it can't
  // be loaded, which fails the test.
  const width = `(async () => { const it = new Image(); it.src = ${kept}; await it.decode(); return it.naturalWidth })()`;
  expect(await again.evaluate(width)).toBeGreaterThan(25);
});
