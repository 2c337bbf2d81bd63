/*
 * Draws the row of buttons for a whiteboard and turns presses into calls on the canvas, its
 * insertion helper or the menus from `creators`. The template reads the rights and the current
 * tool from the canvas at each draw and keeps no copy, so the two listeners set in the constructor
 * are what keeps the row up to date. A button either acts at once or opens a menu whose list is
 * put together at the press. The note button can also be dragged, by way of a class name that the
 * constructor and the template share.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { makeDraggable } from '../../kit/drag/drag';
import { drawTool } from '../common/tool_button';
import type { ContextMenuItems } from '../component_kit/context_menu';
import type { Canvas } from './canvas/canvas';
import { showMenu } from './canvas/menus';
import {
  addLink,
  boardEntries,
  cloudEntries,
  getCreateEntityOptions,
  pictureEntries,
  showCreateAttachmentItemView,
} from './creators';

/** A button whose word gives way when there is no room. */
export const drawWordedTool = (
  icon: string,
  label: string,
  run: (button: HTMLElement) => unknown,
  className = 'btn-quiet',
): TemplateResult =>
  html`<button
    type="button"
    class="btn ${className}"
    title=${label}
    @click=${({ currentTarget }: Event) => currentTarget instanceof HTMLElement && run(currentTarget)}
  >
    <i class="icon-${icon}"></i><span class="tool-label">${label}</span>
  </button>`;

/** The buttons that put something on the whiteboard. */
export class SubHeaderToolbar extends View {
  constructor(private readonly canvas: Canvas) {
    super();
    this.el.id = 'sub-header-toolbar-container';
    this.el.className = 'tray-part';
    this.listenTo(canvas, 'toolChanged', () => this.requestRender());
    this.listenTo(canvas.board, 'change:permissions', () => this.requestRender());
    // Reads the paper colour and the zoom when it is called, not when the toolbar is built. The
    // zoom sits on the inner sheet, which leaves the returned outer element unscaled.
    const makeHelper = (): HTMLElement => {
      const sheet = Object.assign(document.createElement('div'), { className: 'note-helper' });
      sheet.style.cssText = `background: ${canvas.insertion.paper}; zoom: ${canvas.scroller.zoom}`;
      const helper = document.createElement('div');
      helper.append(sheet);
      return helper;
    };
    // Finds the note button by the class that the template gives it; a new class name must go into
    // both places, or the button can no longer be dragged.
    this.own(makeDraggable(this.el, { items: '.create-projectboard-note', grip: { x: 0, y: 0 }, makeHelper }));
  }

  protected override template(): TemplateResult | typeof nothing {
    const { canvas } = this;
    // `tool` is the one at the time of drawing, and the pen button compares with it: if it is
    // `pen`, a press goes back to `hand`, otherwise it takes `pen`. Without the redraw on
    // `toolChanged`, a second press would choose the pen again.
    const { insertion, edits, tool } = canvas;
    // Without the right to create, the whole row is empty until a change of permissions draws it
    // again.
    if (!edits.may('create')) return nothing;
    const menuTool = (
      icon: string,
      label: string,
      entries: (button: HTMLElement) => ContextMenuItems,
    ): TemplateResult => drawWordedTool(icon, label, (button) => showMenu(canvas, button, label, entries(button)));
    const upload = (): void => void showCreateAttachmentItemView(canvas);
    // With no entries here the file button starts the upload directly; with two, it opens a menu
    // of three, the computer first.
    const clouds = cloudEntries(canvas);
    const fileTool = clouds.length
      ? menuTool('attach', i18n.getSingular('File'), () => [
          { icon: 'computer', label: i18n.getSingular('From your computer'), onClick: upload },
          ...clouds,
        ])
      : drawWordedTool('attach', i18n.getSingular('File'), upload);
    const everything = i18n.getSingular('All kinds of elements');
    return html`${drawWordedTool('plus', i18n.getSingular('Note'), () => insertion.addNote(), 'btn-primary create-projectboard-note')}
      <div class="tray">
        ${menuTool('image', i18n.getSingular('Image'), (button) => pictureEntries(canvas, undefined, button))}
        ${drawWordedTool('list', i18n.getSingular('List'), () => insertion.write({ type: 'list' }))}
        ${drawWordedTool('template', i18n.getSingular('Section'), () => insertion.write({ type: 'section' }))}
        <span class="tray-part is-rarer"
          >${edits.may('update/attachments/add') ? fileTool : nothing}
          ${drawWordedTool('link', i18n.getSingular('Link'), (button) => addLink(canvas, undefined, button))}
          ${menuTool('browse', i18n.getSingular('Board'), () => [...boardEntries(canvas), 'divider', ...newBoardEntries()])}</span
        >
        ${drawTool('pen', i18n.getSingular('Pen'), () => canvas.setTool(tool === 'pen' ? 'hand' : 'pen'), {
          className: '',
          isPressed: tool === 'pen',
        })}
        <span id="create-entity-dropdown-wrapper" class="tray-part">
          ${drawTool('chevron-down', everything, (button) => showMenu(canvas, button, everything, getCreateEntityOptions(canvas)), { className: '' })}
        </span>
      </div>`;
  }
}

/**
 * The entries differ only in label and event. The event fires when one is chosen, not when the
 * menu is made.
 */
function newBoardEntries(): ContextMenuItems {
  const entry = (label: string, event: 'event:new-project' | 'event:new-paper' | 'event:new-project-board') => ({
    icon: 'plus',
    label,
    onClick: () => Events.trigger(event, { openBoard: true, prefillUsers: true }),
  });
  return [
    entry(i18n.getSingular('New Task Board'), 'event:new-project'),
    entry(i18n.getSingular('New Mind Map'), 'event:new-paper'),
    entry(i18n.getSingular('New Whiteboard'), 'event:new-project-board'),
  ];
}
