/*
 * Puts the kit's editors, token inputs, calendars, sliders, drop zones and tab rows into a real
 * page and works them with key and pointer presses, or with events made by hand where a press
 * can't carry what is needed. Listeners write what they hear into an array, often named `told`,
 * and comparing the whole array also catches events that come twice, too early or in the wrong
 * order. The tests share one document and its focus, so the body is emptied after each of them.
 * The two page-wide helpers are switched on once, before the first test runs.
 */
import { render } from 'lit-html';
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import '../css/index.css';
import { Calendar } from './calendar';
import { ignoreStrayDrops, makeDropZone } from './drop_zone';
import { InlineEdit, type InlineEditOptions } from './inline_edit';
import { RangeSlider } from './range_slider';
import { ignoreSurplusPresses } from './surplus_presses';
import { segmented, tabs } from './tabs';
import { tellFullFields } from './text_limits';
import { TokenInput } from './token_input';

afterEach(async () => {
  document.body.replaceChildren();
  // The next test begins with a press of its own.
  await userEvent.keyboard('{Shift}');
});
ignoreSurplusPresses();
tellFullFields();
/**
 * Hands back the element it was given, so that creating and placing fit into one expression. The
 * element must be in the document to take the focus and to have a size. `style` replaces the whole
 * inline style.
 */
const inPage = <E extends HTMLElement>(el: E, style = ''): E => {
  el.style.cssText = style;
  document.body.append(el);
  return el;
};

it('a field takes no more accents on one letter than any writing has', async () => {
  const field = inPage(document.createElement('textarea'));
  let told = '';
  // Reads the value while the event is being told, so the test proves what listeners get to see,
  // not just what the field holds in the end.
  field.addEventListener('input', () => (told = field.value));
  field.focus();
  // Thirty accents are taken and the two typed after them are dropped, while the "y" that follows
  // is taken again: 2 + 30 + 1 = 33 characters remain of the 35 typed.
  const accents = '\u0301'.repeat(30);
  await userEvent.keyboard(`Sa${accents}\u0301\u0301y`);
  expect(told).toBe(`Sa${accents}y`);
});

