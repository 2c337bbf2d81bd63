/*
 * Shows three texts that can be edited where they stand, each with other options. The template
 * draws an empty element for each example, and an editor is then attached to it. `show` returns a
 * function that destroys these editors.
 */
import { html, render } from 'lit-html';
import { InlineEdit, type InlineEditOptions } from '../inline_edit';
import { specimen, specimens } from './specimen';

/**
 * Returns the message, or undefined if the text will do. Only the empty text is refused; a single
 * space passes here.
 */
const validate = (text: string): string | undefined => (text ? undefined : 'Task title cannot be empty');
/**
 * Each key is also the id of an element in the template below.
 */
const examples: Record<string, InlineEditOptions> = {
  title: { value: 'Measure the space under the pear tree', opensOnClick: true, label: 'Task title', validate },
  buttons: {
    placeholder: 'Name the category',
    opensOnClick: true,
    hasButtons: true,
    onBlur: 'ignore',
    validate,
  },
  notes: {
    value: 'Bring the long tape.\nBen has one.',
    opensOnClick: true,
    isMultiline: true,
    label: 'Notes',
  },
};

export function show(place: HTMLElement): () => void {
  render(
    specimens(
      specimen('Saves when left', 6, html`<h2 id="title"></h2>`, 'Enter saves too, Escape gives the former text back.'),
      specimen('With buttons', 6, html`<div id="buttons"></div>`, 'Leaving the field does not close it.'),
      specimen(
        'Several lines',
        6,
        html`<div id="notes" style="white-space: pre-line"></div>`,
        'Shift and Enter begin a new one.',
      ),
    ),
    place,
  );
  // Runs after `render`, when the elements exist. An example whose id is not in the page gets no
  // editor.
  const editors = Object.entries(examples).flatMap(([id, options]) => {
    const el = place.querySelector<HTMLElement>(`#${id}`);
    return el ? [new InlineEdit(el, options)] : [];
  });
  return () => {
    for (const editor of editors) editor.destroy();
  };
}
