/*
 * Lays out, in one place, what the app's window says by itself: the sync states of the header,
 * banners, notices, two full notice screens and the settings dialog. Views are made and rendered
 * first, then their elements are set into one lit-html template, whose buttons call the views
 * directly. Along the way it changes two things outside the place it is given: the `showSyncUI`
 * flag in the shared `conf`, and a listener on the global `Events`. The function it returns undoes
 * both and removes the owner, so call it before the place is used for something else.
 */
import { html, render } from 'lit-html';
import { Banner } from '../banner/banner';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { OfflineBanner } from '../banner/offline';
import { InactiveOwnerBanner } from '../component_kit/inactive_owner_banner';
import { Header } from '../header/header';
import { Settings } from '../widgets/settings';
import type { SyncState } from './contracts';
import type { ShellEntityManager } from './contracts';
import { failureText, NoticeScreen } from './notice_screen';
import { type UnavailableKind, UnavailableNotices } from './unavailable';

/**
 * The label goes on the button; the second value is what a click hands to `updateSyncIndicator`.
 */
const states: readonly (readonly [string, SyncState])[] = [
  ['In sync', 'sync-ok'],
  ['Syncing', 'sync-syncing'],
  ['Offline', 'sync-offline'],
];
const unavailable: readonly (readonly [string, UnavailableKind])[] = [
  ['Task board', 'project'],
  ['Mind map', 'paper'],
  ['Whiteboard', 'projectBoard'],
  ['Folder', 'folder'],
  ['Task', 'task'],
  ['Branch', 'paperItem'],
  ['Whiteboard element', 'projectBoardItem'],
];

/** What the window says by itself: the state of the connection, banners, and what can't be shown. */
export function show(place: HTMLElement): () => void {
  // Serves both as parent of the views and as the context of the global listener, so the cleanup
  // needs to know only this one object.
  const owner = new View();
  const notices = new UnavailableNotices(owner);
  const store = new MemoryStore({ _id: 'ann', fullname: 'Ann' });
  // Read before the next line overwrites it, because the cleanup has to put back the value found
  // here and not simply `false`.
  const { showSyncUI } = conf.sync;
  conf.sync.showSyncUI = true;

  const header = new Header({
    appView: { regions: { subHeader: document.createElement('div') } },
    // Without a pulse it asks nothing of the service.
    entityManager: store as unknown as ShellEntityManager,
  });
  header.setHeaderContentTitle('Summer fair');
  header.updateSyncIndicator('sync-offline');
  const banner = new Banner();
  const news = {
    name: 'news',
    mainText: 'Maps can now be <b>presented</b>.',
    actionText: 'See how',
    actionUrl: 'https://example.org',
  };
  // Dismissing empties the banner but keeps the view, so the button further down can fill the same
  // one again.
  banner.on('event:dismiss', () => banner.setBanner(undefined));
  const failed = new NoticeScreen({
    title: 'Garden library',
    icon: 'mind-map',
    text: failureText(),
    retry: () => console.log('Would try again'),
  });
  const missing = new NoticeScreen({
    title: 'Page not found',
    icon: 'search',
    text: 'There is nothing at this address.',
  });
  // The key is the count of views before this one is added, so it grows with each round: an owner
  // that starts empty gets '0', '1', '2' and '3', and none takes the place of another.
  for (const view of [header, banner, failed, missing]) owner.addView(String(owner.getViews().size), view).render();
  banner.setBanner(news);
  const offline = owner.addView('offline', new OfflineBanner()).render();
  const inactive = document.createElement('div');
  // Rendered into a loose element, which the template below then puts on the page between the two
  // banners.
  owner.renderComponent({ container: inactive, component: InactiveOwnerBanner, props: { conf } });

  const openSettings = (options: object): void => {
    // Each click makes a new dialog, which is removed as soon as it tells that it was closed. The
    // options are spread last, so one of the same name would win over the store.
    const dialog = new Settings({ entityManager: store, ...options });
    dialog.on('view:closed', () => dialog.remove());
    dialog.render();
  };
  const single = { settingsToShow: ['date-reminders'], initSingleSetting: true, useSaveButton: true };
  // The template holds the live elements of the views. What a button changes through a view
  // therefore shows at once, without rendering this template again.
  render(
    specimens(
      specimen(
        'State of the connection',
        12,
        html`${header.el}
          <div class="line">
            ${states.map(([label, state]) => html`<button class="btn" @click=${() => header.updateSyncIndicator(state)}>${label}</button>`)}
          </div>`,
      ),
      specimen(
        'Banners',
        12,
        html`${banner.el}${inactive}${offline.el}
          <div class="line">
            <button class="btn" @click=${() => banner.setBanner(news)}>Show the news again</button>
          </div>`,
      ),
      specimen(
        'What can not be shown',
        12,
        html`<div class="line">
          ${unavailable.map(([label, kind]) => html`<button class="btn" @click=${() => notices.show(kind)}>${label}</button>`)}
          <button class="btn" @click=${() => notices.showUnsupportedBrowser('this browser')}>Browser</button>
        </div>`,
        'A second one takes the place of the first.',
      ),
      specimen('An address that leads nowhere', 6, missing.el),
      specimen('A screen that failed', 6, failed.el),
      specimen(
        'Settings',
        12,
        html`<div class="line">
          <button class="btn" @click=${() => openSettings({})}>All settings</button>
          <button class="btn" @click=${() => openSettings(single)}>One setting, with a save button</button>
        </div>`,
      ),
    ),
    place,
  );
  // The owner is passed as context; without it the cleanup could not find this listener.
  Events.on('router/navigate', (fragment) => console.log('Would go to', fragment), owner);
  return () => {
    // Neither an event nor a handler is named: the owner alone selects what is taken off.
    Events.off(undefined, undefined, owner);
    owner.remove();
    conf.sync.showSyncUI = showSyncUI;
  };
}