describe('a text edited in place', () => {
  // The listener is attached before the editor opens, so no save can be missed. `options` comes
  // last and may replace the text "Shed". Typing "Roof" into the opened editor gives "Roof" and
  // not "ShedRoof", so the tests rely on the old text being replaced by the first letter.
  const anEditor = (options: InlineEditOptions): { editor: InlineEdit; saved: string[] } => {
    const editor = new InlineEdit(inPage(document.createElement('div')), { value: 'Shed', ...options });
    const saved: string[] = [];
    editor.on('save', (text) => saved.push(text));
    editor.open();
    return { editor, saved };
  };

  // The columns are title, options, keys, the texts saved and whether the editor is still open. An
  // invalid text is saved in neither case, but Enter leaves the editor open for a correction while
  // Tab closes it.
  it.each<[string, InlineEditOptions, string, string[], boolean]>([
    ['Enter saves', {}, 'Roof{Enter}', ['Roof'], false],
    ['an unchanged text is not saved', {}, 'Shed{Enter}', [], false],
    ['Escape gives up', {}, 'Roof{Escape}', [], false],
    ['leaving saves', {}, 'Roof{Tab}', ['Roof'], false],
    ['leaving is ignored where asked', { onBlur: 'ignore' }, 'Roof{Tab}', [], true],
    ['an invalid text keeps it open', { validate: () => 'No' }, 'Roof{Enter}', [], true],
    ['leaving with an invalid text gives up', { validate: () => 'No' }, 'Roof{Tab}', [], false],
  ])('%s', async (_title, options, keys, expected, isOpen) => {
    const { editor, saved } = anEditor(options);
    await userEvent.keyboard(keys);
    expect([saved, editor.isOpen]).toEqual([expected, isOpen]);
  });

  it('lets the focus go where a press leads it, also from an invalid text', async () => {
    const { editor } = anEditor({ validate: () => 'No', opensOnClick: true });
    const next = inPage(document.createElement('input'));
    await userEvent.keyboard('Roof');
    // A real click moves the focus by itself. The editor must neither hold it because of the
    // invalid text nor fetch it back when it closes.
    await userEvent.click(next);
    expect([editor.isOpen, document.activeElement]).toEqual([false, next]);
  });

  it.each(['{Enter}', '{Escape}'])('gives the focus back to where it was opened from by %s', async (key) => {
    const opener = inPage(document.createElement('button'));
    // Must come before the editor opens, since the element that has the focus at that moment is
    // the one that gets it back.
    opener.focus();
    anEditor({});
    await userEvent.keyboard(`Roof${key}`);
    expect(document.activeElement).toBe(opener);
  });

  it('keeps what is being typed when another text arrives', async () => {
    const { editor, saved } = anEditor({});
    await userEvent.keyboard('Half');
    // A text set while the editor is open leaves the input alone but is kept for later: after
    // Escape the element shows it, and not the "Shed" it was opened with.
    editor.setValue('From elsewhere');
    expect(editor.input?.value).toBe('Half');
    await userEvent.keyboard('{Escape}');
    expect([editor.el.textContent, saved]).toEqual(['From elsewhere', []]);
  });

  it('stays closed after a press on its own button', async () => {
    const { editor, saved } = anEditor({ opensOnClick: true, hasButtons: true });
    await userEvent.keyboard('Roof');
    // With `opensOnClick` a click within the element opens the editor, so the click that saves
    // must not also count as one that opens it again.
    await page.getByRole('button', { name: 'Save' }).click();
    expect([saved, editor.isOpen]).toEqual([['Roof'], false]);
  });

  it('opens and closes once for each press of a key, however long', async () => {
    const { editor, saved } = anEditor({ opensOnClick: true });
    // On a busy machine quick presses come slowly.
    const time = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(1000);
    // The getter sits on the prototype that all events share, so it has to be put back even when
    // an expectation fails.
    onTestFinished(() => time.mockRestore());
    await userEvent.keyboard('Roof{Enter>4/}{Enter}');
    expect([editor.isOpen, saved]).toEqual([false, ['Roof']]);
    time.mockReturnValue(1550);
    await userEvent.keyboard('{Enter>4/}');
    expect(editor.isOpen).toBe(true);
  });

  it('left as it was opened, leaves alone what has arrived meanwhile', async () => {
    const { editor, saved } = anEditor({});
    // The input was opened with "Shed" and nobody typed. Compared with the newly arrived text,
    // "Shed" would look like a change and overwrite it on leaving, so what counts is whether the
    // person changed anything.
    editor.setValue('From elsewhere');
    await userEvent.keyboard('{Tab}');
    expect([editor.el.textContent, saved]).toEqual(['From elsewhere', []]);
  });
});

