export interface NavigateOptions {
  /** Also shows what the address stands for. */
  trigger?: boolean;
  /** The former address can't be gone back to. */
  replace?: boolean;
  /** Opened from search results. */
  isSearch?: boolean;
  /** The address of what lies under the details that this one is of. Kept with it. */
  under?: string | undefined;
}

/** What is used of the window. */
export interface AddressBar {
  readonly location: Pick<Location, 'pathname' | 'search'>;
  readonly history: Pick<History, 'pushState' | 'replaceState' | 'state'>;
  addEventListener(type: 'popstate', run: () => void): void;
}

/** The page's address as a path without "#". A fragment is that path without its leading "/". */
export class AddressHistory {
  fragment = '';

  constructor(
    private readonly show: (fragment: string) => void,
    /** Shows what the person has gone back or forward to. */
    private readonly revisit: (fragment: string, under: unknown) => void,
    private readonly bar: AddressBar = window,
  ) {}

  /** Shows what the present address stands for, and from now on also what the person goes back to. */
  start(): void {
    this.bar.addEventListener('popstate', () => {
      const fragment = this.#read();
      if (fragment === this.fragment) return;
      this.fragment = fragment;
      this.revisit(fragment, this.bar.history.state);
    });
    this.fragment = this.#read();
    this.show(this.fragment);
  }

  /** Going where one is changes nothing and shows nothing anew. */
  navigate(fragment: string, { trigger = false, replace = false, under }: NavigateOptions = {}): void {
    if (fragment === this.fragment) return;
    this.fragment = fragment;
    if (replace) this.bar.history.replaceState(under ?? null, '', `/${fragment}`);
    else this.bar.history.pushState(under ?? null, '', `/${fragment}`);
    if (trigger) this.show(fragment);
  }

  #read(): string {
    const { pathname, search } = this.bar.location;
    return toFragment(safeDecode(pathname) + search);
  }
}

/** One "/" or several before it, as a link may have them, would name another host. */
export const toFragment = (address: string): string => address.replace(/^[\s/\\]+/, '');

/** Escaped "/", "?" and "&" stay escaped. A bad escape stays as it was written. */
export function safeDecode(text: string): string {
  try {
    return decodeURI(text);
  } catch {
    return text;
  }
}
