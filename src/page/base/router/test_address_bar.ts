import type { AddressBar } from './address_history';

/** An address bar with its way back and forward. */
export class TestAddressBar implements AddressBar {
  readonly #entries: { url: string; state: unknown }[];
  readonly #listeners: (() => void)[] = [];
  #at = 0;
  constructor(start: string) {
    this.#entries = [{ url: start, state: null }];
  }
  get entries(): string[] {
    return this.#entries.map(({ url }) => url);
  }
  get address(): string {
    return this.#entries[this.#at]?.url ?? '';
  }
  get location(): AddressBar['location'] {
    return new URL(this.address, 'http://page.example');
  }
  get history(): AddressBar['history'] {
    return {
      state: this.#entries[this.#at]?.state,
      pushState: (state, _title, url) => void this.#entries.splice(++this.#at, Infinity, { url: String(url), state }),
      replaceState: (state, _title, url) => void this.#entries.splice(this.#at, 1, { url: String(url), state }),
    };
  }
  readonly addEventListener = (_type: string, run: () => void): void => void this.#listeners.push(run);
  /** Negative to go back. */
  go(steps: number): void {
    this.#at = Math.min(Math.max(this.#at + steps, 0), this.#entries.length - 1);
    for (const run of this.#listeners) run();
  }
}
