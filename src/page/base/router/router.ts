import type { ContentOptions } from './content_options';
import type { LocalStorage } from '../../sync/storage/local_storage';
import { Events } from '../halvoran/events';
import { type AddressBar, AddressHistory, type NavigateOptions, safeDecode, toFragment } from './address_history';
import { findContent, isEntityAddress } from './routes';

/** What the router asks of the controller. */
export interface ContentPresenter {
  /** Answers false when the person stays where they are. */
  showAppContent(contentId: string, options?: ContentOptions): Promise<boolean>;
}

export interface RouterOptions {
  controller: ContentPresenter;
  storage: Pick<LocalStorage, 'get' | 'set' | 'remove'>;
  addressBar?: AddressBar;
}

/** A board that is opened only to be drawn. */
export interface RendererConfig {
  entityType: string;
  entityId: string;
}

const lastFragmentKey = 'router_fragment';
const pageFile = 'index.html';
const rendered = new Set(['PAPER', 'PROJECT', 'PROJECT_BOARD']);
/** Sign-in screens are no places to come back to. */
const forgotten = new Set(['login', 'signup', 'two-factor-auth']);

/** Keeps the address in step with the content on screen, and turns an address back into content. */
export class Router {
  /** What was left with each navigation, the oldest first. */
  readonly history: { fragment: string }[] = [];
  /** The address of what lies under the details of a task, branch or whiteboard element. */
  savedUrl: string | undefined;
  /** The address that the content on screen has written. */
  #shown = '';
  readonly #controller: ContentPresenter;
  readonly #storage: RouterOptions['storage'];
  readonly #address: AddressHistory;

  constructor({ controller, storage, addressBar }: RouterOptions) {
    if (!controller) throw new Error('controller is required');
    this.#controller = controller;
    this.#storage = storage;
    this.#address = new AddressHistory(
      (fragment) => this.#show(fragment),
      (...visit) => void this.#revisit(...visit),
      addressBar,
    );
    Events.on('router/navigate', (fragment, options) => this.navigate(fragment, options), this);
    Events.on('router/navigate/save', (under) => this.#save(under), this);
    Events.on('router/navigate/restore', (shouldNavigate) => this.#restore(shouldNavigate ?? false), this);
    Events.on('router/navigate/back', () => this.#goBack(), this);
  }

  /** Shows what the page was opened with: at a usual start, the last place. */
  start(): void {
    this.#address.start();
  }

  navigate(address: string, options: NavigateOptions = {}): void {
    console.log('RTR: navigate', address, options);
    const fragment = toFragment(address);
    if (!forgotten.has(fragment) && !`/${fragment}`.includes(`/${pageFile}`)) {
      this.#storage.set(lastFragmentKey, fragment);
    }
    const { fragment: former } = this.#address;
    this.history.push({ fragment: former });
    const under = isEntityAddress(fragment) ? this.savedUrl : undefined;
    if (!options.trigger) this.#shown = fragment;
    // Going back to one would sign the person out.
    this.#address.navigate(fragment, { ...options, under, ...(forgotten.has(former) && { replace: true }) });
  }

  getCurrentUrl(): string {
    console.log('RTR: getCurrentUrl');
    const fragment = this.removeDrivePrefixFromFragment(this.#address.fragment);
    console.log('RTR: getCurrentUrl.done', fragment);
    return fragment;
  }

  /** A page opened as a file carries the drive's letter in its path. */
  removeDrivePrefixFromFragment(fragment: string): string {
    const at = fragment.indexOf(':/');
    return at < 0 ? fragment : fragment.slice(at + 2);
  }

  /** False for an empty text. Escaped "&" and "=" stay escaped, so that they part nothing. */
  parseQueryString(text: string | undefined): Record<string, string | undefined> | false {
    if (!text) return false;
    const items = safeDecode(text).split('&');
    return Object.fromEntries(
      items.map((item) => {
        const [key = '', value, ...rest] = item.split('=');
        return [key, rest.length ? undefined : value];
      }),
    );
  }

  handleRendererConfig({ entityType, entityId }: RendererConfig): void {
    switch (entityType) {
      case 'PAPER':
        return this.#present('paper', { paperId: entityId });
      case 'PROJECT':
        return this.#present('project', { projectId: entityId });
      case 'PROJECT_BOARD':
        return this.#present('project-board', { projectBoardId: entityId });
      default:
        throw new Error(`Unexpected renderer config entity type. rendererConfigEntityType=${entityType}.`);
    }
  }

  #present(contentId: string, options?: ContentOptions): void {
    const { fragment } = this.#address;
    void this.#controller.showAppContent(contentId, options).then((isShown) => {
      if (!isShown && this.#address.fragment === fragment) this.navigate(this.#shown, { replace: true });
    });
  }

  /** Shows what was seen at the address, details also over what they lay over if that is still there. */
  async #revisit(fragment: string, under: unknown): Promise<void> {
    const content = findContent(fragment);
    if (!content) return this.#show(fragment);
    const place = isEntityAddress(this.#shown) ? this.savedUrl : this.#shown;
    const isInPlace = content.contentId === 'task' && place === under;
    if (isInPlace) this.savedUrl = place;
    const options = isInPlace ? { ...content.options, ensureEntityParentLoaded: false } : content.options;
    const isShown = await this.#controller.showAppContent(content.contentId, options);
    // The browser has left it already.
    if (!isShown && this.#address.fragment === fragment) this.navigate(this.#shown);
  }

  #show(fragment: string): void {
    const content = findContent(fragment);
    const config = this.#findRendererConfig(fragment);
    if (content) this.#present(content.contentId, content.options);
    else if (config) this.handleRendererConfig(config);
    else this.#showUnknown(fragment);
  }

  /** `renderer?entityType=PAPER&entityId=...` */
  #findRendererConfig(fragment: string): RendererConfig | undefined {
    const [path, query] = fragment.split('?');
    const values = path === 'renderer' && this.parseQueryString(query);
    if (!values) return undefined;
    const { entityType = '', entityId } = values;
    return entityId && rendered.has(entityType) ? { entityType, entityId } : undefined;
  }

  /** The page's own file is such an address: this is how a start opens the last place. */
  #showUnknown(fragment: string): void {
    console.log('RTR: ukn');
    const shortened = this.removeDrivePrefixFromFragment(fragment);
    if (shortened !== fragment) {
      this.navigate(shortened, { trigger: true, replace: true });
      return;
    }
    const last = this.#storage.get(lastFragmentKey);
    this.#storage.remove(lastFragmentKey);
    if (last !== null && last !== fragment) {
      this.navigate(last, { trigger: true, replace: true });
      return;
    }
    console.log('RTR: unknown fragment', fragment, last);
    this.#show('');
  }

  /** From one task to the next the place under them stays the same, unless another one is named. */
  #save(under?: string): void {
    const { fragment } = this.#address;
    if (under !== undefined) this.savedUrl = under;
    else if (!isEntityAddress(fragment)) this.savedUrl = fragment;
  }

  #restore(shouldNavigate: boolean): void {
    console.log('RTR: onRouterNavigateRestore', shouldNavigate, this.savedUrl);
    const { savedUrl } = this;
    this.savedUrl = undefined;
    const isOfDetails = isEntityAddress(this.#address.fragment);
    if (shouldNavigate && isOfDetails && savedUrl !== undefined) this.navigate(savedUrl);
  }

  #goBack(): void {
    const last = this.history.pop();
    if (last) this.navigate(last.fragment, { trigger: true });
  }
}
