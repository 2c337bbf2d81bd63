/*
 * Lets the reader tick kinds of changes, and puts such a choice into words. The kinds are the keys
 * of the shared filters, so the menu follows their order. A tick hands over a whole new list,
 * which is kept, drawn at once and passed on by the change event.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { feedFilters, type FeedKind, isFeedKind } from '../../../../shared/derive/feed_filters';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';

const allKinds = Object.keys(feedFilters).filter(isFeedKind);
const mostNamed = 4;

/**
 * Functions and not texts, so that each label is looked up when it is needed. The Record type
 * demands a label for each kind.
 */
const labels: Record<FeedKind, () => string> = {
  comments: () => i18n.getSingular('Comments'),
  'task-created': () => i18n.getSingular('New tasks'),
  'task-assigned': () => i18n.getSingular('Assignments'),
  'task-completed': () => i18n.getSingular('Completed tasks'),
  'task-attachment-added': () => i18n.getSingular('Attachments'),
  'task-checklists': () => i18n.getSingular('Checklists'),
  'task-dates': () => i18n.getSingular('Dates'),
  'task-progress': () => i18n.getSingular('Progress'),
  'task-notes': () => i18n.getSingular('Notes'),
  'task-importance': () => i18n.getSingular('Importance'),
  'task-urgency': () => i18n.getSingular('Urgency'),
  'task-milestone': () => i18n.getSingular('Milestones'),
};

/**
 * One text stays as it is, two become 'A and B', three become 'A, B and C'.
 */
const listed = (texts: readonly string[]): string => [...texts.slice(0, -2), texts.slice(-2).join(' and ')].join(', ');

export function describeKinds(kinds: readonly FeedKind[]): { label: string; title: string } {
  const texts = kinds.length ? kinds.map((kind) => labels[kind]()) : [i18n.getSingular('All changes')];
  // Four kinds are all named. Of five, the first three are, followed by 5 - 4 + 1 = 2 more, so it
  // never says '1 more'. The title names them all.
  const named =
    texts.length > mostNamed ? [...texts.slice(0, mostNamed - 1), `${texts.length - mostNamed + 1} more`] : texts;
  return { label: listed(named), title: listed(texts) };
}

/** Ticks the kinds of changes to show; none stands for all. */
export class Kinds extends View<{ change: [kinds: readonly FeedKind[]] }> {
  constructor(private kinds: readonly FeedKind[]) {
    super();
    this.el.className = 'feed-item-type-dropdown';
  }

  protected override template(): TemplateResult {
    const { kinds } = this;
    // The browser flips a box by itself. Clicking 'All changes' while it is on unticks it although
    // isOn stays true; live compares with the box itself and ticks it again.
    const option = (label: string, isOn: boolean, next: readonly FeedKind[]): TemplateResult =>
      html`<label class="menu-item">
        <input type="checkbox" class="check" .checked=${live(isOn)} @change=${() => this.#choose(next)} />${label}
      </label>`;
    // Keeps each other kind as it was and flips this one. Unticking the last one gives an empty
    // list, which is 'All changes' again.
    const toggled = (kind: FeedKind): FeedKind[] =>
      allKinds.filter((other) => kinds.includes(other) !== (other === kind));
    return html`${option(i18n.getSingular('All changes'), !kinds.length, [])}
      <div class="menu-divider"></div>
      ${allKinds.map((kind) => option(labels[kind](), kinds.includes(kind), toggled(kind)))}`;
  }

  #choose(kinds: readonly FeedKind[]): void {
    this.kinds = kinds;
    this.render();
    this.trigger('change', kinds);
  }
}
