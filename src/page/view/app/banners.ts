/*
 * Fetches the service's notices and shows them through a single banner view. Loading fills a
 * waiting list from which the next one is taken, and dismissing one saves its name in the person's
 * settings and brings the next after a pause.
 */
import type { Banner as BannerRecord } from '../../../shared/protocol/routes';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Banner } from '../banner/banner';
import type { App } from './app';

const nextAfterMs = 2000;

/** Shows the notices of the service one by one. What a person has dismissed never comes back, on no device. */
export class Banners {
  readonly view = new Banner();
  /**
   * The notice on screen is no longer in here, as #showNext takes it out.
   */
  #waiting: BannerRecord[] = [];

  constructor(private readonly app: App) {
    app.addView('banner', this.view);
    this.view.on('event:dismiss', () => this.#dismiss());
  }

  load(): void {
    const { app } = this;
    const request = app.entityManager.getAPI().getBanners(({ body }) => {
      if (app.isRemoved) return;
      this.#waiting = [...(body?.banners ?? [])];
      this.#showNext();
    });
    app.own(() => request.abort());
  }

  #showNext(): void {
    const dismissed = this.#dismissed();
    // Filtered anew each time, because the settings may have changed since the list was loaded.
    this.#waiting = this.#waiting.filter(({ name }) => !dismissed.includes(name));
    const next = this.#waiting.shift();
    if (next) this.view.setBanner(next);
  }

  #dismiss(): void {
    const { app } = this;
    const { user } = app.entityManager;
    const name = this.view.getBanner()?.name;
    // Without a user there is nowhere to save the name, so the banner stays.
    if (!user || name === undefined) return;
    const dismissedBanners = [...new Set([...this.#dismissed(), name])];
    const patches = new PatchBuilder().updateObject('settings', 'dismissedBanners', dismissedBanners).getPatches();
    app.entityManager.updateEntity({ entity: user, patches });
    this.view.setBanner(undefined);
    if (this.#waiting.length) app.after(nextAfterMs, () => this.#showNext());
  }

  #dismissed(): readonly string[] {
    return this.app.entityManager.user?.getSetting('dismissedBanners') ?? [];
  }
}
