import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { openMenu } from '../../../kit/menu';
import { openPopover } from '../../../kit/popover';
import { drawTool } from '../../common/tool_button';
import type { LabelEditor } from '../../editor/label_editor';
import { colourOf, inks, type Item, kindOf, papers, traitsOf } from '../elements';
import type { Canvas } from './canvas';
import { showSelectionMenu } from './menus';

type Colours = readonly { fill: string; name: string }[];

const divider = html`<span class="divider"></span>`;
const tool = (
  icon: string,
  label: string,
  run: (button: HTMLElement) => unknown,
  isPressed?: boolean,
): TemplateResult => drawTool(icon, label, run, { isPressed, className: '' });
const drawSwatch = (fill: string | undefined): TemplateResult =>
  html`<span class="swatch" style=${styleMap({ '--paper': fill })}></span>`;

const drawColours = (colours: Colours, chosen: string | undefined, choose: (fill: string) => void): unknown =>
  colours.map(
    ({ fill, name }) =>
      html`<button
        type="button"
        class="btn btn-quiet btn-icon ${fill === chosen ? 'active' : ''}"
        title=${name}
        aria-label=${name}
        aria-pressed=${fill === chosen}
        @click=${() => choose(fill)}
      >
        ${drawSwatch(fill)}
      </button>`,
  );

export function drawPenTools(canvas: Canvas): TemplateResult {
  const choose = (ink: string): void => {
    canvas.ink = ink;
    canvas.overlay.refresh();
  };
  return html`<div class="tray pen-tools" role="toolbar" aria-label=${i18n.getSingular('Pen')}>
    ${drawColours(inks(), canvas.ink, choose)}${divider}
    <button type="button" class="btn btn-quiet" @click=${() => canvas.setTool('hand')}>
      ${i18n.getSingular('Done')}
    </button>
  </div>`;
}

/** The dark tray over the selection. */
export function drawSelectionTools(canvas: Canvas): unknown {
  const { only, selected, actions, edits, editing, board, entityManager } = canvas;
  if (entityManager.user?.isRenderer()) return nothing;
  const isLocked = selected.every((item) => item.get('locked'));
  const lockLabel = isLocked ? i18n.getSingular('Unlock') : i18n.getSingular('Lock');
  const isTalkedOf = only && kindOf(only.attributes) !== 'stroke' && actions.hasSidebar(only);
  const others = html`${
    isTalkedOf && board.isVotingEnabled() && edits.may('update/reactions', only)
      ? tool('vote', i18n.getSingular('Vote'), () => actions.vote(only), actions.findOwnVote(only) !== undefined)
      : nothing
  }${
    isTalkedOf
      ? tool(
          'comment',
          i18n.getSingular('Comments'),
          () => actions.toggleComments(only),
          canvas.sidebarItemId === only.id,
        )
      : nothing
  }${edits.may('update/locked') ? tool('lock', lockLabel, () => actions.toggleLock(), isLocked) : nothing}${tool(
    'more',
    i18n.getSingular('More'),
    (button) => showSelectionMenu(canvas, button),
  )}`;
  return html`<div
    class="tray ink goes-along selection-tools"
    role="toolbar"
    aria-label=${i18n.getSingular('Selection')}
  >
    ${drawName(canvas)}${divider}${only && editing.editor ? drawTextTools(canvas, only, editing.editor) : others}
  </div>`;
}

function nameOf(item: Item): string {
  return item.get('group') ? i18n.getSingular('Collection') : item.getFriendlyTypeName();
}

/** Names the selection, and opens its colours where it has some. */
function drawName(canvas: Canvas): TemplateResult {
  const { only, selected, actions, edits, editing } = canvas;
  const name = only ? nameOf(only) : i18n.getSingular('{{count}} selected', { count: selected.length });
  const free = edits.may('update/fill') ? selected.filter((item) => !item.get('locked')) : [];
  const strokes = free.filter((item) => kindOf(item.attributes) === 'stroke');
  const paper = free.find((item) => traitsOf(item.attributes).hasFill);
  const first = paper ?? strokes[0];
  if (!first) return html`<span class="name">${name}</span>`;
  const chosen = colourOf(first.get(paper ? 'fill' : 'stroke'));
  const open = ({ currentTarget: anchor }: Event): void => {
    if (!(anchor instanceof HTMLElement)) return;
    const choose = (fill: string): void => {
      popup?.close();
      if (paper) actions.paint(fill);
      else actions.change(strokes, 'stroke', fill);
      (editing.editor ?? canvas).focus();
    };
    const popup = openPopover(html`${drawColours(paper ? papers() : inks(), chosen, choose)}`, {
      anchor,
      className: 'whiteboard-menu whiteboard-colours',
      label: i18n.getSingular('Color'),
      placement: 'top-start',
      hasArrow: false,
    });
  };
  return html`<button type="button" class="btn btn-quiet colour" title=${i18n.getSingular('Color')} @click=${open}>
    ${drawSwatch(chosen ?? (kindOf(first.attributes) === 'note' ? papers()[0]?.fill : undefined))}${name}
  </button>`;
}

function drawTextTools({ actions }: Canvas, item: Item, editor: LabelEditor): TemplateResult {
  const { isBold, isItalic, isUnderlined, fontSize } = editor.getLooks();
  const { textProperties } = item.attributes;
  const sizes = [
    [i18n.getSingular('Small'), 13],
    [i18n.getSingular('Normal'), undefined],
    [i18n.getSingular('Large'), 24],
    [i18n.getSingular('Very large'), 36],
  ] as const;
  const chooseSize = (button: HTMLElement): unknown =>
    openMenu(
      button,
      sizes.map(([label, size]) => ({ label, isActive: size === fontSize, run: () => editor.setFontSize(size) })),
      { className: 'whiteboard-menu', label: i18n.getSingular('Text size'), onClose: () => editor.focus() },
    );
  const align = (side: string, label: string): TemplateResult =>
    tool(
      `align-${side}`,
      label,
      () => actions.change([item], 'textProperties', { ...textProperties, align: side }),
      textProperties.align === side,
    );
  return html`${tool('bold', i18n.getSingular('Bold'), () => editor.toggle('BOLD'), isBold)}
  ${tool('italic', i18n.getSingular('Italic'), () => editor.toggle('ITALIC'), isItalic)}
  ${tool('underline', i18n.getSingular('Underline'), () => editor.toggle('UNDERLINE'), isUnderlined)}
  ${tool('font', i18n.getSingular('Text size'), chooseSize)}${divider} ${align('left', i18n.getSingular('Align left'))}
  ${align('center', i18n.getSingular('Center'))} ${align('right', i18n.getSingular('Align right'))}`;
}
