import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../css/index.css';
import { MemoryStore } from '../../collection/memory_store';
import { EditableAvatar, type EditableAvatarOptions } from './avatar_editable';

type Requests = { fail: () => void; succeed: () => void }[];

/** Stands for the storage: each post waits for its answer. */
const requests: Requests = [];
vi.mock('../../sync/upload/util', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  uploadFileToS3: () =>
    new Promise<void>((resolve, reject) => {
      requests.push({ succeed: resolve, fail: () => reject(new Error('Failed to upload file')) });
    }),
}));

const store: EditableAvatarOptions['entityManager'] = Object.assign(new MemoryStore({}), {
  getAPI: () => ({
    getDownloadLocation: () => ({ abort: () => {} }),
    getUploadLocation: () => ({ abort: () => {} }),
  }),
});
let avatar: EditableAvatar;
function show(Kind: typeof EditableAvatar = EditableAvatar): EditableAvatar {
  avatar = new Kind({ entityManager: store, model: store.addEntity({ entityType: 'USER_GROUP', attributes: {} }) });
  document.body.append(avatar.render().el);
  return avatar;
}
afterEach(() => {
  avatar.remove();
  document.body.replaceChildren();
  requests.length = 0;
});
const alertText = (): string | undefined => document.querySelector('.modal.alert')?.textContent.trim();
async function closeAlert(): Promise<void> {
  document.querySelector<HTMLElement>('.modal.alert .btn')?.click();
  await vi.waitFor(() => expect(alertText()).toBeUndefined());
}

test('the menu offers to remove only a picture that is there', async () => {
  const changed = vi.fn();
  show().on('event:avatar-changed', changed);
  const items = (): (string | undefined)[] =>
    [...document.querySelectorAll('.menu-item')].map((item) => item.textContent.trim());
  const press = (selector: string): Promise<void> => userEvent.click(document.querySelector(selector) ?? avatar.el);
  await press('.avatar-edit');
  expect(items()).toEqual(['Upload an image', 'Choose an emoji']);
  window.dispatchEvent(new Event('resize'));
  expect(items()).toEqual([]);
  avatar.model.set({ avatarUrl: 'data:,' });
  await press('.avatar-edit');
  await press('.delete-avatar');
  expect(changed.mock.calls).toEqual([[]]);
});

test('an avatar that may not be changed has no menu', async () => {
  show(
    class extends EditableAvatar {
      protected override canEdit(): boolean {
        return false;
      }
    },
  );
  await userEvent.click(avatar.el.querySelector('.avatar') ?? avatar.el);
  expect([avatar.el.querySelector('.avatar-edit'), document.querySelector('.menu-item')]).toEqual([null, null]);
});

test('an emoji is told by the address of its picture; a file that is no picture is refused', async () => {
  const changed = vi.fn();
  show().on('event:avatar-changed', changed);
  avatar.onSelectEmoji({ native: '🌱', colons: ':seedling:' });
  avatar.onSelectEmoji({ native: 'x', colons: 'x' });
  expect(changed.mock.calls).toEqual([[expect.stringMatching(/1f331\.svg$/), true]]);
  avatar.maybeShowAvatarCropper(new File(['x'], 'notes.txt', { type: 'text/plain' }));
  expect(alertText()).toContain('Please select an image to continue');
  await closeAlert();
});

test('of two uploads only the later one counts, and its failure is told; a choice after it counts more, also elsewhere', async () => {
  show();
  const done = vi.fn();
  const file = new Blob(['x'], { type: 'image/png' });
  const upload = (url: string): Promise<void> => avatar.uploadAvatarToS3(file, { url, form: { url: '/' } }, done);
  const uploads = [upload('first'), upload('second')];
  requests[1]?.succeed();
  requests[0]?.fail();
  await Promise.all(uploads);
  expect([done.mock.calls, alertText()]).toEqual([[['second']], undefined]);

  const third = upload('third');
  requests[2]?.fail();
  await third;
  expect(alertText()).toContain('could not be uploaded');
  expect(done).toHaveBeenCalledOnce();
  await closeAlert();

  const fourth = upload('fourth');
  avatar.remove();
  new EditableAvatar(avatar).onSelectEmoji({ native: '🌱', colons: ':seedling:' });
  requests[3]?.succeed();
  await fourth;
  const fifth = upload('fifth');
  requests[4]?.succeed();
  await fifth;
  expect(done.mock.calls.slice(1)).toEqual([['fifth']]);
});

test('the progress of an upload goes when a later one can not begin, and with the avatar', async () => {
  const avatarUploadProgressEl = document.createElement('div');
  const getAPI = (): unknown => ({
    getUploadLocation: (_file: unknown, done: (result: object) => void) => done({ status: 500 }),
  });
  const entityManager = Object.assign(new MemoryStore({}), {
    getAPI,
  }) as unknown as EditableAvatarOptions['entityManager'];
  avatar = new EditableAvatar({
    entityManager,
    model: entityManager.addEntity({ entityType: 'USER_GROUP', attributes: {} }),
    avatarUploadProgressEl,
  });
  const file = new Blob(['x'], { type: 'image/png' });
  void avatar.uploadAvatarToS3(file, { url: 'first', form: { url: '/' } }, () => {});
  expect(avatarUploadProgressEl.hidden).toBe(false);
  avatar.uploadAvatar(file, () => {});
  expect(avatarUploadProgressEl.hidden).toBe(true);
  void avatar.uploadAvatarToS3(file, { url: 'third', form: { url: '/' } }, () => {});
  expect(avatarUploadProgressEl.hidden).toBe(false);
  avatar.remove();
  expect(avatarUploadProgressEl.hidden).toBe(true);
  await closeAlert();
});