describe('a tokenising input', () => {
  const isEmail = (text: string): boolean => text.includes('@');
  // Ids equal names, so that `told` reads plainly: "+" for added, "-" for removed. `make` answers
  // undefined for a text without "@", which means that nothing can be made of it. Options given by
  // a test replace the defaults whole; a new `create`, for instance, is not merged with this one.
  const anInput = (options = {}): { input: TokenInput; told: string[] } => {
    const names = ['Ben Okafor', 'Tomás Rivera', 'Noor Haddad'];
    const input = new TokenInput({
      options: names.map((name) => ({ id: name, name })),
      separator: /[\s,]+/,
      create: { make: (text) => (isEmail(text) ? { id: text, name: text } : undefined) },
      ...options,
    });
    inPage(input.el);
    const told: string[] = [];
    input.on('add', (id) => told.push(`+${id}`)).on('remove', (id) => told.push(`-${id}`));
    return { input, told };
  };

  it('finds names without their accents, takes the first with Enter and gives the last back', async () => {
    const { input, told } = anInput();
    input.focus();
    // "toma" finds "Tomás Rivera" and "b" finds "Ben Okafor". Backspace then meets an empty field
    // and takes back the last chip. The `setItems` below comes from the program, so the count of
    // told events stays at 3.
    await userEvent.keyboard('toma{Enter}b{Enter}{Backspace}');
    expect([input.items, told]).toEqual([['Tomás Rivera'], ['+Tomás Rivera', '+Ben Okafor', '-Ben Okafor']]);
    input.setItems(['Noor Haddad']);
    expect([input.items, told.length]).toEqual([['Noor Haddad'], 3]);
    input.destroy();
  });

  it('offers all there are, down to the last one', async () => {
    const names = Array.from({ length: 300 }, (_, index) => `Eve ${index}`);
    const { input, told } = anInput({ options: names.map((name) => ({ id: name, name })) });
    input.focus();
    const options = (): Element[] => [...document.querySelectorAll('[role=option]')];
    // Each poll first scrolls the last option drawn so far into view and then counts, so the test
    // also holds for a list that draws its options in portions. ArrowUp afterwards goes round from
    // the top to the last option, "Eve 299".
    await expect.poll(() => (options().at(-1)?.scrollIntoView(), options().length)).toBe(300);
    await userEvent.keyboard('e{ArrowUp}{Enter}');
    expect(told).toEqual(['+Eve 299']);
    input.destroy();
  });

  it('chooses nobody by the Enter that ends a composition', async () => {
    const { input, told } = anInput();
    input.focus();
    await userEvent.keyboard('toma');
    // Made by hand because `isComposing` can be set only when the event is created. The second
    // press differs in that flag alone, which proves that the first was ignored because of it.
    const press = (isComposing: boolean): unknown =>
      input.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing, bubbles: true }));
    press(true);
    expect(told).toEqual([]);
    press(false);
    expect(told).toEqual(['+Tomás Rivera']);
    input.destroy();
  });

  it('cuts pasted text and tells what it could not use', () => {
    const { input, told } = anInput();
    const refused = vi.fn<(texts: readonly string[]) => void>();
    input.on('refused', refused);
    const clipboardData = new DataTransfer();
    // Cut at commas and spaces, this gives four pieces. The repeated address is added once, and
    // "nobody" has no "@" and is refused. The refused texts come together in one call, hence the
    // nested arrays in the expectation.
    clipboardData.setData('text', 'a@elm.example, b@elm.example a@elm.example nobody');
    input.input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    expect([told, refused.mock.calls]).toEqual([['+a@elm.example', '+b@elm.example'], [[['nobody']]]]);
    input.destroy();
  });

  it('keeps the focus and what was typed while a chip is taken away', async () => {
    const { input, told } = anInput({ selected: ['Ben Okafor'] });
    // Writes into the same list as the chips, so the single expected entry also proves that the
    // field never lost the focus on the way.
    input.on('blur', () => told.push('blur'));
    input.focus();
    await userEvent.keyboard('a@elm.example');
    await page.getByRole('button', { name: 'Remove Ben Okafor' }).click();
    expect([told, input.input.value, document.activeElement]).toEqual([['-Ben Okafor'], 'a@elm.example', input.input]);
    input.destroy();
  });

  it('takes a chip away at the first press, also where the field behind it lies out of sight', async () => {
    const { input, told } = anInput({ selected: ['Ben Okafor', 'Noor Haddad', 'Tomás Rivera'] });
    // Too small to show three chips and the field together. Focusing the field would scroll it
    // into view and pull the chip from under the pointer between press and release, so the box
    // must still be at 0 afterwards.
    const scroller = inPage(document.createElement('div'), 'width: 150px; height: 36px; overflow: auto');
    scroller.append(input.el);
    await page.getByRole('button', { name: 'Remove Ben Okafor' }).click();
    expect([told, scroller.scrollTop]).toEqual([['-Ben Okafor'], 0]);
    input.destroy();
  });

  it('makes nothing anew that there is, however its name is typed', async () => {
    // Accepts any text and marks the id with "new", so an entry made by mistake would show up in
    // `told`. One option in the list means that no offer to create stands beside the existing
    // name. Two rounds of typing, in different case, add it just once.
    const make = (name: string): { id: string; name: string } => ({ id: `new ${name}`, name });
    const { input, told } = anInput({ create: { make, isOnBlur: true } });
    input.focus();
    await userEvent.keyboard('noor haddad');
    expect(document.querySelectorAll('.token-list [role="option"]')).toHaveLength(1);
    await userEvent.keyboard('{Tab}');
    input.focus();
    await userEvent.keyboard('Noor Haddad{Enter}{Tab}');
    expect([told, input.items]).toEqual([['+Noor Haddad'], ['Noor Haddad']]);
    input.destroy();
  });

  it('keeps the keys on the same option while others go or come', async () => {
    const { input, told } = anInput();
    input.focus();
    // Moves from "Ben Okafor" to the second option, "Tomás Rivera". In the new list he is fourth
    // and Ben is second, so remembering the position instead of the option would choose Ben.
    await userEvent.keyboard('{ArrowDown}');
    const names = ['Ada Lane', 'Ben Okafor', 'Noor Haddad', 'Tomás Rivera'];
    input.setOptions(names.map((name) => ({ id: name, name })));
    await userEvent.keyboard('{Enter}');
    expect(told).toEqual(['+Tomás Rivera']);
    input.destroy();
  });

  it('loses no chip to a key that is held to erase the text', async () => {
    const { input } = anInput({ selected: ['Ben Okafor', 'Noor Haddad'] });
    input.focus();
    // Five keydowns of one held key: two erase "ab" and the other three find the field empty. Only
    // a fresh press of Backspace may take a chip.
    await userEvent.keyboard('ab{Backspace>5/}');
    expect([input.input.value, input.items]).toEqual(['', ['Ben Okafor', 'Noor Haddad']]);
    input.destroy();
  });

  it('does not tell again what is chosen already', async () => {
    const { input, told } = anInput({ selected: ['Ben Okafor'] });
    input.focus();
    await userEvent.keyboard('a@elm.example{Enter}a@elm.example{Enter}');
    expect([input.items, told]).toEqual([['Ben Okafor', 'a@elm.example'], ['+a@elm.example']]);
    input.destroy();
  });

  it('keeps the list open and the field empty where asked', async () => {
    // The choice is told, yet `items` stays empty. The list is looked up in the whole document,
    // and `destroy` has to take it away as well.
    const { input, told } = anInput({ keepsNone: true, staysOpen: true });
    input.focus();
    await page.getByRole('option', { name: 'Noor Haddad' }).click();
    expect([told, input.items, input.isOpen, document.activeElement]).toEqual([
      ['+Noor Haddad'],
      [],
      true,
      input.input,
    ]);
    input.destroy();
    expect(document.querySelector('.token-list')).toBeNull();
  });
});

