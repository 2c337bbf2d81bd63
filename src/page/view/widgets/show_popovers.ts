/*
 * Draws buttons that open a list of numbered people in a popover, placed under a button, at the
 * pointer, without an anchor or near the window's edges. All go through `openNames`, which takes
 * away the former popover before it appends the next to the body. The function that `show` returns
 * removes the last one opened.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { specimen, specimens } from '../../kit/show/specimen';
import { BasePopover, type BasePopoverOptions } from './base_popover';

class Names extends BasePopover {
  /**
   * These overrides are assigned only after the base constructor has returned, so code running in
   * that constructor does not see them yet.
   */
  protected override readonly roundedArrow = true;
  protected override readonly label = 'Members';
  protected override readonly MIN_POPOVER_HEIGHT = 232;
  protected override readonly MAX_POPOVER_HEIGHT = 448;

  /**
   * Finds the list by the class that `content` gives it, so the two must change together; null as
   * long as the content is not in the element.
   */
  protected override wrappable(): HTMLElement | null {
    return this.el.querySelector('.names');
  }

  constructor(
    options: BasePopoverOptions,
    private readonly count = 8,
  ) {
    // `count` is stored after this call. Were the base constructor to draw the content, the length
    // would be undefined and the list empty.
    super(options);
  }

  protected override content(): TemplateResult {
    return html`<h3>Members</h3>
      <div class="names" style="width: 220px; overflow: auto">
        ${Array.from(
          { length: this.count },
          (_each, index) => html`<button class="menu-item" style="width: 100%">Person ${index + 1}</button>`,
        )}
      </div>`;
  }
}

export function show(place: HTMLElement): () => void {
  let open: Names | undefined;
  const openNames = (options: BasePopoverOptions, count?: number): void => {
    // `open` is not reset when a popover closes by itself, so this may be the second `remove` on
    // the same one.
    open?.remove();
    const popover = new Names(options, count);
    open = popover;
    popover.on('view:closed', () => popover.remove());
    document.body.append(popover.render().el);
  };
  // currentTarget is the button that holds the listener, even if the click lands on a child. It is
  // set only during dispatch, so it has to be read before anything asynchronous.
  const under = (event: Event): Element | undefined =>
    event.currentTarget instanceof Element ? event.currentTarget : undefined;
  // Options come after attachTo and can replace it; a missing count falls back to the 8 of the
  // constructor.
  const button = (label: string, options: BasePopoverOptions, count?: number, style = ''): TemplateResult =>
    html`<button
      class="btn"
      style=${style}
      aria-haspopup="dialog"
      @click=${(event: Event) => openNames({ attachTo: under(event), ...options }, count)}
    >
      ${label}
    </button>`;

  // Both buttons of "Elsewhere" bypass `button`, which would add an anchor: one passes the
  // pointer's position, the other no place at all.
  render(
    specimens(
      specimen(
        'Under a button',
        6,
        html`<div class="line">
          ${button('Plain', {})} ${button('With arrow', { showArrow: true })}
          ${button('Arrow on the left', { showArrow: true, arrowPosition: 'left' })}
        </div>`,
      ),
      specimen(
        'Elsewhere',
        6,
        html`<div class="line">
          <button
            class="btn"
            @click=${({ clientX: x, clientY: y }: MouseEvent) => openNames({ mouseCoords: { x, y } })}
          >
            At the pointer
          </button>
          <button class="btn" @click=${() => openNames({})}>Near the top</button>
        </div>`,
      ),
      specimen(
        'At the edges of the window',
        12,
        html`<div class="line">
          ${button('Right edge', { showArrow: true }, 8, 'position: fixed; right: 12px; top: 300px')}
          ${button('Long list', { showArrow: true }, 60, 'position: fixed; left: 50%; top: 480px')}
          ${button('Bottom edge', { showArrow: true }, 8, 'position: fixed; right: 40%; bottom: 8px')}
        </div>`,
        'It stays inside; a long list scrolls.',
      ),
    ),
    place,
  );
  return () => open?.remove();
}
