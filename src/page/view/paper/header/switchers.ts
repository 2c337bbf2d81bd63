import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Events } from '../../../base/halvoran/events';
import { openMenu } from '../../../kit/menu';
import { drawTool } from '../../common/tool_button';
import type { PaperView } from '../paper';
import { showPopover } from './popover';
import { StyleChooser } from './style_chooser';
import { choiceOf, faceEntries, faceIcons, faceOf } from './styles';

export function drawPaperViewSwitcher(map: PaperView): TemplateResult {
  const { model } = map;
  const present = faceOf(model);
  const label = i18n.getSingular('View as');
  const open = ({ currentTarget: button }: Event): void => {
    if (!(button instanceof HTMLElement)) return;
    const entries = faceEntries().map((entry) => ({
      label: entry.label,
      icon: faceIcons[entry.face],
      isActive: entry.face === present,
      ...(entry.face !== present && choiceOf(map, entry)),
      run: () => entry.face !== present && model.trigger('stylechooser:styleButtonClicked', entry.buttonId),
    }));
    openMenu(button, entries, { label, gap: 10 });
  };
  return html`<button
    type="button"
    id="view-switcher"
    class="btn btn-quiet"
    title=${label}
    aria-haspopup="menu"
    @click=${open}
  >
    <i class="icon-${faceIcons[present]}"></i>
    <span class="tool-label">${faceEntries().find(({ face }) => face === present)?.label ?? label}</span>
    <i class="icon-chevron-down"></i>
  </button>`;
}

export function drawPaperDrawToolSwitcher(map: PaperView): TemplateResult | typeof nothing {
  const { model } = map;
  if (!model.isOrganicTheme() || !map.may('paperItem/create') || !Events.hasListeners('paper:freehandToggle'))
    return nothing;
  return drawTool('draw', i18n.getSingular('Draw freehand'), () => Events.trigger('paper:freehandToggle'), {
    className: 'freehand',
    isPressed: model.get('freehand'),
  });
}

export function drawPaperDisplayOptions(map: PaperView): TemplateResult {
  const label = i18n.getSingular('Map style');
  const showStyles = (anchor: HTMLElement): void =>
    showPopover(map, 'styles', { anchor, label }, () => new StyleChooser(map));
  const showMore = (anchor: HTMLElement): unknown => map.model.trigger('subheader:moreButtonClicked', anchor);
  return html`${map.may('paperItem/update') ? drawTool('display', label, showStyles, { className: 'styles' }) : nothing}
    <span id="paper-more-bar-wrapper" class="tray-part">
      ${drawTool('sliders', i18n.getSingular('Map options'), showMore, { className: 'more-bar' })}
    </span>`;
}
