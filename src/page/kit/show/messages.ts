/*
 * Draws what the page tells people at different moments: banners, short notes, an empty column,
 * and shapes that hold the place of content still to come. All of it is fixed markup in a single
 * `render`, and no listener is attached here. Several styles are written inline to fit the samples
 * into their specimens.
 */
import { html, render } from 'lit-html';
import { specimen, specimens } from './specimen';

export function show(place: HTMLElement): void {
  // The toasts stand in the flow of the page here, and `justify-self: start` keeps them as wide as
  // their text. The drawing has a `viewBox` as large as its width and height, so one unit is one
  // pixel: the ground line begins at 28, is 56 long and ends at 84, with the stem in its middle at
  // 56. It is hidden from screen readers, as the heading below says the same in words. Its colours
  // are variables, so they follow the style sheet. The round skeleton needs `flex: none`, or a
  // narrow line would squeeze its 36 pixels into an oval.
  render(
    specimens(
      specimen(
        'Banners',
        6,
        html`<div class="banner" style="border-radius: 10px">
            <i class="icon-info"></i>Maintenance on Sunday at 6:00<button class="btn small">Read more</button>
            <button class="btn btn-quiet btn-icon small dismiss-button" title="Close">
              <i class="icon-close"></i>
            </button>
          </div>
          <div class="banner warning" style="border-radius: 10px">
            <i class="icon-sync-offline"></i>You are offline. Changes wait here.
          </div>
          <ul class="messages error">
            <li><i class="icon-warning"></i>Please enter your email and password</li>
          </ul>`,
      ),
      specimen(
        'Notes that go by themselves',
        6,
        html`<div class="toast" style="justify-self: start">
            <i class="icon-done"></i>Task moved to Reading corner<button>Undo</button>
          </div>
          <div class="toast danger" style="justify-self: start">
            <i class="icon-warning"></i>The file is too large
          </div>`,
      ),
      specimen(
        'Nothing here',
        6,
        html`<div class="empty">
          <svg width="112" height="72" viewBox="0 0 112 72" fill="none" stroke-linecap="round" aria-hidden="true">
            <path d="M56 64C56 44 56 40 56 30" stroke="var(--accent)" stroke-width="4" />
            <path d="M56 46C46 46 36 42 34 28M56 40C66 40 74 34 76 20" stroke="var(--accent-line)" stroke-width="4" />
            <circle cx="56" cy="22" r="8" fill="var(--accent-soft)" stroke="var(--accent)" stroke-width="2.5" />
            <circle cx="33" cy="21" r="6" fill="var(--accent-line)" />
            <circle cx="77" cy="13" r="6" fill="var(--accent-line)" />
            <path d="M28 66h56" stroke="var(--line-strong)" stroke-width="2" />
          </svg>
          <h3>No tasks yet</h3>
          <p>Double-click anywhere in the column to plant the first one.</p>
          <button class="btn btn-primary">New task</button>
        </div>`,
      ),
      specimen(
        'Not yet here',
        6,
        html`<div class="line" style="flex-wrap: nowrap">
            <span class="skeleton" style="width: 36px; height: 36px; border-radius: 50%; flex: none"></span>
            <span class="stack" style="flex: 1; gap: 8px"
              ><span class="skeleton" style="width: 80%"></span><span class="skeleton" style="width: 50%"></span
            ></span>
          </div>
          <span class="skeleton" style="height: 44px; border-radius: 16px"></span>
          <span class="skeleton" style="height: 44px; border-radius: 16px"></span>`,
      ),
    ),
    place,
  );
}
