import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { PointerHold } from '../../kit/drag/pointer_hold';
import { drawTool } from '../common/tool_button';
import { isMac } from './menus/shortcuts';
import type { PaperView } from './paper';

export interface SpeedKeysOptions {
  organic: boolean;
  radial: boolean;
}

type Row = readonly [what: string, ...keys: string[]];

/** Where the last panel was left, on whichever map. */
const POSITION = { x: 20, y: 20 };

function rowsFor({ organic, radial }: SpeedKeysOptions): (Row | false)[] {
  const [command, shift, alt] = isMac() ? ['⌘', '⇧', '⌥'] : ['Ctrl', 'Shift', 'Alt'];
  return [
    [i18n.getSingular('Add child branch'), 'Tab'],
    [i18n.getSingular('Add sibling branch'), 'Enter'],
    organic && [i18n.getSingular('Add box branch'), shift, 'Tab'],
    [i18n.getSingular('Edit text'), i18n.getSingular('Just type')],
    [i18n.getSingular('New line'), shift, 'Enter'],
    [i18n.getSingular('Move the selection'), '←', '↑', '↓', '→'],
    [i18n.getSingular('Select several'), shift, i18n.getSingular('Drag')],
    radial && [i18n.getSingular('Focus in'), 'Page Up'],
    radial && [i18n.getSingular('Focus Out'), 'Page Down'],
    radial && [i18n.getSingular('Return to Central Idea'), 'Home'],
    [i18n.getSingular('Delete'), isMac() ? '⌫' : 'Delete'],
    [i18n.getSingular('Cut'), command, 'X'],
    [i18n.getSingular('Copy'), command, 'C'],
    [i18n.getSingular('Paste'), command, 'V'],
    [i18n.getSingular('Undo'), command, 'Z'],
    [i18n.getSingular('Redo'), ...(isMac() ? [shift, command, 'Z'] : [command, 'Y'])],
    organic && [i18n.getSingular('Clean up'), shift, alt, 'C'],
    organic && [i18n.getSingular('Draw freehand'), shift, alt, 'F'],
  ];
}

/** A card with the map's keys that can be pushed anywhere over the map. */
export class SpeedKeys extends View {
  #hold: PointerHold | undefined;

  constructor(private readonly options: SpeedKeysOptions) {
    super();
    this.el.id = 'speed-keys-container';
    this.el.role = 'complementary';
    this.el.ariaLabel = i18n.getSingular('Speed keys');
    this.el.dataset['mapControl'] = '';
    this.el.classList.toggle('mindmap-speed-keys', !options.radial);
    this.#place(POSITION.x, POSITION.y);
    this.listenToDom(this.el, 'pointerdown', (event) => this.#drag(event));
    this.listenToDom(this.el, 'mousedown', (event) => event.preventDefault());
    this.own(() => this.#hold?.end());
  }

  protected override template(): TemplateResult {
    return html`<header>
        <h3>${i18n.getSingular('Speed keys')}</h3>
        ${drawTool('close', i18n.getSingular('Close'), () => this.trigger('view:closed'))}
      </header>
      <dl>
        ${rowsFor(this.options)
          .filter((row) => row !== false)
          .map(
            ([what, ...keys]) =>
              html`<dt>${what}</dt>
                <dd>${keys.map((key) => html`<kbd>${key}</kbd>`)}</dd>`,
          )}
      </dl>`;
  }

  /** A smaller window must not leave it out of reach. */
  #place(x: number, y: number): void {
    Object.assign(POSITION, { x: Math.max(0, x), y: Math.max(0, y) });
    this.el.style.left = `min(${POSITION.x}px, 100% - 80px)`;
    this.el.style.top = `min(${POSITION.y}px, 100% - 48px)`;
  }

  #drag(press: PointerEvent): void {
    if (press.button !== 0 || (press.target instanceof Element && press.target.closest('button'))) return;
    const { offsetLeft, offsetTop } = this.el;
    this.#hold?.end();
    const hold = (this.#hold = new PointerHold({
      isOurs: (pointerId) => pointerId === press.pointerId,
      isDragging: () => true,
      onMove: ({ clientX, clientY }) =>
        this.#place(offsetLeft + clientX - press.clientX, offsetTop + clientY - press.clientY),
      onRelease: () => hold.end(),
      onCancel: () => hold.end(),
    }));
  }
}

export function offerSpeedKeys(map: PaperView): void {
  const { model } = map;
  const close = (): void => map.removeView('speed-keys');
  map.listenTo(model, 'change:themeId', close);
  map.listenTo(Events, 'paper:toggleSpeedKeys', () => {
    if (map.hasView('speed-keys')) return close();
    const panel = new SpeedKeys({ organic: model.isOrganicTheme(), radial: model.isRadialTheme() });
    map.el.append(map.addView('speed-keys', panel).on('view:closed', close).render().el);
  });
}