it('a calendar is walked by keys within its bounds and tells only what a person picks', async () => {
  const calendar = new Calendar({ selected: '2026-01-31', min: '2026-01-05', max: '2026-02-03' });
  inPage(calendar.el);
  const told: (string | undefined)[] = [];
  calendar.on('pick', (day) => told.push(day)).on('month', (day) => told.push(day));
  calendar.el.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
  // PageDown from 31 January would pass the upper bound and stops at 3 February. ArrowLeft leads
  // to the 2nd and ArrowUp a week back to 26 January. Each change of month is told with the first
  // day of that month, ahead of the pick that follows it.
  await userEvent.keyboard('{PageDown}{Enter}{ArrowLeft}{ArrowUp}{Enter}');
  expect(told).toEqual(['2026-02-01', '2026-02-03', '2026-01-01', '2026-01-26']);
  calendar.setSelected('2026-02-01');
  expect([told.length, calendar.el.querySelector('.selected')?.textContent.trim()]).toEqual([4, '1']);
});

it('a calendar tells of another month also when one of its days is picked', () => {
  const calendar = new Calendar({ selected: '2026-01-15' });
  const told: (string | undefined)[] = [];
  calendar.on('pick', (day) => told.push(day)).on('month', (day) => told.push(day));
  // The first of February is drawn in the grid of January. Picking it gives the same text for the
  // day and for the month, so two equal entries mean that both events came.
  calendar.el.querySelector<HTMLElement>('[data-day="2026-02-01"]')?.click();
  expect(told).toEqual(['2026-02-01', '2026-02-01']);
});

