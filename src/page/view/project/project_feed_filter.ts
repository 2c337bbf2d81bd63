/*
 * Holds one choice of user, kinds and days, and draws a chip for each that opens a menu or
 * popover. What the person picks goes through #choose, which merges the changed part into a new
 * choice, asks for a render and triggers 'change'. The event carries no data: the history reads
 * the choice field and starts over from it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { isEqual } from '../../../shared/json';
import { type SubView, View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { type MenuItem, openMenu } from '../../kit/menu';
import { closePopupOf, openPopover } from '../../kit/popover';
import type { Project } from '../../model/project';
import type { User } from '../../model/user';
import { drawFace } from '../avatar/face_template';
import { everything, type FeedChoice } from './feed/choice';
import { describeKinds, Kinds } from './feed/kinds';
import { describeRange, TimeRange } from './feed/time_range';

/** Narrows the history of a board: by who acted, by kinds of change, and by days. */
export class ProjectFeedFilter extends View<{ change: [] }> {
  /**
   * Replaced as a whole and not altered in place, since it starts out as the imported object.
   */
  choice = everything;

  constructor(
    private readonly entityManager: EntityStore,
    private readonly board: Project,
  ) {
    super();
    this.el.className = 'project-feed-filter';
    this.el.dataset['keepsDetails'] = '';
    // When the chosen person is no longer among the users of the board, the choice falls back to
    // everyone. Otherwise the history would stay narrowed to somebody the menu no longer offers.
    this.listenTo(board, 'change:members', () => this.#chosenUser ?? this.#choose({ userId: undefined }));
  }

  protected override template(): TemplateResult {
    const { kinds, range } = this.choice;
    const user = this.#chosenUser;
    // A click first tries to close a popup that belongs to this chip and opens one only if there
    // was none, so a second click closes the list instead of opening it again.
    const chip = (
      icon: string,
      { label, title }: { label: string; title?: string },
      isActive: boolean,
      open: (button: Element) => void,
    ): TemplateResult =>
      html`<button
        type="button"
        class="chip filter ${isActive ? 'active' : ''}"
        title=${title ?? nothing}
        aria-haspopup="true"
        @click=${({ currentTarget }: Event) => currentTarget instanceof Element && !closePopupOf(currentTarget) && open(currentTarget)}
      >
        <i class="icon-${icon}"></i><span class="clip">${label}</span><i class="icon-chevron-down"></i>
      </button>`;
    // Each list starts from the kinds or range of this draw and reports its new value as one part
    // of the choice, so the other two parts stay as they are.
    return html`${chip('user', { label: this.#nameOf(user) }, user !== undefined, (button) => this.#askForUser(button))}
    ${chip('history', describeKinds(kinds), kinds.length > 0, (button) => {
      const list = new Kinds(kinds).on('change', (chosen) => this.#choose({ kinds: chosen }));
      this.#open(button, list, i18n.getSingular('Kinds of changes'));
    })}
    ${chip('calendar', describeRange(range, this.board), range !== undefined, (button) => {
      const days = new TimeRange(this.entityManager, this.board, range).on('change', (chosen) =>
        this.#choose({ range: chosen }),
      );
      this.#open(button, days, i18n.getSingular('Choose dates'));
    })}`;
  }

  /** Oneself first. */
  get #users(): User[] {
    const { entityManager, board } = this;
    // The set keeps the first place of an id, so oneself stays at the top and is not listed twice
    // as a member. Ids without a user in the collection are dropped in the next step.
    const ids = new Set([entityManager.user?.id, ...board.getMemberUserIds()]);
    return [...ids].flatMap((id) => entityManager.getCollection('USER').get(id) ?? []);
  }

  /**
   * Undefined when nobody is chosen, and also when the chosen id is not among the users; the chip
   * then reads "Everyone".
   */
  get #chosenUser(): User | undefined {
    return this.#users.find(({ id }) => id === this.choice.userId);
  }

  #nameOf(user: User | undefined): string {
    if (!user) return i18n.getSingular('Everyone');
    return user.id === this.entityManager.user?.id ? i18n.getSingular('Me') : user.getDisplayName();
  }

  #askForUser(button: Element): void {
    // Called without a user this makes the entry for everyone: its undefined id marks it active
    // while nobody is chosen, and clears the choice when it is run.
    const entry = (user?: User): MenuItem => ({
      label: html`${user ? drawFace(user, { size: 22, isDecorative: true }) : nothing}${this.#nameOf(user)}`,
      isActive: user?.id === this.choice.userId,
      run: () => this.#choose({ userId: user?.id }),
    });
    const options = { className: 'view-feed-items-for-user-dropdown', label: i18n.getSingular('Changes by') };
    openMenu(button, [entry(), 'divider', ...this.#users.map(entry)], options);
  }

  #open(anchor: Element, content: SubView, label: string): void {
    // Closes the popover and removes its content, whichever end the closing comes from. It names
    // popup before that constant is set, so it must not run until openPopover has returned.
    const onClose = this.own(() => {
      popup?.close();
      content.remove();
    });
    const options = { anchor, label, onClose, placement: 'bottom-start', gap: 6, hasArrow: false } as const;
    const popup = openPopover(content.render().el, { ...options, className: 'feed-filter-popover' });
  }

  #choose(changes: Partial<FeedChoice>): void {
    const choice = { ...this.choice, ...changes };
    // Picking what is already chosen ends here, so the history is not loaded again for nothing.
    if (isEqual(choice, this.choice)) return;
    this.choice = choice;
    this.requestRender();
    // Comes after the new choice is in place, because listeners read the field at once.
    this.trigger('change');
  }
}
