/*
 * Shows tooltips, menus and popovers, each opened from a button or, for the menu, also by a right
 * click on the area around it. The handlers in the template turn the event into an anchor, either
 * the pressed element or the point of the pointer, and pass it on with the content. The menu
 * entries are made anew for each opening, from a choice that lives as long as this one call of
 * `show`. One tooltip needs its element, so it is set after `render`.
 */
import { html, render } from 'lit-html';
import { ManualTooltip, setTooltip } from '../../base/overlay/tooltip';
import { pointAnchor } from '../../base/overlay/float';
import { type MenuEntry, openMenu } from '../menu';
import { openPopover } from '../popover';
import { specimen, specimens } from './specimen';

/**
 * Uses `currentTarget`, the element that has the listener: a press on the icon inside a button
 * still gives the button, where `target` would give the icon. The browser clears it once the event
 * has been handled, so this must be called in the handler itself, not after a wait.
 */
const anchorOf = ({ currentTarget }: Event): HTMLElement => {
  if (!(currentTarget instanceof HTMLElement)) throw new Error('This event has no element');
  return currentTarget;
};

export function show(place: HTMLElement): void {
  let style = 'Organic';
  // `isActive` is worked out when the entry is made and does not follow `style` later. After
  // 'Radial' was run, the next call for 'Radial' gives true and the one for 'Organic' gives false.
  const choose = (label: string, icon: string): MenuEntry => ({
    label,
    icon,
    isActive: label === style,
    run: () => (style = label),
  });
  // A function and not a fixed list, so that each opening compares with the newest `style`. Kept
  // as a list, the mark would stay at 'Organic'.
  const entries = (): MenuEntry[] => [
    { heading: 'Reading corner' },
    { label: 'Copy', icon: 'copy', keys: 'Ctrl C', run: () => {} },
    { label: 'Paste', icon: 'paste', isDisabled: true, title: 'Nothing was copied yet', run: () => {} },
    'divider',
    choose('Organic', 'display'),
    choose('Radial', 'canvas'),
    'divider',
    { label: 'Delete', icon: 'delete', isDanger: true, run: () => {} },
  ];
  // Both popovers can use this one template, because it only describes the content; lit-html makes
  // new elements for each place where it is drawn.
  const share = html`<h3>Share this board</h3>
    <p class="muted" style="margin: 4px 0 14px">Anyone you add can see it at once.</p>
    <div class="line" style="display: flex; gap: 8px">
      <input class="input" style="width: 170px" placeholder="E-mail address" />
      <button class="btn btn-primary">Invite</button>
    </div>`;

  // The listener for right clicks is on the whole stage, and the event bubbles, so a right click
  // on one of its buttons opens the menu at the pointer, too. Without `preventDefault` the browser
  // would show its own menu as well.
  render(
    specimens(
      specimen(
        'Tooltips',
        6,
        html`<div class="stage" style="grid-auto-flow: column">
          ${['top', 'right', 'bottom', 'left'].map(
            (side) => html`<button class="btn" title="A word about it" data-placement=${side}>${side}</button>`,
          )}
          <button class="btn" id="rich">With keys</button>
          <button
            class="btn"
            id="copy"
            @click=${(event: Event) => new ManualTooltip(anchorOf(event)).show('Copied!', 2000)}
          >
            Copy
          </button>
        </div>`,
        'Every title is one. They wait 300 ms, then the next comes at once.',
      ),
      specimen(
        'Menus',
        6,
        html`<div
          class="stage"
          style="grid-auto-flow: column"
          @contextmenu=${(event: MouseEvent) => {
            event.preventDefault();
            openMenu(pointAnchor(event.clientX, event.clientY), entries());
          }}
        >
          <button
            class="btn"
            id="menu"
            aria-haspopup="menu"
            @click=${(event: Event) => openMenu(anchorOf(event), entries())}
          >
            Custom order<i class="icon-chevron-down"></i>
          </button>
          <button
            class="btn btn-quiet btn-icon"
            title="More"
            aria-haspopup="menu"
            @click=${(event: Event) => openMenu(anchorOf(event), entries(), { placement: 'bottom-end' })}
          >
            <i class="icon-more"></i>
          </button>
        </div>`,
        'Also by a right click anywhere on the grey.',
      ),
      specimen(
        'Popovers',
        6,
        html`<div class="stage" style="grid-auto-flow: column">
          <button
            class="btn"
            id="popover"
            @click=${(event: Event) => openPopover(share, { anchor: anchorOf(event), label: 'Share this board' })}
          >
            <i class="icon-share"></i>Share
          </button>
          <button
            class="btn"
            @click=${(event: Event) =>
              openPopover(share, {
                anchor: anchorOf(event),
                placement: 'right',
                hasBackdrop: true,
                label: 'Share this board',
              })}
          >
            With backdrop
          </button>
        </div>`,
        'One at a time; Escape or a press elsewhere closes it.',
      ),
    ),
    place,
  );
  const rich = place.querySelector('#rich');
  // The content is a template because a `title` holds plain text only and could not show the key
  // as an element.
  if (rich) setTooltip(rich, { content: () => html`Edit the task name <kbd>F2</kbd>` });
}
