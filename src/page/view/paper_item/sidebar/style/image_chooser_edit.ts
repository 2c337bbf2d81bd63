import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import type { PaperItemCoverImage } from '../../../../../shared/protocol/fields/paper_item';
import { segmented } from '../../../../kit/tabs';
import { drawTool } from '../../../common/tool_button';
import { coverSizes, getCoverSize, isOnLine, withCover, withCoverSize } from '../../../paper/paper_styles';
import { changeItem, type ItemContext } from '../../context';
import { removeCover } from '../../pictures';
import { drawProperty } from './choices';

// The controls of the picture that an item has: the style tab shows all of them, the bubble on the map the most needed.

function drawChoice<K extends 'imageAlign' | 'imageStyle' | 'textOutline'>(
  context: ItemContext,
  key: K,
  name: string,
  labels: readonly (readonly [NonNullable<PaperItemCoverImage[K]>, string])[],
  usual: NonNullable<PaperItemCoverImage[K]>,
): TemplateResult {
  const chosen = context.model.get('coverImage')?.[key] ?? usual;
  const choose = (value: string): void => changeItem(context, withCover({ [key]: value }));
  const choices = labels.map(([id, label]) => ({ id, label }));
  return drawProperty(name, segmented(choices, chosen, choose, name));
}

function drawSize(context: ItemContext): TemplateResult {
  const labels = {
    small: i18n.getSingular('Small'),
    medium: i18n.getSingular('Medium'),
    large: i18n.getSingular('Large'),
    giant: i18n.getSingular('Giant'),
  };
  const name = i18n.getSingular('Size');
  const choices = coverSizes.map((id) => ({ id, label: labels[id] }));
  const choose = (size: (typeof coverSizes)[number]): void => changeItem(context, withCoverSize(size));
  return drawProperty(name, segmented(choices, getCoverSize(context.model), choose, name));
}

/** A picture on a line has its handles for all this. */
export function drawCoverOptions(context: ItemContext, isShort = false): unknown {
  const { entityManager, model } = context;
  const paper = model.getPaper(entityManager);
  if (!paper || isOnLine(model, paper)) return nothing;
  const places = [
    ['left', i18n.getSingular('Left')],
    ['right', i18n.getSingular('Right')],
    ['top', i18n.getSingular('Top')],
    ['bottom', i18n.getSingular('Bottom')],
    ['cover', i18n.getSingular('Behind')],
  ] as const;
  const styles = [
    ['fill', i18n.getSingular('Fill')],
    ['fit', i18n.getSingular('Fit')],
    ['stretch', i18n.getSingular('Stretch')],
  ] as const;
  const outlines = [
    ['none', i18n.getSingular('None')],
    ['white', i18n.getSingular('White')],
    ['black', i18n.getSingular('Black')],
  ] as const;
  const hasOutline = !isShort && !model.isCoverImageAligned() && !model.isNameHidden();
  // In rings the words take their colour from the outline.
  const isLight = !paper.isRadialTheme() && model.getTextColour()?.toUpperCase() === '#FFFFFF';
  const usualOutline = isLight ? 'black' : 'white';
  return [
    paper.isRadialTheme() ? nothing : drawSize(context),
    paper.isRadialTheme() ? nothing : drawChoice(context, 'imageAlign', i18n.getSingular('Place'), places, 'cover'),
    isShort ? nothing : drawChoice(context, 'imageStyle', i18n.getSingular('Scale'), styles, 'fill'),
    hasOutline ? drawChoice(context, 'textOutline', i18n.getSingular('Outline'), outlines, usualOutline) : nothing,
  ];
}

export function drawCoverTools(context: ItemContext, more: unknown = nothing): TemplateResult {
  const isHidden = context.model.isNameHidden();
  return html`<div class="cover-tools">
    <button
      type="button"
      class="btn btn-quiet small toggle-text"
      @click=${() => changeItem(context, withCover({ hideText: !isHidden }))}
    >
      <i class="icon-${isHidden ? 'show' : 'hide'}"></i
      >${isHidden ? i18n.getSingular('Show text') : i18n.getSingular('Hide text')}
    </button>
    ${more}${drawTool('delete', i18n.getSingular('Remove Cover Image'), () => removeCover(context))}
  </div>`;
}
