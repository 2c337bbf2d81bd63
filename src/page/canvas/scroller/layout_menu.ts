/*
 * Shows a button that opens and closes a popup with entries for the layout of a board. Two of them
 * only send an event through Events; the third also stores the new choice in the user's settings.
 * The list element is made once and filled again at each opening, so it shows the setting as it
 * then is.
 */
import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { i18n } from '../../../shared/i18n/current';
import type { EntityStore } from '../../collection/entities';
import { steerMenu } from '../../kit/menu';
import { closePopupOf, openPopup } from '../../kit/popover';
import { updateUser } from '../../model/user_state';

/** How the circles of a board are laid out: a button in the board's sub-header and what it opens. */
export class LayoutMenu extends View {
  readonly #list = document.createElement('div');

  constructor(private readonly entityManager: EntityStore) {
    super();
    this.el.id = 'scroller-layout';
    this.#list.id = 'scroller-layout-menu';
    this.#list.className = 'dropdown-menu';
    // Asks for the button only when the callback runs, because nothing is rendered yet in the
    // constructor.
    this.own(() => closePopupOf(this.#button));
  }

  protected override template() {
    const label = i18n.getSingular('Layout');
    return html`<button
      class="btn btn-quiet"
      title=${label}
      id="scroller-layout-menu-button"
      @click=${() => this.#toggle()}
    >
      <i class="icon-clean-up"></i><span class="tool-label">${label}</span>
    </button>`;
  }

  get #button(): Element {
    return this.el.querySelector('button') ?? this.el;
  }

  #toggle(): void {
    const anchor = this.#button;
    // An open popup is closed here and the click ends, so the button works as a toggle.
    if (closePopupOf(anchor)) return;
    this.#drawList();
    // The callback names popup, which is declared further down, so steerMenu must not call it
    // before openPopup has returned.
    const release = steerMenu(this.#list, () => popup.close());
    const onClose = (): void => {
      release();
      this.el.classList.remove('open');
    };
    const popup = openPopup(this.#list, { anchor, placement: 'bottom-end', onClose });
    this.el.classList.add('open');
  }

  #drawList(): void {
    // Without a user, or with the setting never stored, this is false and the entry reads Off.
    const isOn = this.entityManager.user?.getSetting('canvasAutoLayout') === true;
    render(
      html`<button class="menu-item" @click=${() => Events.trigger('event:groups:collapse-all')}>
          ${i18n.getSingular('Collapse All')}
        </button>
        <button class="menu-item" @click=${() => Events.trigger('event:groups:expand-all')}>
          ${i18n.getSingular('Expand All')}
        </button>
        <button
          class="menu-item"
          id="auto-layout-control"
          role="menuitemcheckbox"
          aria-checked=${isOn}
          @click=${() => this.#setAutoLayout(!isOn)}
        >
          ${i18n.getSingular('Auto Layout')}
          <span class="end">${isOn ? i18n.getSingular('On') : i18n.getSingular('Off')}</span>
          <input class="switch" type="checkbox" inert .checked=${live(isOn)} />
        </button>`,
      this.#list,
    );
  }

  /**
   * The list is drawn last because it reads the setting back from the user. From Off, the first
   * click passes true, and the redraw binds the next one to false.
   */
  #setAutoLayout(isOn: boolean): void {
    Events.trigger('layout:auto', isOn);
    updateUser(this.entityManager, new PatchBuilder().updateObject('settings', 'canvasAutoLayout', isOn).getPatches());
    this.#drawList();
  }
}
