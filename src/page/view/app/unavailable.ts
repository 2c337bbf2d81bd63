import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { openDialog } from '../../base/overlay/dialog';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { ModalBasic, type ModalBasicOptions } from '../errors/modal_basic';
import type { App } from './app';

const gone = (): string =>
  i18n.getSingular('It may have been deleted, or your permission to access it may have changed.');

interface Unavailable {
  title: () => string;
  body: () => string;
  icon: string;
  /** The page that web analytics count it as. */
  page: string;
}

const notices = {
  project: {
    title: () => i18n.getSingular('Task Board Unavailable'),
    body: gone,
    icon: 'task-board',
    page: '/projects/:projectId/404',
  },
  folder: {
    title: () => i18n.getSingular('Folder Unavailable'),
    body: () =>
      i18n.getSingular(
        'The requested Folder could not be retrieved. It may have been deleted or your permission to access the Folder may have changed.',
      ),
    icon: 'folder',
    page: '/folders/:folderId/404',
  },
  paper: {
    title: () => i18n.getSingular('Mind Map Unavailable'),
    body: gone,
    icon: 'mind-map',
    page: '/mindmaps/:mindmapId/404',
  },
  projectBoard: {
    title: () => i18n.getSingular('Whiteboard Object Unavailable'),
    body: gone,
    icon: 'whiteboard',
    page: '/whiteboards/:projectBoardId/404',
  },
  task: { title: () => i18n.getSingular('Task Unavailable'), body: gone, icon: 'tasks', page: '/task/:taskId/404' },
  paperItem: {
    title: () => i18n.getSingular('Branch Unavailable'),
    body: gone,
    icon: 'mind-map',
    page: '/branches/:branchId/404',
  },
  projectBoardItem: {
    title: () => i18n.getSingular('Whiteboard Element Unavailable'),
    body: gone,
    icon: 'whiteboard',
    page: '/whiteboard-elements/:whiteboardElementId/404',
  },
} as const satisfies Record<string, Unavailable>;
export type UnavailableKind = keyof typeof notices;

/** The one dialog that tells that something can't be shown. The newest text wins. */
export class UnavailableNotices {
  #modal: ModalBasic | undefined;

  constructor(app: Pick<App, 'own'>) {
    app.own(() => this.maybeClose());
  }

  show(kind: UnavailableKind): void {
    const { title, body, icon, page } = notices[kind];
    sendWebEvent('Page', 'View', page);
    this.renderErrorBasic(title(), body(), icon);
  }

  showUnsupportedBrowser(browser: string): void {
    const address = i18n.supportEmail;
    const supportEmailAddress = `<a href="mailto:${address}">${address}</a>`;
    const body = i18n.getSingular(
      'Mind Maps in Zuvo is not currently supported in {{browser}}. Please try an alternative browser to access Mind Maps. For help, please contact {{supportEmailAddress}}',
      { browser, supportEmailAddress },
    );
    this.renderErrorBasic(i18n.getSingular('Browser Not Supported'), body);
  }

  renderErrorBasic(title: string, body: string, icon?: string): void {
    this.maybeClose();
    const options: ModalBasicOptions = { title, body, ...(icon && { icon }) };
    const modal = new ModalBasic(options);
    this.#modal = modal;
    // What is being told already may be the cause.
    Alert.afterAll(() => this.#modal === modal && this.#open(modal));
  }

  #open(modal: ModalBasic): void {
    void openDialog(modal).then(() => {
      if (this.#modal === modal) this.#modal = undefined;
      if (!modal.triggerOnClose) return;
      Events.trigger('router/navigate', conf.isBrindlewick ? '' : 'all-tasks/my-planner', { trigger: true });
    });
  }

  /** Other content comes: the dialog goes without leading anywhere. */
  maybeClose(): void {
    this.#modal?.setTriggerOnClose(false);
    this.#modal?.close();
    this.#modal = undefined;
  }
}
