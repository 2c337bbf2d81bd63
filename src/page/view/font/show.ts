import { html, render } from 'lit-html';
import { specimen, specimens } from '../../kit/show/specimen';
import { FontFamilyControl, type FontFamilyControlProps } from '../component_kit/font_family_control';

export function show(place: HTMLElement): () => void {
  render(
    specimens(
      specimen('The font of a board', 4, html`<div id="board"></div>`, 'Each font is written in itself.'),
      specimen(
        'A font from elsewhere',
        4,
        html`<div id="foreign"></div>`,
        'It stays on offer, shown by the usual one.',
      ),
    ),
    place,
  );
  const mount = (id: string, props: Partial<FontFamilyControlProps>): FontFamilyControl => {
    const container = place.querySelector<HTMLElement>(`#${id}`);
    if (!container) throw new Error(`There is no place "${id}"`);
    const control = new FontFamilyControl();
    control.mount(container, { configType: 'boardFontFamily', onChange: () => {}, ...props });
    return control;
  };
  const controls = [mount('board', { boardFontFamily: 'Caveat' }), mount('foreign', { boardFontFamily: 'Papyrus' })];
  return () => {
    for (const control of controls) control.destroy();
  };
}
