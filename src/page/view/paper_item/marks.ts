/*
 * Tells in two steps what an item holds besides its text: `marksOf` derives a list of plain marks
 * from the item and the store, and `drawMarks` turns such a list into buttons. Kinds of which
 * there is nothing are left out of the list, so the drawing needs no knowledge of items. The name
 * of a mark travels along as a class and as `data-mark`, by which a click can be told apart.
 * Pictures of emoji are kept for the whole module, across items.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { toImage } from '../../base/emoji/convert';
import { drawHtml } from '../../base/text/draw_html';
import type { EntityStore } from '../../collection/entities';
import type { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';

export type MarkName = 'task' | 'comment' | 'attachment' | 'note' | 'map-link' | 'vote' | 'reaction';

/** A small sign on an item that tells what it holds besides its text. */
export interface Mark {
  name: MarkName;
  label: string;
  /** What follows "icon-". */
  icon?: string;
  /**
   * Left out, no number is drawn; 0 is drawn as a number, as on an item whose tasks are all
   * completed.
   */
  count?: number;
  emoji?: readonly string[];
  /** This person has voted. */
  isOwn?: boolean;
}

/**
 * One shared list for the many items without marks, which spares an array for each.
 */
const none: readonly Mark[] = [];

/** Its boxes list their tasks themselves; a segment has no room for that. */
const listsTasks = (paper: Paper | undefined): boolean => paper?.supportsTaskBarV2() === true && !paper.isRadialTheme();

/** In the order in which they are shown. */
export function marksOf(item: PaperItem, store: EntityStore): readonly Mark[] {
  const { comments, attachments, linkedEntities, reactions, description, richNotes } = item.attributes;
  // Most of thousands have nothing.
  const hasAny =
    comments.length || attachments.length || linkedEntities.length || reactions.length || description || richNotes;
  // An item that can't be viewed in capture mode shows no marks either, whatever it holds.
  if (!hasAny || !item.canViewInCaptureMode(store)) return none;
  const counted = (name: MarkName, icon: string, label: string, count: number): Mark | false =>
    count > 0 && { name, icon, label, count };
  // Where the box lists its tasks, the empty list of ids leaves `tasks` empty, and with it the
  // task mark goes.
  const tasks = store.getCollection('TASK').filterByIds(listsTasks(item.getPaper(store)) ? [] : item.getTaskIds());
  const current = tasks.filterByNotArchived();
  // Of five tasks with one archived and two of the others completed, 4 - 2 = 2 are open. The mark
  // itself depends on `tasks`, archived ones included, so it can stand with a count of 0.
  const openTasks = current.length - current.filterByCompleted().length;
  const votes = item.getVotes(store);
  const emoji = item.getReactions(store, true).map((reaction) => reaction.emoji);
  const marks: (Mark | false)[] = [
    tasks.length > 0 && { name: 'task', icon: 'tasks', label: i18n.getSingular('Open tasks'), count: openTasks },
    counted('comment', 'comment', i18n.getSingular('Comments'), comments.length),
    counted('attachment', 'attach', i18n.getSingular('Attachments'), item.getAttachmentsCount()),
    item.hasRichNotes() && { name: 'note', icon: 'note', label: i18n.getSingular('Notes') },
    counted('map-link', 'link', i18n.getSingular('Mind map links'), item.getLinksCount()),
    votes.length > 0 && {
      name: 'vote',
      icon: 'vote',
      label: i18n.getSingular('Votes'),
      count: votes.length,
      isOwn: votes.includes('self'),
    },
    emoji.length > 0 && { name: 'reaction', label: i18n.getSingular('Reactions'), emoji: emoji.slice(0, 3) },
  ];
  // Conditions that didn't hold have left `false` in the list.
  return marks.filter((mark) => mark !== false);
}

/** The same few stand on many items. */
const pictures = new Map<string, string>();

/**
 * The emoji is escaped before it becomes part of the markup that `drawHtml` puts in. Entries are
 * not dropped again: the map grows with the number of different emoji, not of items.
 */
function pictureOf(emoji: string): string {
  const picture = pictures.get(emoji) ?? toImage(escapeHtml(emoji), false);
  pictures.set(emoji, picture);
  return picture;
}

/** They have no listeners: inside an element with `data-item-id` the map answers them. */
export const drawMarks = (marks: readonly Mark[]): TemplateResult[] =>
  marks.map(
    ({ name, label, icon, count, emoji = [], isOwn }) =>
      html`<button
        type="button"
        class="item-mark ${name}-indicator ${isOwn ? 'is-own' : ''}"
        data-mark=${name}
        tabindex="-1"
        aria-label=${count === undefined ? label : `${label}: ${count}`}
      >
        ${icon ? html`<i class="icon-${icon}"></i>` : nothing}${count ?? nothing}${emoji.map((each) => drawHtml(pictureOf(each)))}
      </button>`,
  );
