/*
 * Shows visitors on a phone or tablet a page that points them to the mobile app. If they came for
 * a shared board, it first asks the service whether that board is public and shows a loading view
 * meanwhile. The answer picks one of two titles, and a failed request counts as not public. For a
 * known device there is also a button that opens the current path in the app.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { drawHtml } from '../../base/text/draw_html';
import { sanitizeHtml } from '../../base/text/sanitize';
import { track } from '../../base/tracking/tracking';
import { isBoardKind } from '../../model/user_boards';
import type { API } from '../../sync/api/api';
import type { ContentView, ScreenEvents } from '../app/contracts';
import { Loading } from '../loading/loading';

export interface MobileOptions {
  api: Pick<API, 'checkForPublicVisibility'>;
  /**
   * Expected as a key of `labels`, in lower case; another value gives an empty label and no button
   * to open the app.
   */
  device: string;
  invited?: boolean;
  /** The shared board that the visitor asked for. */
  entityId?: string;
  entityType?: string;
}

const labels: Readonly<Record<string, string>> = { iphone: 'iPhone', ipad: 'iPad', android: 'Android' };
/**
 * Object.hasOwn keeps inherited names such as "constructor" from being taken for a device.
 */
const labelOf = (device: string): string => (Object.hasOwn(labels, device) ? (labels[device] ?? '') : '');

/** The address under which the mobile app opens the same content. */
export function toAppUrl(path: string, device: string): string {
  // Each replace changes the first match only: '/projects/p1/tasks/t1' becomes
  // '/project/p1/task/t1'. A path with none of these names passes unchanged.
  const appPath = path
    .replace('/tasks', '/task')
    .replace('/projects', '/project')
    .replace('/mindmaps', '/paper')
    .replace('/branches', '/paperitem');
  return `halvoran:/${device === 'android' ? '/halvoran' : ''}${appPath}`;
}

/** Leads visitors with a phone or tablet to the mobile app. */
export class Mobile extends View<ScreenEvents> implements ContentView {
  readonly #options: MobileOptions;
  /**
   * Starts as 'plain', or as 'asking' when there is a board to check, and leaves 'asking' once,
   * with the answer.
   */
  #state: 'asking' | 'public' | 'plain';

  constructor(options: MobileOptions) {
    super();
    this.#options = options;
    this.el.className = 'empty mobile-page';
    const { api, entityId, entityType } = options;
    track('Mobile splash');
    document.body.classList.add('app-pages');
    // The class sits on the body, outside this view's element, so its removal has to be registered
    // separately.
    this.own(() => document.body.classList.remove('app-pages'));
    this.#state = 'plain';
    // Without a complete reference to a board there is nothing to ask, and the page shows its
    // plain title at once.
    if (!entityId || !entityType || !isBoardKind(entityType)) return;
    this.#state = 'asking';
    this.addView('loading', new Loading()).render();
    const request = api.checkForPublicVisibility({ entityId, entityType }, ({ status, body }) => {
      // An answer can still come in after the view has gone, and must not draw it again.
      if (this.isRemoved) return;
      const answer: unknown = body;
      // The body has to be exactly `true`; a truthy object or string doesn't make the board
      // public.
      this.#state = status === 200 && answer === true ? 'public' : 'plain';
      this.removeView('loading');
      this.render();
    });
    this.own(() => request.abort());
  }

  protected override template(): TemplateResult {
    if (this.#state === 'asking') return html`${this.slot('loading')}`;
    const { device, invited } = this.#options;
    const values = { device: labelOf(device) };
    // Both titles contain tags, so the translated text goes through sanitizeHtml and drawHtml
    // below; put in directly, lit-html would show the tags as text.
    const title =
      this.#state === 'public'
        ? i18n.getSingular(
            'Download the <strong>Zuvo {{device}} App</strong> <small>and then re-click the share link</small>',
            values,
          )
        : i18n.getSingular(
            'Download the <strong>Zuvo {{device}} App</strong> <small>and start planning with others</small>',
            values,
          );
    return html`<img src=${new URL('../../assets/art/mark.svg', import.meta.url).href} alt="" width="48" />
      ${invited ? html`<p>${i18n.getSingular('You have been invited to Zuvo.')}</p>` : nothing}
      <h2>${drawHtml(sanitizeHtml(title))}</h2>
      ${
        values.device
          ? html`<a class="btn btn-primary" href=${toAppUrl(location.pathname, device)}
              >${i18n.getSingular('Open in the app')}</a
            >`
          : nothing
      }`;
  }
}
