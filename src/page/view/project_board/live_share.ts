import type { Presentation } from '../../../shared/protocol/fields/entries';
import { Events } from '../../base/halvoran/events';
import { debounce } from '../../base/timing/debounce';
import { updateLiveShare } from '../board/live_share';
import { showLiveShare } from '../presentation/controls';
import type { Canvas } from './canvas/canvas';
import type { ProjectBoard } from './project_board';

const presentationPauseMs = 50;
const settingsPauseMs = 1000;

function haveSameIds(a: readonly string[], b: readonly string[]): boolean {
  const [ofA, ofB] = [new Set(a), new Set(b)];
  return ofA.size === ofB.size && a.every((id) => ofB.has(id));
}

/**
 * During a live share the presenter's selection goes to the board, and followers go along. Nobody else steers. Whoever was led, also by
 * their own slides, gets their zoom back.
 */
export function shareLive(host: ProjectBoard, { scroller }: Canvas): void {
  const { model, entityManager } = host;
  /** There while somebody is followed, or slides are shown: perhaps on another computer of the same person. */
  let ownZoom: number | undefined;
  const followLead = (): void => {
    if (host.settings.presenterActive || bar.isFollowingPresenter()) {
      ownZoom ??= scroller.zoom;
      return;
    }
    if (host.isLed && ownZoom !== undefined) scroller.zoomTo(ownZoom, false);
    host.isLed = false;
    ownZoom = undefined;
  };
  host.listenTo(Events, 'presenter:requestSelection', (request) => {
    if (ownZoom !== undefined && 'ids' in request && request.fit) host.isLed = true;
  });
  const updatePresentation = debounce(
    () => updateLiveShare(entityManager, model, { selected: host.selection }),
    presentationPauseMs,
  );
  const updateFromPresenterOptions = ({ selected: ids = [], autozoom: fit }: Partial<Presentation>): void => {
    // What a follower is writing is not taken out of their hands.
    if (host.canvas?.editing.item) return;
    Events.trigger('presenter:requestSelection', ids.length ? { ids, fit, animate: true } : { ids });
  };
  host.own(() => updatePresentation.cancel());
  host.listenTo(Events, 'projectboard:selectionChange', () => updatePresentation());
  const bar = showLiveShare(host, {
    model,
    entityManager,
    updateFromPresenterOptions,
    onRoleChange: () => {
      followLead();
      updatePresentation();
    },
  });
  followLead();
  if (entityManager.user) host.listenTo(entityManager.user, 'change:projectBoardSettings2', followLead);
  const running = model.getPresentation();
  if (running && bar.isFollowingPresenter()) updateFromPresenterOptions(running);
}

/** Stores zoom and selection once they have come to rest, and when the board is left. */
export function rememberView(host: ProjectBoard): void {
  const updatePreviousZoomSettings = debounce((scale: number) => {
    if (!host.isLed) host.updateSettings('lastZoom', scale);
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