it('a calendar can be entered by keys also where its month begins before the first day', async () => {
  const calendar = new Calendar({ selected: '2026-01-15', min: '2026-01-10' });
  inPage(calendar.el);
  await page.getByRole('button', { name: 'Next month' }).click();
  await page.getByRole('button', { name: 'Previous month' }).click();
  // Two Tabs lead from the button pressed last into the days. One step to the right gives the
  // 11th, so the keys came in at the 10th, the first day allowed, and not at the 1st, which can't
  // be chosen.
  await userEvent.keyboard('{Tab}{Tab}{ArrowRight}{Enter}');
  expect(calendar.selected).toBe('2026-01-11');
});

it('a double click on a day of the next month picks that day alone, and the keys go on from there', async () => {
  const calendar = new Calendar({ selected: '2026-01-15' });
  inPage(calendar.el);
  // The first click already turns the page to February, so the second may land where another day
  // is now drawn. It must not pick that one.
  await userEvent.dblClick(calendar.el.querySelector('[data-day="2026-02-05"]') ?? calendar.el);
  expect([calendar.selected, document.activeElement?.getAttribute('data-day')]).toEqual(['2026-02-05', '2026-02-05']);
});

it.each([
  ['that is disabled', { isDisabled: true }, {}],
  ['with the other button', { isDisabled: false }, { button: 'right' as const }],
])('a press %s ends no move of a slider', async (_title, { isDisabled }, press) => {
  const slider = new RangeSlider(inPage(document.createElement('input'), 'width: 218px'));
  slider.input.disabled = isDisabled;
  const told = vi.fn();
  slider.on('slideEnd', told);
  // `force` skips the wait for an element that can be pressed, which a disabled slider would never
  // become. The pause after it leaves time for an event that comes late, since its absence is what
  // is tested.
  await userEvent.click(slider.input, { ...press, force: true });
  await new Promise((done) => setTimeout(done, 20));
  expect(told).not.toHaveBeenCalled();
});

it('a slider tells a hand from the program, and ends a press once', async () => {
  const slider = new RangeSlider(inPage(document.createElement('input'), 'width: 218px'));
  const told: string[] = [];
  for (const event of ['slide', 'slideEnd'] as const) {
    slider.on(event, ({ value, position, isByHand }) => told.push(`${event} ${value} ${position} ${isByHand}`));
  }
  // Of the 218 pixels, 9 at either end lie outside the way of the thumb, so the position is 9 + 2
  // × value: 109 for 50, 207 for 99, 209 for 100. A value set by the program is told as a slide
  // not made by hand, and without a `slideEnd`.
  slider.setValue(50);
  await userEvent.click(slider.input, { position: { x: 209, y: 12 } });
  await userEvent.keyboard('{ArrowLeft}');
  await expect.poll(() => told.length).toBe(5);
  expect(told).toEqual([
    'slide 50 109 false',
    'slide 100 209 true',
    'slideEnd 100 209 true',
    'slide 99 207 true',
    'slideEnd 99 207 true',
  ]);
});

