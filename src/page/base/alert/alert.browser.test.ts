import '../../css/index.css';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { Alert, type Answer } from './alert';

const inDialog = (selector: string): HTMLElement => {
  const found = [...document.querySelectorAll<HTMLElement>(`.modal-backdrop:not(.closing) ${selector}`)].at(-1);
  if (!found) throw new Error(`No ${selector}`);
  return found;
};
const texts = (): string[] =>
  ['h2', 'p', '.cancel', '.confirm'].map((selector) => inDialog(selector).textContent.trim());
const countDialogs = (): number => document.querySelectorAll('.modal').length;

afterEach(async () => {
  while (countDialogs()) {
    Alert.close();
    await new Promise((done) => setTimeout(done, 20));
  }
});

it.each([
  ['plain', (name: string) => Alert.confirm(`Do you want to leave "${name}" for good?`, () => {})],
  [
    'HTML',
    (name: string) => Alert.deleteConfirm({ entityType: 'task', message: `<b>${name}</b> for good?` }, () => {}),
  ],
])('a %s question keeps its end and its buttons in sight beside a name of 5,000 letters', (_, ask) => {
  ask('W'.repeat(5000));
  expect(inDialog('p').textContent).toMatch(/W…W+"? for good\?$/);
  expect(inDialog('.confirm').getBoundingClientRect().bottom).toBeLessThan(innerHeight);
});

describe('a question about deleting', () => {
  const task = { entityType: 'task', entityTypePlural: 'tasks' };
  it.each([
    [
      task,
      'Delete task?',
      'Deleting this task is permanent and cannot be undone.',
      'No, keep task',
      'Yes, delete task',
    ],
    [
      { ...task, name: '&lt;b&gt; &amp; co' },
      'Delete task?',
      "Deleting the task '<b> & co' is permanent and cannot be undone.",
      'No, keep task',
      'Yes, delete task',
    ],
    [
      { ...task, multi: true },
      'Delete selected tasks?',
      'Deleting selected tasks is permanent and cannot be undone',
      'No, keep selected tasks',
      'Yes, delete selected tasks',
    ],
    [
      { ...task, multi: true, message: 'It is <b>big</b>' },
      'Delete task?',
      'It is big',
      'No, keep task',
      'Yes, delete task',
    ],
  ])('fits what goes', (question, ...expected) => {
    Alert.deleteConfirm(question, () => undefined);
    expect(texts()).toEqual(expected);
    expect(document.activeElement).toBe(inDialog('.cancel'));
  });

  it('runs nothing that a name brings along', () => {
    Alert.deleteConfirm({ entityType: 'task', name: '<img src=x onerror=alert(1)><script>1</script>' }, vi.fn());
    expect(inDialog('p').querySelector('[onerror], script')).toBeNull();
  });

  it('about a collection names it, or calls it a collection', () => {
    Alert.deleteCollectionConfirm(() => undefined);
    expect(texts()).toEqual([
      'Are you sure?',
      'Deleting a collection will delete all elements within that collection.',
      'No, keep collection',
      'Yes, delete collection',
    ]);
  });
});

describe('the answer', () => {
  it.each([
    ['true for the confirm button', () => inDialog('.confirm').click(), true],
    ['false for the cancel button', () => inDialog('.cancel').click(), false],
    [
      'false for Escape',
      () => document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
      false,
    ],
    ['false when it is closed by the program', () => Alert.close(), false],
  ])('is %s', async (_title, act, expected) => {
    const answer = vi.fn<Answer>();
    Alert.confirm('Is <b>this</b> text?', answer);
    expect(texts()).toEqual(['Continue?', 'Is <b>this</b> text?', 'Cancel', 'Ok']);
    act();
    await vi.waitFor(() => expect(countDialogs()).toBe(0));
    expect(answer.mock.calls).toEqual([[expected]]);
  });

  it('comes while the dialog stays, when its asker closes it', async () => {
    const answer = vi.fn<Answer>();
    Alert.custom({ text: 'Wait', closeOnConfirm: false }, answer);
    inDialog('.confirm').click();
    expect([answer.mock.calls, countDialogs()]).toEqual([[[true]], 1]);
    Alert.close();
    await vi.waitFor(() => expect(countDialogs()).toBe(0));
    expect(answer).toHaveBeenCalledOnce();
  });
});

it('tells the same failure once, and another one on top', () => {
  for (const text of ['No answer', 'No answer', 'No space']) Alert.error(text);
  expect([countDialogs(), inDialog('p').textContent]).toEqual([2, 'No space']);
  Alert.close();
  expect(inDialog('p').textContent).toBe('No answer');
});
