import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import { debounce } from '../../base/timing/debounce';
import { type LiveShareRole, liveShareRole } from '../board/live_share';
import type { ProjectBoard } from './project_board';

const presentationPauseMs = 50;
const settingsPauseMs = 1000;

function haveSameIds(a: readonly string[], b: readonly string[]): boolean {
  const [ofA, ofB] = [new Set(a), new Set(b)];
  return ofA.size === ofB.size && a.every((id) => ofB.has(id));
}

/** During a live share the presenter's selection goes to the board, and followers go along. Nobody else steers. */
export class LiveShare {
  /** What was followed last: other news of the presentation must not pull a follower back to it. */
  #followed: string | undefined;

  constructor(private readonly host: ProjectBoard) {
    const updateSoon = debounce(() => this.updatePresentation(), presentationPauseMs);
    host.own(() => updateSoon.cancel());
    host.listenTo(Events, 'projectboard:selectionChange', () => updateSoon());
    host.listenTo(host.model, 'change:presentation', () => {
      if (!host.model.previous('presentation')?.presenter) updateSoon();
      host.after(0, () => this.onPresentationChange());
    });
    host.on('view:rendered', () => this.onPresentationChange());
  }

  get role(): LiveShareRole {
    return liveShareRole(this.host.model, this.host.entityManager.user?.id);
  }

  isFollowingLiveShare(): boolean {
    return this.role === 'follower';
  }

  updatePresentation(): void {
    const { model, entityManager, selection } = this.host;
    if (this.role !== 'presenter' || haveSameIds(model.getPresentation()?.selected ?? [], selection)) return;
    const patches = new PatchBuilder().update('presentation/selected', selection).getPatches();
    entityManager.updateEntity({ entity: model, patches, undoable: false });
  }

  onPresentationChange(): void {
    const { selected, autozoom, fullscreen } = this.host.model.getPresentation() ?? {};
    const shown = this.isFollowingLiveShare() ? JSON.stringify([selected, autozoom, fullscreen]) : undefined;
    if (shown === this.#followed || !this.host.canvas) return;
    this.#followed = shown;
    if (shown) this.updateFromPresenterOptions();
    else this.host.setFullscreen(false);
  }

  updateFromPresenterOptions(): void {
    if (!this.isFollowingLiveShare()) return;
    const { selected: ids = [], autozoom: fit, fullscreen = false } = this.host.model.getPresentation() ?? {};
    this.host.setFullscreen(fullscreen);
    // What a follower is writing is not taken out of their hands.
    if (this.host.canvas?.editing.item) return;
    Events.trigger('presenter:requestSelection', ids.length ? { ids, fit, animate: true } : { ids });
  }
}

/** Stores zoom and selection once they have come to rest, and when the board is left. */
export function rememberView(host: ProjectBoard): void {
  const updatePreviousZoomSettings = debounce((scale: number) => {
    if (!host.settings.presenterActive) host.updateSettings('lastZoom', scale);
  }, settingsPauseMs);
  const updatePreviousSelectionSettings = debounce((ids: readonly string[]) => {
    if (!haveSameIds(host.settings.lastSelected ?? [], ids)) host.updateSettings('lastSelected', [...ids]);
  }, settingsPauseMs);
  const flush = (): void => {
    updatePreviousZoomSettings.flush();
    updatePreviousSelectionSettings.flush();
  };
  host.listenTo(Events, 'projectBoard:zoomChanged', ({ scale }) => updatePreviousZoomSettings(scale));
  host.listenTo(Events, 'projectboard:selectionChange', updatePreviousSelectionSettings);
  host.listenTo(Events, 'app:closing', flush);
  host.own(flush);
}
