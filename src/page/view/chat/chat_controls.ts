import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { debounce } from '../../base/timing/debounce';
import { closePopupOf, openPopover, type Popup } from '../../kit/popover';
import { drawSearchField } from '../common/search_field';
import { drawTool } from '../common/tool_button';
import { followChat } from '../discussion/rights';
import { AttachmentsList } from './attachments/attachments_list';
import type { ChatOptions } from './history_view';
import { MembersBox } from './members/members_box';

const searchPauseMs = 500;

/** The row over the messages: members, files and search. */
export class ChatControls extends View<{ search: [text: string]; editMembers: [] }> {
  readonly #files: AttachmentsList;
  readonly #searchSoon = debounce((text: string) => this.trigger('search', text), searchPauseMs);
  #popup: Popup | undefined;
  #isSearching = false;

  constructor(private readonly options: ChatOptions) {
    super();
    this.el.className = 'chat-controls';
    // It outlives its popover: a sketch that was begun there is still its own.
    this.#files = this.addView('attachments', new AttachmentsList(options));
    this.listenTo(this.#files, 'event:sketchRendered', () => this.#popup?.close());
    followChat(this, options.entityManager, options.model, () => this.requestRender());
    this.own(() => {
      this.#searchSoon.cancel();
      this.#popup?.close();
    });
  }

  protected override template(): TemplateResult {
    const { entityManager, model } = this.options;
    const counted = (icon: string, label: string, count: number, run: (button: Element) => void): TemplateResult =>
      html`<button
        type="button"
        class="btn btn-quiet small"
        title=${label}
        aria-label="${label}: ${count}"
        @click=${({ currentTarget }: Event) => currentTarget instanceof Element && run(currentTarget)}
      >
        <i class="icon-${icon}"></i>${count}
      </button>`;
    const members = model.isOneToOneDiscussion()
      ? nothing
      : counted('user', i18n.getSingular('Members'), model.getMembers(entityManager).length, (button) =>
          this.#showMembers(button),
        );
    return html`<div class="chat-bar">
        ${members}${counted('attach', i18n.getSingular('Attachments'), model.getAttachmentsCount(), (button) => this.#showFiles(button))}
        ${drawTool('search', i18n.getSingular('Search this chat'), () => this.#toggleSearch(), { isPressed: this.#isSearching, className: 'small toggle-search' })}
      </div>
      ${this.#isSearching ? this.#drawSearch() : nothing}`;
  }

  #drawSearch(): TemplateResult {
    const label = i18n.getSingular('Search this chat');
    const onKeyDown = (event: KeyboardEvent): void => {
      if (event.key === 'Enter') this.#searchSoon.flush();
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      this.#toggleSearch();
    };
    const after = drawTool('close', i18n.getSingular('Clear search'), () => this.#toggleSearch());
    return drawSearchField(label, (text) => this.#searchSoon(text.trim()), { onKey: onKeyDown, after });
  }

  #toggleSearch(): void {
    this.#isSearching = !this.#isSearching;
    this.#searchSoon.cancel();
    this.trigger('search', '');
    this.render()
      .el.querySelector<HTMLElement>(this.#isSearching ? 'input' : '.toggle-search')
      ?.focus();
  }

  #showMembers(anchor: Element): void {
    if (closePopupOf(anchor)) return;
    const box = new MembersBox(this.options).render();
    box.on('event:open', () => {
      this.#popup?.close();
      this.trigger('editMembers');
    });
    this.#popup = openPopover(box.el, {
      anchor,
      placement: 'bottom-start',
      label: i18n.getSingular('Members'),
      onClose: () => box.remove(),
    });
  }

  #showFiles(anchor: Element): void {
    const label = i18n.getSingular('Attachments');
    this.#popup = openPopover(this.#files.render().el, {
      anchor,
      placement: 'bottom',
      label,
      className: 'chat-attachments-popover',
    });
  }
}