it('a file let fall beside every zone is refused, while a text may be dragged into a field', () => {
  const field = inPage(document.createElement('input'));
  ignoreStrayDrops();
  const drop = (data: string | File): boolean => {
    const dataTransfer = new DataTransfer();
    if (typeof data === 'string') dataTransfer.setData('text/plain', data);
    else dataTransfer.items.add(data);
    // `dispatchEvent` answers false when a listener has prevented the default. So true means that
    // the text is left to the field, and false that the file is refused.
    return field.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  };
  expect([drop('a word'), drop(new File(['x'], 'plan.pdf'))]).toEqual([true, false]);
});

it('of two zones for files the inner one takes them, and the page hears of it', () => {
  const outer = inPage(document.createElement('div'));
  const inner = outer.appendChild(document.createElement('div'));
  const taken: string[] = [];
  makeDropZone(outer, { onFiles: () => taken.push('outer') });
  makeDropZone(inner, { onFiles: () => taken.push('inner') });
  // Hears the drop only if the inner zone lets it bubble on. "page" without "outer" shows that the
  // outer zone leaves the files alone although the event passes through it. `once` keeps the
  // listener from staying on the body, which later tests use too.
  document.body.addEventListener('drop', () => taken.push('page'), { once: true });
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['x'], 'plan.pdf'));
  const send = (type: string, target: Element): unknown =>
    target.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
  send('dragenter', outer);
  send('dragover', inner);
  expect([...document.querySelectorAll('.drag-over')]).toEqual([inner]);
  send('drop', inner);
  expect([taken, document.querySelector('.drag-over')]).toEqual([['inner', 'page'], null]);
});

it.each([
  ['tabs', tabs],
  ['a choice', segmented],
])('%s can be entered by keys also while none of them is chosen', async (_title, draw) => {
  const choose = vi.fn();
  // "a" is the present choice but disabled, so Tab has to enter at "b". `choose` draws nothing
  // anew, and still ArrowRight goes on from "b" to "c".
  const choices = [{ id: 'a', label: 'A', isDisabled: true }, ...['b', 'c'].map((id) => ({ id, label: id }))];
  render(draw(choices, 'a', choose), inPage(document.createElement('div')));
  await userEvent.keyboard('{Tab}{Enter}{ArrowRight}');
  expect(choose.mock.calls).toEqual([['b'], ['c']]);
});

it('a field keeps what fits, and says that this is not all', async () => {
  const field = inPage(Object.assign(document.createElement('input'), { maxLength: 4 }));
  const notice = page.getByText('No more than 4 characters fit here.');
  // Leaves "abce", a full field. Typing "fghi" over the selected text fits exactly and must raise
  // no notice; only the "j", for which there is no room, does.
  await userEvent.type(field, 'abcd{Backspace}e');
  field.select();
  await userEvent.keyboard('fghi');
  await expect.element(notice).not.toBeInTheDocument();
  await userEvent.keyboard('j');
  await expect.element(notice).toBeVisible();
  expect(field.value).toBe('fghi');
});

it('line ends count as one letter, and a field that names no limit has one, too', async () => {
  const field = inPage(Object.assign(document.createElement('textarea'), { maxLength: 5 }));
  const notice = page.getByText('No more than 5 characters fit here.');
  field.focus();
  // Inserts the text in one piece. It has 7 characters as sent but 5 once each line end counts as
  // one, which just fits; the Enter after it is the sixth.
  await cdp().send('Input.insertText', { text: 'a\r\nb\r\nc' });
  await expect.element(notice).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  await expect.element(notice).toBeVisible();
  const free = inPage(document.createElement('textarea'));
  free.focus();
  // One letter more than a field without `maxLength` takes, so exactly one is cut off.
  await cdp().send('Input.insertText', { text: 'a'.repeat(100_001) });
  expect([field.value, free.value.length]).toEqual(['a\nb\nc', 100_000]);
  await expect.element(page.getByText('No more than 100,000 characters fit here.')).toBeVisible();
});
