/*
 * Drives the cropper in a real browser with pictures drawn on the spot and a small replacement for
 * the service that locates attachments. The usual path goes from options through show to a
 * rendered view, then waits for the submit button to be enabled, acts, and awaits "view:closed"
 * before reading the result. The list of views is shared: show adds to it, and the hook after each
 * test removes them and empties it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../css/index.css';
import { Cropper, type CropperOptions } from './cropper';

const addressOf = URL.createObjectURL.bind(URL);
let views: Cropper[] = [];
// The views go first, so that they let go of the crop tool and the picture; the body is then
// emptied of what stands outside them, such as an alert.
afterEach(() => {
  for (const view of views) view.remove();
  views = [];
  document.body.replaceChildren();
});

type Answer = { status: number; body?: { url: string } };
/**
 * Answers in a microtask, so the cropper already holds the request, with its abort, when the
 * answer comes. By default the attachment is refused with 404.
 */
const aService = (answer: Answer = { status: 404 }): CropperOptions['entityManager'] => ({
  getAPI: () => ({
    getDownloadLocation: (_request, done) => {
      queueMicrotask(() => done?.(answer));
      return { abort: () => {} };
    },
  }),
});

/**
 * The left half is black, the rest is left unpainted. Only JPEG is encoded as asked: for another
 * type the bytes are PNG and the type is just a label.
 */
async function aPicture(width: number, height: number, type = 'image/png'): Promise<Blob> {
  const surface = new OffscreenCanvas(width, height);
  surface.getContext('2d')?.fillRect(0, 0, width / 2, height);
  const data = await surface.convertToBlob({ type: type === 'image/jpeg' ? type : 'image/png' });
  return new Blob([data], { type });
}

/**
 * The promise listens before the first render, so it can't overlook an early close.
 */
function show(options: Partial<CropperOptions>): { cropper: Cropper; closed: Promise<void> } {
  const cropper = new Cropper({ entityManager: aService(), ...options });
  views.push(cropper);
  const closed = new Promise<void>((resolve) => cropper.on('view:closed', () => resolve()));
  cropper.el.style.width = '600px';
  document.body.append(cropper.render().el);
  return { cropper, closed };
}
const submit = ({ el }: Cropper): HTMLButtonElement | null => el.querySelector('.set-cover-image');

/**
 * The button is enabled when the crop tool reports that it is ready. Encoding goes on after the
 * click, so the result is read once the view has closed.
 */
async function crop(options: Partial<CropperOptions>): Promise<unknown> {
  const { cropper, closed } = show(options);
  expect(submit(cropper)?.disabled).toBe(true);
  await vi.waitFor(() => expect(submit(cropper)?.disabled).toBe(false));
  submit(cropper)?.click();
  await closed;
  const { blob, imageProperties } = cropper.result ?? {};
  return [blob?.type, imageProperties?.width, imageProperties?.height];
}

const aModel = (kind: string): CropperOptions['model'] => ({ id: 'a', getEntityType: () => kind });

// A width of 1600 shrinks to 1000, and the height to 900 * 1000 / 1600 = 562.5, rounded to 563.
// Without resizable the area is a square, so 1000 by 400 gives 400. A file starts with the whole
// picture chosen, an address or attachment with 0.8 of it: 500 gives 400, 100 gives 80. GIF is
// asked for but the canvas writes PNG, and an attachment of a task becomes JPEG.
test.each<[string, () => Promise<Partial<CropperOptions>>, unknown[]]>([
  ['a wide file', async () => ({ image: await aPicture(1600, 900), resizable: true }), ['image/png', 1000, 563]],
  ['a file as wide as allowed', async () => ({ image: await aPicture(1000, 400) }), ['image/png', 400, 400]],
  ['a photo', async () => ({ image: await aPicture(300, 200, 'image/jpeg') }), ['image/jpeg', 200, 200]],
  [
    'a file of a type that is only read',
    async () => ({ image: await aPicture(90, 90, 'image/gif') }),
    ['image/png', 90, 90],
  ],
  ['an address', async () => ({ selectedImageURL: addressOf(await aPicture(500, 500)) }), ['image/png', 400, 400]],
  [
    'an attachment of a task',
    async () => ({
      entityManager: aService({ status: 200, body: { url: addressOf(await aPicture(100, 100)) } }),
      selectedAttachmentId: 'b',
      model: aModel('TASK'),
    }),
    ['image/jpeg', 80, 80],
  ],
])('the crop of %s has its type and size', async (_name, makeOptions, expected) => {
  expect(await crop(await makeOptions())).toEqual(expected);
});

