import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { Dialog } from '../../../base/overlay/dialog';
import type { MenuItem } from '../../../kit/menu';
import type { PaperView } from '../paper';
import { drawStyleArt } from './style_art';
import { activeStyleId, choiceOf, faceEntries, type StyleEntry, styleEntries } from './styles';

function drawStyleButton(
  { buttonId, styleId, label }: StyleEntry,
  { isActive = false, isDisabled = false, title }: Pick<MenuItem, 'isActive' | 'isDisabled' | 'title'>,
  choose: () => void,
): TemplateResult {
  return html`<button
    type="button"
    id=${buttonId}
    class="style-button ${isActive ? 'active' : ''} ${isDisabled ? 'disabled' : ''}"
    title=${title ?? nothing}
    aria-current=${isActive}
    ?disabled=${isDisabled}
    @click=${() => isActive || choose()}
  >
    ${drawStyleArt(styleId)}<span class="name">${label}</span>
    <small>${isActive ? i18n.getSingular('ACTIVE') : i18n.getSingular('SELECT')}</small>
  </button>`;
}

/** The styles that the map can be switched to. */
export class StyleChooser extends View {
  constructor(private readonly map: PaperView) {
    super();
    this.el.className = 'style-chooser';
    this.listenTo(map.model, 'change', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const { model } = this.map;
    const active = activeStyleId(model);
    return html`${styleEntries().map((entry) =>
      drawStyleButton(entry, { isActive: entry.styleId === active, ...choiceOf(this.map, entry) }, () =>
        model.trigger('stylechooser:styleButtonClicked', entry.buttonId),
      ),
    )}`;
  }
}

/** Asks which face a new map is to have. */
export class MapStyleChooser extends Dialog<{ styleId: string }> {
  constructor() {
    super({ isStatic: true });
  }

  protected override template(): TemplateResult {
    return html`<div class="modal" id="map-style-chooser">
      <header><h2>${i18n.getSingular('Choose a style for your Mind Map')}</h2></header>
      <div class="body style-chooser">
        ${faceEntries().map((entry) => drawStyleButton(entry, {}, () => this.close({ styleId: entry.face })))}
      </div>
    </div>`;
  }
}
