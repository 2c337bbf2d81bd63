/*
 * Draws specimens of popups, video invitations and a photo search that run on a stubbed API and an
 * empty storage. Popups are made at a click and removed when they close, while the photo search
 * and the two invitations are built at once and stay until the returned function runs. The
 * invitations name their video by its key in the shared `videos` table, so the entry is written
 * before they are made and deleted after they are removed.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { videos } from '../../base/video/util';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { VideoPopup } from '../video/popup';
import { VideoTutorial } from '../video/video_tutorial';
import { ImageChooserSearchWeb } from './image_chooser/search_web';
import { NavigationMode } from './navigation_mode';
import { ForceUpdatePopup } from './popups/force_update';
import { MaintenanceNoticePopup } from './popups/maintenance_notice';
import { MarketingEmailsV2 } from './popups/marketing_emails_v2';
import type { Popup } from './popups/popup';
import { RateZuvoServicePopup } from './popups/rate_zuvo/service';
import { RateZuvoStarsPopup } from './popups/rate_zuvo/stars';

/**
 * Resolved against the address of this module, so the pictures do not depend on the address of the
 * page.
 */
const art = (name: string): string => new URL(`../../assets/art/${name}.svg`, import.meta.url).href;
const pictures = ['orchard', 'shed', 'template-party', 'template-trip', 'template-book', 'template-week'];

type Done = (result: { status: number; body?: object }) => void;

/** Answers after a moment. "nothing" finds nothing, "fail" fails. */
const api = {
  unsplashSearch: ({ searchTerm, page }: { searchTerm: string; page: number }, done?: Done) => {
    // The page number is part of the id, so the same six pictures count as different results on
    // the next page: "shed-1", then "shed-2".
    const results = pictures.map((name) => {
      const thumb = art(name);
      const user = { first_name: 'Ola', last_name: 'Park', links: { html: 'https://example.org/ola' } };
      return { id: `${name}-${page}`, urls: { thumb, regular: thumb }, user };
    });
    // The totals fit the list above: six pictures on each of 2 pages make 12.
    const found =
      searchTerm === 'nothing' ? { total: 0, total_pages: 0, results: [] } : { total: 12, total_pages: 2, results };
    // The failure is chosen only here, so "fail" still builds its results but sends a status
    // without a body. The timer is kept so that `abort` can cancel it, after which `done` is not
    // called.
    const timer = setTimeout(() => done?.(searchTerm === 'fail' ? { status: 500 } : { status: 200, body: found }), 600);
    return { abort: () => clearTimeout(timer) };
  },
  unsplashDownload: () => ({ abort: () => {} }),
  // Answers 204 whatever was chosen; the choice itself is not kept.
  updateMarketingEmailsV2: (_isWanted: boolean, done?: Done) => {
    setTimeout(() => done?.({ status: 204 }), 600);
    return { abort: () => {} };
  },
};

export function show(place: HTMLElement): () => void {
  // Outside the window there is no other program to ask.
  if (!('hostBridge' in globalThis)) Object.assign(globalThis, { hostBridge: { openExternalUrl: () => {} } });
  // Each read finds null, so no earlier choice can influence what the views show.
  const storage = { get: () => null, remove: () => {} };
  const store = Object.assign(new MemoryStore({}), { getAPI: () => api, getStorage: () => storage });
  // This table belongs to the imported module and is shared with its other users, which is why the
  // entry is taken out again at the end.
  videos.mindMaps = {
    embedUrl: 'about:blank',
    videoUrl: '',
    thumbUrl: art('orchard'),
    smallThumbUrl: art('shed'),
    caption: 'Your first mind map',
    tracking: 'Mind maps',
  };
  // Listens before rendering, so that a close raised while rendering still removes the popup.
  const open = (popup: Popup): void => {
    popup.on('view:closed', () => popup.remove());
    popup.render();
  };
  // Takes a function rather than a popup, so that each click gets a new one instead of one already
  // removed.
  const button = (label: string, make: () => Popup): TemplateResult =>
    html`<button class="btn" @click=${() => open(make())}>${label}</button>`;

  const photos = new ImageChooserSearchWeb({ entityManager: store, onSelect: () => {} });
  const prompt = new VideoTutorial({ entityManager: store, videoIndex: 'mindMaps', videoKey: 'VIDEO_PROMPT_MINDMAPS' });
  const small = new VideoTutorial({ entityManager: store, videoIndex: 'mindMaps', smallThumb: true });
  // Called before the first render, which happens in the template below.
  small.minimize();

  render(
    specimens(
      specimen(
        'Notices',
        6,
        html`<div class="line">
          ${button('Forced update', () => new ForceUpdatePopup({ entityManager: store }))}
          ${button(
            'Maintenance',
            () =>
              new MaintenanceNoticePopup({
                entityManager: store,
                maintenanceDate: '2027-01-04T20:00:00.000Z',
                maintenanceTimeframe: 'About two hours',
              }),
          )}
          ${button('News by e-mail', () => new MarketingEmailsV2({ entityManager: store }))}
        </div>`,
      ),
      specimen(
        'Rating',
        6,
        html`<div class="line">
          ${button('A review', () => new RateZuvoServicePopup({ service: 'capterra', static: true }))}
          ${button('Stars', () => new RateZuvoStarsPopup())}
        </div>`,
      ),
      specimen(
        'Canvas',
        6,
        html`<div class="line">${button('Navigation mode', () => new NavigationMode({ entityManager: store }))}</div>`,
      ),
      specimen(
        'Help video',
        6,
        html`<div class="line">${button('Play', () => new VideoPopup({ embedUrl: 'about:blank' }))}</div>`,
      ),
      specimen(
        'Photo search',
        6,
        photos.render().el,
        'Try “fair”, “nothing” and “fail”. After a choice the others are out of reach.',
      ),
      specimen('Invitation to a video', 6, html`<div class="stack">${prompt.render().el} ${small.render().el}</div>`),
    ),
    place,
  );
  // Popups are not in this list, as `open` ties the removal of each to its own closing. The table
  // entry goes last, when the views that refer to it are gone.
  return () => {
    for (const view of [photos, prompt, small]) view.remove();
    delete videos.mindMaps;
  };
}
