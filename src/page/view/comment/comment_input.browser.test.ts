/*
 * Runs the comment fields in a real browser against a test screen, with real keys, drops and
 * pastes, and checks what ends up on the task. `start` builds a board with one task and hands out
 * `open`, which shows a field that keeps its draft under the id of that task; fields opened one
 * after another therefore share one draft. Later tests go below the field, to the bare `Input` and
 * the list of people, and to the plain variant of the field.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { startScreen } from '../../test_screen';
import { aFile, aPicture, drop, holdUploads, paste } from '../attachment/test_uploads';
import { editorCode, Input } from '../input/input';
import { findMentionable } from '../input/mentionable';
import { PendingAttachments } from '../input/pending_attachments';
import { tellUnsentPlaces } from '../common/unsent_words';
import { CommentInputView } from './comment_input';
import { CommentInputView as PlainCommentInput } from './comment_input_paper';

async function start(board: object = {}, role: 'ADMIN' | 'READ_ONLY' = 'ADMIN') {
  // Loaded before any field is made, so that no test types into an editor that is still on its
  // way.
  await editorCode.load();
  const screen = await startScreen();
  onTestFinished(() => void vi.restoreAllMocks());
  // One name begins with another one and holds an ampersand: this tries both the matching of names
  // and the escaping.
  const members = [screen.aUser('Al Benson'), screen.aUser('Ben'), screen.aUser('Ben & Jo', { _id: 'jo' })];
  const project = screen.aBoard('PROJECT', board, { members, role });
  const task = screen.aTask({ projectId: project.id });
  const options = { entityManager: screen.entityManager, model: task, allowAttachments: true, draftId: task.id };
  const open = (): CommentInputView => {
    // With `sidebar` Enter sends; tests that leave it out send with Control and Enter.
    const field = screen.show(new CommentInputView({ ...options, sidebar: true }));
    field.focus();
    return field;
  };
  return { screen, project, task, options, open };
}

/**
 * The names of the waiting attachments, in the order in which they are shown.
 */
const rowsOf = ({ el }: CommentInputView): unknown[] =>
  [...el.querySelectorAll('.pending-attachments bdi')].map((row) => row.textContent);

test('a comment with a mention, an emoji and hostile text is sent by Enter, and the field empties', async () => {
  const { task, open } = await start();
  const field = open();
  await userEvent.keyboard('{Enter}Hi @jo{Enter}<b> :seedl{Tab}{Shift>}{Enter}{/Shift}bye{Enter}');
  expect(task.get('comments')).toMatchObject([
    {
      text: 'Hi <entity type="USER" id="jo" mention="true">@Ben &amp; Jo</entity> &lt;b&gt; 🌱\nbye',
      notifiedUsers: [{ userId: 'jo' }],
    },
  ]);
  expect(field.hasPendingComment()).toBe(false);
});

test('a file that waits comes back with the next field, also one that is still on its way, and with the next start', async () => {
  const { screen, task, open } = await start();
  // Uploads now stay open until the test ends them, so the field can be removed in the middle of
  // one.
  const next = holdUploads(screen);
  const first = open();
  drop(first.composer.el, aFile('plan.pdf'));
  const upload = await next();
  first.remove();
  const second = open();
  expect(rowsOf(second)).toEqual(['plan.pdf']);
  upload.end();
  await expect.poll(() => second.composer.pending.isUploading).toBe(false);
  const { entityManager } = screen;
  // A fresh object with the same draft id plays the next start: it has to find the file without
  // help from the open field.
  const afterStart = new PendingAttachments(entityManager, { draftId: task.id });
  expect([afterStart.rows, tellUnsentPlaces(entityManager)]).toMatchObject([
    [{ filename: 'plan.pdf' }],
    [expect.stringContaining('Buy wood')],
  ]);
  // There is no text, so the file alone must be enough to send.
  await userEvent.keyboard('{Enter}');
  expect(tellUnsentPlaces(entityManager)).toEqual([]);
  expect(task.get('attachments')).toMatchObject([{ filename: 'plan.pdf' }]);
  second.remove();
  expect(rowsOf(open())).toEqual([]);
});

test('a draft comes back with its mention, until it is sent', async () => {
  const { task, open } = await start();
  const first = open();
  await userEvent.keyboard('@be{Enter}look');
  first.remove();
  const second = open();
  // `comment:add` fires just before the comment is written, so the field goes away in the middle
  // of sending. The draft must not be kept again by that removal, which the last line checks.
  second.on('comment:add', () => second.remove());
  await userEvent.keyboard('{Enter}');
  expect(task.get('comments')[0]?.notifiedUsers).toEqual([{ userId: 'ben' }]);
  expect(open().hasPendingComment()).toBe(false);
});

