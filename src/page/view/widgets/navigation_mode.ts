/*
 * Shows a popup with one radio option per navigation mode and passes a choice straight on to the
 * user. The checked option is read from the user at each draw, not kept here, and a change of the
 * user's settings asks for a new draw. A choice therefore travels through the user and comes back
 * as the active option.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import type { EntityStore } from '../../collection/entities';
import type { StorageOwner } from '../../model/user';
import { drawCloseButton } from '../common/dialog_parts';
import { Popup } from './popups/popup';

interface Mode {
  /**
   * Handed to the user as the setting and compared with it when drawing, so it must stay the same
   * for each mode.
   */
  value: number;
  name: string;
  /** What moves and what zooms the canvas, each with its picture. */
  pan: readonly [picture: string, text: string];
  zoom: readonly [picture: string, text: string];
}

/**
 * A function and not a constant, so the texts are looked up at each draw instead of once when the
 * module loads.
 */
const modes = (): readonly Mode[] => [
  {
    value: 0,
    name: i18n.getSingular('Mouse'),
    pan: ['pan_mouse', i18n.getSingular('Drag to move')],
    zoom: ['zoom_scroll', i18n.getSingular('Turn the wheel to zoom')],
  },
  {
    value: 1,
    name: i18n.getSingular('Trackpad'),
    pan: ['pan_trackpad', i18n.getSingular('Push with two fingers to move')],
    zoom: ['zoom_pinch', i18n.getSingular('Pinch to zoom')],
  },
];

export interface NavigationModeOptions {
  entityManager: EntityStore & StorageOwner;
}

/** How canvases answer to wheel and trackpad. Each choice counts at once. */
export class NavigationMode extends Popup {
  readonly #entityManager: NavigationModeOptions['entityManager'];

  /**
   * The user is looked up once for listening. Without one the popup still opens, but no settings
   * change makes it draw again.
   */
  constructor({ entityManager }: NavigationModeOptions) {
    super();
    if (!entityManager) throw new Error('entityManager is required');
    this.#entityManager = entityManager;
    const { user } = entityManager;
    if (user) this.listenTo(user, 'change:settings', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    // With no user, or no mode from it, the first option is active. `??` leaves a stored 0 as it
    // is.
    const current = this.#entityManager.user?.getNavigationMode(this.#entityManager) ?? 0;
    const title = i18n.getSingular('How do you move around?');
    return html`<div class="modal" id="modal-navigation-mode">
      <header>
        <h2>${title}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body" role="radiogroup" aria-label=${title}>
        ${modes().map((mode) => this.#drawMode(mode, current === mode.value))}
      </div>
    </div>`;
  }

  /**
   * The browser checks a radio button as soon as it is clicked. `live` compares with that real
   * state, so the next draw corrects it if the user's mode turns out to be another.
   */
  #drawMode({ value, name, pan, zoom }: Mode, isActive: boolean): TemplateResult {
    return html`<label class="navigation-mode-option ${isActive ? 'active' : ''}" data-mode=${value}>
      <span class="choice">
        <input
          type="radio"
          class="radio"
          name="navigation-mode"
          value=${value}
          .checked=${live(isActive)}
          @change=${() => this.onChangeNavigationMode(value)}
        />${name}
      </span>
      ${[pan, zoom].map(
        ([picture, text]) =>
          html`<span class="navigation-way">
            <img src=${this.assetUrl(`/images/navigation_mode/${picture}.png`)} alt="" />${text}
          </span>`,
      )}
    </label>`;
  }

  /**
   * The user gets the mode before the event goes out, so listeners that read it from there find
   * the new one. The event carries no value, and it fires even when there is no user to take the
   * mode.
   */
  onChangeNavigationMode(mode: number): void {
    this.#entityManager.user?.setNavigationMode(mode, this.#entityManager);
    Events.trigger('navigation-mode:changed');
  }
}
