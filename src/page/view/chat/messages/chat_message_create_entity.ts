/*
 * Lets a message be dragged onto the open board to become a task, a branch or a note. One function
 * draws the handle, with the message's id and text in data attributes; the other makes a host
 * listen for drags of such handles and reads those attributes back. Both ask the same place object
 * what is open and whether dragging is allowed, so it has to be kept up to date, and the handles
 * drawn again, when the board changes.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { create as withScrolling } from '../../../canvas/autoscroll/util';
import { type DraggableOptions, makeDraggable } from '../../../kit/drag/drag';
import type { DiscussionMessage } from '../../../model/discussion_message';
import { createTaskDrag } from '../../column/drag_kinds';
import { columnScrolling } from '../../column/util';
import { canDragMessage, type DragPlace, type DropKind, dropKindOf } from '../util';

/** Maps and whiteboards know what they may take by these classes. */
const classes = { task: 'create-task', branch: 'create-paper-item', note: 'create-projectboard-note' } as const;

/**
 * Has no default on purpose of the types: under strict null checks, a further DropKind without a
 * case here does not compile.
 */
function titleOf(kind: DropKind | undefined, isOn: boolean): string {
  switch (kind) {
    case 'task':
      return isOn
        ? i18n.getSingular('Drag to create a task from this message')
        : i18n.getSingular('Dragging to create a task from this message is not available on this view');
    case 'branch':
      return isOn
        ? i18n.getSingular('Drag to create a branch from this message')
        : i18n.getSingular('Dragging to create a branch from this message is not available on this view');
    case 'note':
      return isOn
        ? i18n.getSingular('Drag to create a note from this message')
        : i18n.getSingular('Dragging to create a note from this message is not available on this view');
    case undefined:
      return i18n.getSingular('Dragging to create from this message is not available on this view');
  }
}

/** The handle by which a message is dragged onto the open board, within a host of `makeMessagesDraggable`. */
export function drawCreateEntity(message: DiscussionMessage, place: DragPlace): TemplateResult {
  // The class for a board is given only if there is a kind and dragging is allowed; otherwise the
  // handle stays visible but disabled, and its title tells why.
  const kind = dropKindOf(place.currentAppContent);
  const isOn = canDragMessage(place);
  return html`<span
    class="btn btn-quiet btn-icon small create-entity ${isOn && kind ? classes[kind] : 'drag-disabled'}"
    title=${titleOf(kind, isOn)}
    data-message-id=${message.id}
    data-text=${message.getCleanText(place.entityManager)}
    ><i class="icon-grip"></i
  ></span>`;
}

/** Answers how to end that. */
export function makeMessagesDraggable(host: HTMLElement, place: DragPlace): () => void {
  const options: DraggableOptions = {
    items: '.create-entity',
    grip: { x: 5, y: 5 },
    ifMissed: 'vanish',
    // Asked again for each drag, because the place may have changed since the handle was drawn.
    canDrag: () => canDragMessage(place),
    // The text comes from the handle's data-text and is put in as text, so markup in a message
    // shows as characters.
    makeHelper(item) {
      const helper = document.createElement('div');
      helper.className = 'message-drag-helper';
      helper.dataset['kind'] = dropKindOf(place.currentAppContent);
      render(html`<bdi>${item.dataset['text']}</bdi>`, helper);
      return helper;
    },
    // Only a task is given data to carry here. A text of "Call Anna", a line break and "today"
    // becomes the name "Call Anna today".
    onStart(drag) {
      const { text = '', messageId } = drag.item.dataset;
      // The name of a task is one line.
      if (dropKindOf(place.currentAppContent) === 'task')
        createTaskDrag.carry(drag, { name: text.replace(/\s+/g, ' '), discussionMessageId: messageId });
    },
  };
  return makeDraggable(host, withScrolling(columnScrolling, options));
}