test('sending waits for running uploads; a failed one is told and leaves text and other files', async () => {
  const { screen, task, open } = await start();
  const told = vi.spyOn(Alert, 'error').mockImplementation(() => {});
  // Keeps the expected failure of one upload out of the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const nextUpload = holdUploads(screen);
  const field = open();
  await page.getByRole('button', { name: 'Attach' }).click();
  await page.getByRole('menuitem', { name: 'Link' }).click();
  await userEvent.keyboard('example.org{Enter}');
  drop(field.el.querySelector('.text-editor'), aFile('plan.pdf'), aFile('broken.txt'));
  paste(field.el.querySelector('.text-editor'), [aFile('list.pdf'), await aPicture()]);
  await userEvent.keyboard('Files{Enter}');
  // Enter has sent nothing while uploads run. The link was added first and yet is listed last,
  // behind the files.
  expect([task.get('comments'), rowsOf(field)]).toEqual([
    [],
    ['plan.pdf', 'broken.txt', 'list.pdf', 'shed.png', 'example.org'],
  ]);

  // Taken in the order in which the files were added; below they end in another order, which must
  // not change the order of the attachments.
  const [plan, broken, list, shed] = [await nextUpload(), await nextUpload(), await nextUpload(), await nextUpload()];
  plan.report(40);
  await expect.poll(() => field.el.querySelector('.progress')?.ariaValueNow).toBe('40');
  shed.end();
  list.end();
  // Ends with a server error: this file has to vanish from the list while the text and the others
  // stay.
  broken.end(500);
  plan.end();
  await expect.element(page.getByRole('button', { name: 'Send' })).toBeEnabled();
  await userEvent.keyboard('{Enter}');

  const [comment] = task.get('comments');
  const entries = task.get('attachments');
  // The second upload is the failed one, so number 2 is missing from the addresses. Each entry
  // bears the time of the comment.
  expect(entries.map(({ filename, type, url, addedAt }) => [filename, type, url, addedAt])).toEqual([
    ['plan.pdf', 'UPLOAD', 'https://files.test/1', comment?.addedAt],
    ['list.pdf', 'UPLOAD', 'https://files.test/3', comment?.addedAt],
    ['shed.png', 'UPLOAD', 'https://files.test/4', comment?.addedAt],
    ['example.org', 'LINK', 'http://example.org', comment?.addedAt],
  ]);
  expect(comment).toMatchObject({ text: 'Files', attachments: entries.map(({ _id }) => ({ attachmentId: _id })) });
  // One request carries the comment and its files together, the failure is told once, and no row
  // is left over.
  expect([screen.sent.length, told.mock.calls.length, rowsOf(field)]).toEqual([1, 1, []]);
});

test('a comment on a branch has a list of reactions', async () => {
  const { screen, options } = await start();
  const { idea } = screen.aMap();
  screen.show(new CommentInputView({ ...options, model: idea })).focus();
  // No `sidebar` here, so plain Enter only breaks the line.
  await userEvent.keyboard('a{Enter}b{Control>}{Enter}{/Control}');
  expect(idea.get('comments')).toMatchObject([{ text: 'a\nb', reactions: [] }]);
});

test.each([
  [{ type: 'TEMPLATE' }, 'ADMIN', 'You cannot add comments on template tasks'],
  [{}, 'READ_ONLY', "This task is read only and can't be edited"],
] as const)('on a board %j as %s a click and a drop say why nothing can be written', async (board, role, sentence) => {
  const { open } = await start(board, role);
  const warned = vi.spyOn(Alert, 'warn').mockImplementation(() => {});
  const field = open();
  await page.getByRole('textbox').click();
  drop(field.el.querySelector('.text-editor'), aFile('plan.pdf'));
  await userEvent.keyboard('a');
  // One warning is for the click and one for the drop. Typing adds neither a third warning nor any
  // text.
  expect([warned.mock.calls, field.hasPendingComment()]).toEqual([[[sentence], [sentence]], false]);
});

