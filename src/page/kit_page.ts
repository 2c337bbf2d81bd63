/*
 * Shows one section of the kit at a time beside a list of links, with the hash of the address as
 * the only record of the choice. A link changes the hash, and the `hashchange` event makes
 * `showPlace` redraw the list, load the chosen module on demand and let its `show` fill a fresh
 * element. The `place` element is made once and handed to each redraw, so the former section stays
 * visible until the next has loaded. What `show` answers is kept in `leave` and run before the
 * section is replaced.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { listenForTooltips } from './base/overlay/tooltip';
import './styles';
import './css/kit_page.css';

/** Fills the place; what it answers runs before the next section shows. */
export type ShowSection = (place: HTMLElement) => void | (() => void);

/** `npm run kit` shows these. A feature adds a line here and a file `show.ts` in its folder that exports `show`. */
const sections: Record<string, Record<string, () => Promise<{ show: ShowSection }>>> = {
  Basics: {
    'Colours and type': () => import('./kit/show/colours'),
    Icons: () => import('./kit/show/icons'),
    Buttons: () => import('./kit/show/buttons'),
    Fields: () => import('./kit/show/fields'),
    'Tabs and choices': () => import('./kit/show/choices'),
    'Marks and people': () => import('./kit/show/marks'),
    'Cards, rows, tasks': () => import('./kit/show/cards'),
    Messages: () => import('./kit/show/messages'),
  },
  'The window': {
    'Signs and notices': () => import('./view/app/show'),
    'Planner panel and praise': () => import('./view/overview/show'),
    'More of the home': () => import('./view/home/show'),
    'Board settings and members': () => import('./view/board/show'),
  },
  'What floats': {
    'Tooltips and menus': () => import('./kit/show/floats'),
    Dialogs: () => import('./kit/show/dialogs'),
    'Account prompts': () => import('./view/auth/show'),
  },
  'Larger controls': {
    'Editing in place': () => import('./kit/show/inline_edit'),
    'Tokenising input': () => import('./kit/show/token_input'),
    'Slider and calendar': () => import('./kit/show/calendar'),
    'Panels and files': () => import('./kit/show/panels'),
    'Drag, drop and sort': () => import('./kit/show/drag'),
    Emoji: () => import('./view/component_kit/show_emoji'),
  },
  Canvases: {
    'Task canvas': () => import('./view/graphics/show'),
  },
  'Shared widgets': {
    'Avatars and loading': () => import('./view/avatar/show'),
    'Task forms and pickers': () => import('./view/widgets/task/show'),
    'Anchored popovers': () => import('./view/widgets/show_popovers'),
    'Pictures and growing text': () => import('./view/widgets/show_inputs'),
    'Comments, notes, files': () => import('./view/comment/show'),
    'Task panel and sidebar': () => import('./view/task/show'),
    'Guided tours': () => import('./view/onboarding/show'),
    'Notices, photos, videos': () => import('./view/widgets/show_popups'),
  },
  Maps: {
    'Files of a branch': () => import('./view/paper_item/show'),
    'Map styles': () => import('./tvl/show/styles'),
    Fonts: () => import('./view/font/show'),
    'Categories for an idea': () => import('./view/project_board/show'),
  },
};

/**
 * The groups are flattened here, so a name must be unique across all of them: of two equal names
 * the later entry would win.
 */
const all = new Map(Object.values(sections).flatMap((group) => Object.entries(group)));
/**
 * Each run of characters other than a to z becomes one hyphen: 'Cards, rows, tasks' gives
 * `#cards-rows-tasks`. Names that differ only in digits or punctuation would share an address, and
 * the first would be found.
 */
const addressOf = (name: string): string => `#${name.toLowerCase().replace(/[^a-z]+/g, '-')}`;
const place = document.createElement('main');
let leave: void | (() => void);
let wanted = '';

function drawList(open: string): TemplateResult {
  return html`
    <nav class="kit-list" aria-label="Sections">
      <h1><img src=${new URL('./assets/art/mark.svg', import.meta.url).href} alt="" />Zuvo kit</h1>
      ${Object.entries(sections).map(
        ([title, group]) =>
          html`<h2>${title}</h2>
            ${Object.keys(group).map(
              (name) =>
                html`<a
                  class="nav-item ${name === open ? 'active' : ''}"
                  href=${addressOf(name)}
                  aria-current=${name === open}
                  >${name}</a
                >`,
            )}`,
      )}
    </nav>
    ${place}
  `;
}

async function showPlace(): Promise<void> {
  // An empty or unknown hash falls back to this name, which must stay a key of `sections`, or
  // nothing would be shown.
  const name = [...all.keys()].find((each) => addressOf(each) === location.hash) ?? 'Colours and type';
  // Set before the wait below, so that an earlier call still loading can tell that it has been
  // overtaken.
  wanted = name;
  document.title = `${name} - Zuvo kit`;
  render(drawList(name), document.body);
  const section = await all.get(name)?.();
  // Another one may have been chosen while this one was loading.
  if (name !== wanted) return;
  // Runs while the former section's elements are still in the document, so its clean-up can reach
  // them.
  leave?.();
  const inner = document.createElement('div');
  place.replaceChildren(inner);
  place.scrollTop = 0;
  // A section that answers nothing resets this to undefined, so the former clean-up cannot run
  // twice.
  leave = section?.show(inner);
}

listenForTooltips();
window.addEventListener('hashchange', () => void showPlace());
// The browser fires no `hashchange` for the address a page opens with, so the first section is
// asked for here.
void showPlace();
