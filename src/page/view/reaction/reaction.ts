/*
 * Draws the reactions to something as a row of chips that can be pressed to add or take back one's
 * own. The entries are read from the place named in the options, grouped by emoji, and turned into
 * one chip per group with its count and a sentence on who reacted. A press goes to toggleReaction
 * and changes nothing in the drawing itself, which is why the host has to draw the row again.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { decodeReferences, escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { ReactionEntry } from '../../../shared/protocol/fields/entries';
import { toImage, toShort } from '../../base/emoji/convert';
import { drawHtml } from '../../base/text/draw_html';
import { prettyJoin } from '../../base/text/util';
import type { EntityStore } from '../../collection/entities';
import { visibleReactions } from '../../model/reactions';
import { type ReactionPlace, readReactions, toggleReaction } from './reactions';

export interface ReactionOptions extends ReactionPlace {
  hasUpdateReactionsPermission: boolean;
  /** A chip of one reaction shows no number. */
  hideSingleCount?: boolean | undefined;
  /** Votes are shown elsewhere. */
  hideThumbsUp?: boolean | undefined;
}

/** By emoji, in the order in which each first appears. */
export function groupReactions(options: ReactionOptions): Map<string, ReactionEntry[]> {
  const groups = new Map<string, ReactionEntry[]>();
  for (const entry of visibleReactions(readReactions(options), options.hideThumbsUp ?? false)) {
    // Setting a key that exists keeps its place in the Map. Thumb, heart, thumb thus gives the
    // thumb with two entries first, then the heart with one.
    groups.set(entry.emoji, [...(groups.get(entry.emoji) ?? []), entry]);
  }
  return groups;
}

/** A row of chips, one for each emoji; nothing without reactions. Its host draws it again when they change. */
export function drawReactions(options: ReactionOptions): TemplateResult | typeof nothing {
  const groups = groupReactions(options);
  // Hidden votes are already left out here, so votes alone draw no empty list.
  if (!groups.size) return nothing;
  return html`<ol class="reactions" aria-label=${i18n.getSingular('Reactions')}>
    ${repeat(
      groups,
      ([emoji]) => emoji,
      ([emoji, entries]) => drawReaction(options, emoji, entries),
    )}
  </ol>`;
}

function drawReaction(options: ReactionOptions, emoji: string, entries: readonly ReactionEntry[]): TemplateResult {
  const { entityManager, hasUpdateReactionsPermission: mayReact, hideSingleCount } = options;
  const isOwn = entries.some(({ addedBy }) => addedBy === entityManager.user?.id);
  const title = describe(entityManager, emoji, entries);
  // With hideSingleCount a lone reaction has no number, neither in the chip nor in its spoken
  // label; two still show "2".
  const count = hideSingleCount && entries.length === 1 ? undefined : entries.length;
  // aria-disabled leaves the button focusable and its title readable for those who may not react,
  // so the click handler has to check the permission itself. The emoji is escaped before toImage,
  // because the result is drawn as HTML.
  return html`<li class=${classMap({ reaction: true, 'for-user': isOwn, 'read-only': !mayReact })}>
    <button
      type="button"
      title=${title}
      aria-label=${count === undefined ? title : `${count}, ${title}`}
      aria-pressed=${isOwn}
      aria-disabled=${!mayReact}
      @click=${() => mayReact && toggleReaction(options, emoji)}
    >
      ${drawHtml(toImage(escapeHtml(emoji), false))}${count ?? nothing}
    </button>
  </li>`;
}

function describe(store: EntityStore, written: string, entries: readonly ReactionEntry[]): string {
  const isOwn = ({ addedBy }: ReactionEntry): boolean => addedBy === store.user?.id;
  const nameOf = (entry: ReactionEntry): string =>
    isOwn(entry)
      ? i18n.getSingular('You')
      : (store.getCollection('USER').get(entry.addedBy)?.getDisplayName() ?? i18n.getSingular('Someone'));
  // Oneself comes first, and the others keep their order because the sort is stable: Ben, oneself,
  // Cy become You, Ben, Cy. toSorted works on a copy and leaves the group untouched.
  const names = prettyJoin(entries.toSorted((a, b) => Number(isOwn(b)) - Number(isOwn(a))).map(nameOf));
  // The sentence ends up in attributes, where lit sets plain text. The references made by
  // escapeHtml are therefore decoded again, or a reader would see them spelled out.
  const emoji = decodeReferences(toShort(escapeHtml(written)));
  // Two sentences rather than one, so that translations can tell a single person from several.
  return entries.length > 1
    ? i18n.getSingular('{{userNames}} reacted with {{emoji}}', { userNames: names, emoji })
    : i18n.getSingular('{{userName}} reacted with {{emoji}}', { userName: names, emoji });
}
