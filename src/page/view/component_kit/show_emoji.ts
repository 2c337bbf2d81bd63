/*
 * Puts the emoji picker on show in several forms, along with text and a textarea that use emoji.
 * The places are drawn first, then three pickers are mounted into them by id. A pick in any of
 * them draws the page again with the sign in the one output. The returned function takes the
 * pickers and the textarea's helper down.
 */
import { html, render } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { destroyInputElement, setupInputElement, toImage } from '../../base/emoji/emoji';
import { drawHtml } from '../../base/text/draw_html';
import { specimen, specimens } from '../../kit/show/specimen';
import { EmojiPicker, type EmojiPickerProps } from './emoji_picker';

export function show(place: HTMLElement): () => void {
  // Called again for each pick. Lit then changes only what differs, so the elements that the
  // pickers were mounted in stay. The click handler may name own before its declaration, as it
  // runs only after a click.
  const draw = (picked = ''): unknown =>
    render(
      specimens(
        specimen(
          'A reaction',
          6,
          html`<div class="stage" style="grid-auto-flow: column; justify-content: start">
            <div id="reaction"></div>
            <output>${drawHtml(toImage(picked))}</output>
          </div>`,
          'Type to search; arrows and Enter choose.',
        ),
        specimen(
          'Opened by a control of the screen',
          6,
          html`<div class="stage" style="grid-auto-flow: column; justify-content: start">
            <div>
              <button class="btn" @click=${() => own.showEmojiPicker()}>Choose a sign</button><span id="own"></span>
            </div>
          </div>`,
        ),
        specimen('Always open', 6, html`<div id="open"></div>`, 'As in the submenu of a map.'),
        specimen(
          'Texts',
          6,
          html`<p>${drawHtml(toImage('Well done :tada: See you at 10:30 :) 👋🏽 <b>(y)</b>'))}</p>
            <textarea id="text" placeholder="Add comment" aria-label="Comment">Fresh 🌱 for the corner</textarea>`,
          'A colon and two letters offer emoji.',
        ),
      ),
      place,
    );
  const props: EmojiPickerProps = { i18n, onEmojiSelect: ({ native }) => draw(native) };
  const reaction = new EmojiPicker();
  const own = new EmojiPicker();
  const open = new EmojiPicker();
  // Has to come before the mounts, because find looks for elements that this draws.
  draw();

  const find = (id: string): HTMLElement => {
    const found = place.querySelector<HTMLElement>(`#${id}`);
    // Fails at once on an id that the template lacks, instead of handing null to mount.
    if (!found) throw new Error(`There is no place "${id}"`);
    return found;
  };
  reaction.mount(find('reaction'), { ...props, buttonType: 'reaction' });
  own.mount(find('own'), props);
  open.mount(find('open'), { ...props, alwaysShownMode: true });
  const text = find('text');
  setupInputElement(text, 'top');
  // Each mount and the setupInputElement call has its counterpart here; a picker added above must
  // join the list.
  return () => {
    for (const picker of [reaction, own, open]) picker.destroy();
    destroyInputElement(text);
  };
}
