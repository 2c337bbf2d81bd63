/*
 * Adapts the page to a desktop window: console lines also go to the host, F12 toggles the
 * developer tools, and links with the target `_blank` are taken over. Clicks and `window.open`
 * meet in `follow`, which tells content shown here from the account site and the browser outside.
 * Attachment links branch off before that and ask the service for an address first.
 * `configureForDesktop` needs `hostBridge` to exist and is meant for one call, since a second
 * would add the listeners again.
 */
import { i18n } from '../../shared/i18n/current';
import { Alert } from '../base/alert/alert';
import { conf } from '../base/conf';
import { Events } from '../base/halvoran/events';
import type { AttachmentHolderKind } from '../sync/api/api';
import type { Service } from '../sync/api/service';
import { findLinkTarget } from '../base/router/links';

export interface DesktopOptions {
  service: Service;
  /** Shows content by its address. */
  navigate: (path: string) => void;
}

/**
 * `idKey` is the `dataset` name of the holder's id: 'taskId' stands for the attribute
 * `data-task-id`. The first entry whose class is on the link counts.
 */
const attachmentLinks: readonly { name: string; type: AttachmentHolderKind; idKey: string }[] = [
  { name: 'task-attachment-download-link', type: 'TASK', idKey: 'taskId' },
  { name: 'paper-item-attachment-download-link', type: 'PAPER_ITEM', idKey: 'paperItemId' },
  { name: 'project-board-item-attachment-download-link', type: 'PROJECT_BOARD_ITEM', idKey: 'projectBoardItemId' },
  { name: 'discussion-attachment-download-link', type: 'DISCUSSION', idKey: 'discussionId' },
  { name: 'export-job-attachment-download-link', type: 'EXPORT_JOB', idKey: 'exportJobId' },
];

/** What a page in a window of its own does otherwise than one in a browser. */
export function configureForDesktop(options: DesktopOptions): void {
  mirrorConsole();
  addEventListener('keydown', ({ key }) => {
    if (key === 'F12') hostBridge.toggleDevTools();
  });
  if (conf.env !== 'production') hostBridge.toggleDevTools();
  // Listening at the document also covers links that are put in later, but not a click whose
  // bubbling is stopped on the way.
  document.addEventListener('click', (event) => onClick(event, options));
  // Callers get null in place of a window, so they can't rely on a handle to it.
  window.open = (url) => {
    follow(String(url ?? ''), options);
    return null;
  };
}

export function watchClipboardPermission(): void {
  const name = 'clipboard-read' as PermissionName;
  // Without a Permissions API the whole chain is skipped; a name that the browser doesn't know
  // makes the query reject, which is only logged.
  navigator.permissions?.query({ name }).then(
    (status) => status.addEventListener('change', (change) => Events.trigger('clipboard:permissions:changed', change)),
    () => console.log('HV: clipboard-read permission unavailable'),
  );
}

/** Every line goes on to where it went before, also one that has no JSON form. */
function mirrorConsole(): void {
  // Bound before the replacement: a call of `console.log` inside the new function would call
  // itself without end.
  const log = console.log.bind(console);
  console.log = (...args: unknown[]) => {
    try {
      // The arguments become an object keyed by position: `log('a', 5)` is sent as
      // `{"0":"a","1":5}`.
      hostBridge.log(JSON.stringify(Object.assign({}, args)));
    } catch {
      hostBridge.log(JSON.stringify(Object.assign({}, args.map(String))));
    }
    log(...args);
  };
}

function onClick(event: MouseEvent, options: DesktopOptions): void {
  const clicked = event.target;
  // A click lands on the innermost element, such as an icon, so the link is sought upwards from
  // there.
  const link = clicked instanceof Element ? clicked.closest('a') : null;
  if (!link || !(clicked instanceof Element)) return;
  // Left alone, '#' would change the address and scroll to the top. The attribute is read as
  // written, since `link.href` gives the full address.
  if (link.getAttribute('href') === '#') event.preventDefault();
  if (link.target !== '_blank') return;
  event.preventDefault();
  const holder = attachmentLinks.find(({ name }) => link.classList.contains(name));
  if (holder) {
    // The delete control sits inside the link, so a click on it must not fetch the file.
    if (!clicked.closest('.delete-attachment')) openAttachment(link, holder, options.service);
    return;
  }
  follow(link.href, options);
}

/** Content of the program opens here, all else in the browser. */
function follow(url: string, { service, navigate }: DesktopOptions): void {
  const { shareHostname: share, services } = conf;
  const { account, webapp } = services;
  const target = findLinkTarget(url, { page: location.origin, share, webapp: webapp.url, account: account.url });
  if (target.kind === 'internal') {
    console.log('Handling HV internal link for', target.path);
    navigate(target.path);
  } else if (target.kind === 'outside') hostBridge.openExternalUrl(target.url);
  else if (target.kind === 'account') openAccountPage(target.path, service);
}

/** The browser outside knows no sign-in: a token that works once takes the person there. */
function openAccountPage(path: string, { auth, account }: Service): void {
  auth.oneTimeAuth(({ status, body }) => {
    if (status !== 200 || !body?.authToken) {
      Alert.warn(i18n.getSingular('Unable to open link. Please check you are online.'));
      return;
    }
    // Both values are escaped: a path with `?` or `&` would otherwise spill its own parameters
    // into this query.
    const query = `token=${encodeURIComponent(body.authToken)}&continue=${encodeURIComponent(path)}`;
    hostBridge.openExternalUrl(`${account.getUrl()}/auth-one-time?${query}`);
  });
}

function openAttachment(
  link: HTMLAnchorElement,
  { type: entityType, idKey }: { type: AttachmentHolderKind; idKey: string },
  { api }: Service,
): void {
  // For a task, `data-id="f1"` and `data-task-id="t1"` become `attachmentId` 'f1' and `entityId`
  // 't1'.
  const { id: attachmentId = '', [idKey]: entityId = '' } = link.dataset;
  api.getDownloadLocation({ entityType, entityId, attachmentId }, ({ status, body }) => {
    if (status === 200 && body?.url) hostBridge.openExternalUrl(body.url);
    else Alert.warn(i18n.getSingular('Unable to download attachment. Please check you are online.'));
  });
}
