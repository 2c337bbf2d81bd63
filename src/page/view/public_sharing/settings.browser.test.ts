import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { conf } from '../../base/conf';
import { startScreen } from '../../test_screen';
import { Settings, shareUrlOf } from './settings';

test('votes of visitors switch voting on and never off, and the link goes when it is taken back', async () => {
  const screen = await startScreen();
  const { paper: model } = screen.aMap({ voting: false });
  screen.show(new Settings({ model, entityManager: screen.entityManager }));
  const [toPublic, vote] = [page.getByRole('button', { name: 'Public' }), page.getByLabelText('Vote on branches')];
  for (const control of [toPublic, toPublic, vote, vote]) await control.click();
  const paths = screen.sent.map((sent) => sent.type === 'UPDATE_ENTITY' && sent.data.patches.map(({ path }) => path));
  expect(paths).toEqual([['/visibility'], ['/publicPermissions/vote', '/voting'], ['/publicPermissions/vote']]);
  await page.getByRole('button', { name: 'Private' }).click();
  await expect.element(page.getByText('Copy link')).not.toBeVisible();
});

test('whoever may change the visibility sets the password of visitors, and takes it away', async () => {
  const screen = await startScreen();
  const model = screen.aBoard('PROJECT', { visibility: 'PUBLIC' });
  screen.show(new Settings({ model, entityManager: screen.entityManager }));
  const field = page.getByLabelText('Password for visitors');
  await field.fill(' sesame ');
  await page.getByRole('button', { name: 'Set password' }).click();
  const call = await screen.call('public-password');
  call.answer(0);
  await expect.element(page.getByText('Internet connection is required')).toBeVisible();
  await page.getByRole('button', { name: 'Set password' }).click();
  (await screen.call('public-password')).answer(204);
  await expect.element(field).toHaveValue('');
  screen.changeElsewhere(model, { publicPasswordSet: true });
  await page.getByRole('button', { name: 'Remove' }).click();
  await screen.call('public-password');
});

test('who may only read can change nothing, and the link of a partner says whose it is', async () => {
  const screen = await startScreen();
  conf.shareHostname = 'http://127.0.0.1:4100/app';
  const model = screen.aBoard('PROJECT', { _id: 'board', visibility: 'PUBLIC' }, { role: 'READ_ONLY' });
  screen.show(new Settings({ model, entityManager: screen.entityManager }));
  await expect.element(page.getByRole('button', { name: 'Private' })).toBeDisabled();
  await expect.element(page.getByText('unless you share a service')).toBeVisible();
  expect(shareUrlOf(model, 'a&b')).toMatch(/\/projects\/board\?apid=a%26b&utm_medium=affiliate&utm_source=a%26b$/);
});