test('what is no picture is told, and the cropper closes', async () => {
  const { cropper, closed } = show({ image: new Blob(['no picture'], { type: 'image/png' }) });
  await closed;
  expect(cropper.result).toBeUndefined();
  // The alert is raised before "view:closed", so it is in the page by now.
  expect(document.querySelector('.modal.alert')?.textContent).toContain('can’t be opened');
  document.querySelector<HTMLElement>('.modal.alert .btn')?.click();
});

test('a refused attachment and the way back give nothing', async () => {
  const refused = show({ selectedAttachmentId: 'b', model: aModel('TASK') });
  await refused.closed;
  const left = show({ image: await aPicture(50, 50) });
  // Back needs no finished picture: it is pressed while the file is still being read.
  left.cropper.el.querySelector<HTMLElement>('.back')?.click();
  await left.closed;
  expect([refused.cropper.result, left.cropper.result]).toEqual([undefined, undefined]);
});

test('a picture is cut once, by Enter or however often the button is pressed', async () => {
  const { cropper, closed } = show({ image: await aPicture(50, 50), isCoverImage: true });
  // As the dialog around it does.
  cropper.el.querySelector('input')?.focus();
  const told = vi.fn();
  cropper.on('view:closed', told);
  // When the tool is first ready, the focus moves from the check box to the button, which is what
  // lets Enter submit.
  await vi.waitFor(() => expect(document.activeElement).toBe(submit(cropper)));
  submit(cropper)?.click();
  // The first press has marked the cutting as begun before it waits for the encoder, so this one
  // returns early.
  submit(cropper)?.click();
  await closed;
  // Leaves time for a second "view:closed" to show up, if there were one.
  await new Promise((done) => setTimeout(done, 50));
  expect(told).toHaveBeenCalledOnce();
});

test('the crop area answers to keys, and the check box is read at the end', async () => {
  const { cropper, closed } = show({ image: await aPicture(500, 500), isCoverImage: true, textHidden: true });
  await vi.waitFor(() => expect(submit(cropper)?.disabled).toBe(false));
  cropper.el.querySelector<HTMLElement>('.image-container')?.focus();
  // With Shift, each arrow takes 10 px off the square's side; the last key only moves it. In a
  // picture shown 600 px wide, 580 remain, about 483 of its 500 pixels, hence the limit of 490.
  await userEvent.keyboard('{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}{ArrowRight}');
  submit(cropper)?.click();
  await closed;
  expect(cropper.result?.hideEntityName).toBe(true);
  expect(cropper.result?.imageProperties.width).toBeLessThan(490);
});

test('the picture keeps its shape, and the chosen part stays when the room gets smaller', async () => {
  const { cropper, closed } = show({ image: await aPicture(300, 900), resizable: true });
  await vi.waitFor(() => expect(submit(cropper)?.disabled).toBe(false));
  const place = cropper.el.querySelector<HTMLElement>('.image-container');
  const shape = (): number => (place ? place.clientWidth / place.clientHeight : 0);
  expect(shape()).toBeCloseTo(1 / 3, 1);
  place?.focus();
  await userEvent.keyboard('{Shift>}{ArrowUp}{ArrowUp}{/Shift}');

  const changes: string[] = [];
  cropper.on('view:cropStart', () => changes.push('start')).on('view:cropEnd', () => changes.push('end'));
  // Begins a drag that is never let go, so the "end" expected below can come only from the frame
  // being laid anew.
  const press = new PointerEvent('pointerdown', { bubbles: true, pointerId: 1, buttons: 1 });
  place?.querySelector('.cropper-face')?.dispatchEvent(press);
  expect(changes).toEqual(['start']);
  const former = place?.querySelector('.cropper-container');
  cropper.el.style.width = '120px';
  // A changed style doesn't fire this event, and the cropper waits 100 ms after it before it
  // rebuilds the frame.
  window.dispatchEvent(new Event('resize'));
  await vi.waitFor(() => expect(place?.querySelector('.cropper-container')).not.toBe(former));
  const picture = await vi.waitFor(() => {
    const found = place?.querySelector('.cropper-canvas');
    expect(found).toBeTruthy();
    return found;
  });
  expect(changes).toEqual(['start', 'end']);
  expect(picture?.getBoundingClientRect().width).toBeCloseTo(place?.clientWidth ?? 0, 0);
  submit(cropper)?.click();
  await closed;
  // Two keys took 20 px off the shown height. Shown 450 px high, that leaves 430 / 450 of 900,
  // which is 860. A choice lost in the rebuilding would give the full 900.
  const height = cropper.result?.imageProperties.height ?? 0;
  expect(height).toBeGreaterThan(800);
  expect(height).toBeLessThan(880);
});