test('who sees only their own tasks can be mentioned once assigned', async () => {
  const { screen, project, task } = await start();
  const members = project
    .get('members')
    .map((member) => (member.userId === 'ben' ? { ...member, permissionGroup: 'ASSIGNED_TASKS' as const } : member));
  screen.changeElsewhere(project, { members });
  // A function, so that the people are looked up again after each change.
  const offered = (): string[] => findMentionable(screen.entityManager, task).map(({ id }) => id);
  expect(offered()).toEqual(['jo']);
  // Being assigned is what makes the task visible to this member, and so brings him back among the
  // people on offer.
  screen.changeElsewhere(task, { assigned: [{ userId: 'ben', byUserId: 'ann', addedAt: '2024-05-01T00:00:00.000Z' }] });
  expect(offered()).toEqual(['ben', 'jo']);
});

test('the list behind "@" goes on to its last person, by the wheel and by the keyboard', async () => {
  const { screen, task } = await start();
  // Far more people than the list has room for, numbered from 0, so the last is `Eve 299`.
  const people = Array.from({ length: 300 }, (_, index) => screen.aUser(`Eve ${index}`));
  const input = new Input({ entityManager: screen.entityManager, model: task, findPeople: () => people });
  screen.show(input).focus();
  await userEvent.keyboard('@eve');
  const list = page.getByRole('listbox').element();
  await expect
    .poll(() => (list.scrollTop = list.scrollHeight) && [...list.querySelectorAll('bdi')].at(-1)?.textContent)
    .toBe('Eve 299');
  // One step up from the start of the list must reach the last person. The space belongs to the
  // search and must not close the list.
  await userEvent.keyboard(' {ArrowUp}{Enter}');
  expect(input.getText()).toContain('@Eve 299<');
});

test('a text that its owner does not take stays, and Up in the empty box asks for the previous one', async () => {
  const { screen } = await start();
  const onEditPreviousMessage = vi.fn();
  const input = new Input({
    entityManager: screen.entityManager,
    submitOnEnterKey: true,
    // False says that the text was not taken, so it has to stay in the box.
    onSubmit: () => false,
    onEditPreviousMessage,
  });
  screen.show(input).focus();
  // The first Up finds an empty box and asks for the previous message; the second finds the
  // refused `a` and must not, hence one call.
  await userEvent.keyboard('{ArrowUp}a{Enter}{ArrowUp}');
  expect([input.getText(), onEditPreviousMessage.mock.calls.length]).toEqual(['a', 1]);
});

test.each([
  [true, '<entity type="USER" id="jo" mention="true">@Ben &amp; Jo</entity>'],
  [false, '@Ben &amp; Jo'],
])(
  'a mention from another text is pasted as one only where people can be mentioned: %s',
  async (allowMentions, text) => {
    const { screen } = await start();
    const input = screen.show(new Input({ entityManager: screen.entityManager, allowMentions }));
    const mention = '<bdi data-mention="jo" data-type="USER">@Ben &amp; Jo</bdi>';
    // `data-pm-slice` is the mark that ProseMirror puts on what it copies, so the paste looks as
    // if it came out of another editor.
    const copied = `<p data-pm-slice="1 1 []">${mention}</p>`;
    paste(input.el.querySelector('[contenteditable]'), [], { 'text/html': copied, 'text/plain': '@Ben & Jo' });
    expect(input.getText()).toBe(text);
  },
);

test('the plain field finds the longest name first, and no shorter one inside it', async () => {
  const { screen, task, options } = await start();
  screen.show(new PlainCommentInput({ ...options, initialText: '@Ben & Jo < 3' })).focus();
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  expect(task.get('comments')).toMatchObject([
    {
      text: '<entity type="USER" id="jo" mention="true">@Ben &amp; Jo</entity> &lt; 3',
      notifiedUsers: [{ userId: 'jo' }],
    },
  ]);
});

test('the plain field follows the colour of the category, and its buttons go below a long text', async () => {
  const { screen, project, task, options } = await start();
  const field = screen.show(new PlainCommentInput({ ...options, initialText: 'Short' }));
  field.el.style.width = '360px';
  // A missing element gives a rectangle of zeros. The two expectations need opposite answers, so
  // they cannot both pass without the button and the text box.
  const box = (selector: string): DOMRect => field.el.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect();
  const isBelow = (): boolean => box('.input-send').top >= box('.input-text').bottom;
  expect(isBelow()).toBe(false);
  // The width is fixed above, so 75 characters are sure to need more room than the one short word.
  field.composer.input.setText('A longer text. '.repeat(5));
  expect(isBelow()).toBe(true);
  // The category is set while the field is already shown, so the class has to follow the change
  // and not just the first drawing.
  screen.changeElsewhere(task, { groupId: screen.aGroup(project, { style: 'STYLE_7' }).id });
  expect(field.el).toHaveClass('hue-7');
});
