/*
 * Keeps the one selected task or group of a board and ties it to a live share in both directions.
 * Local selections are stored and, after a short pause, sent out with the current view. A follower
 * gets the presenter's state back as the same selection events, marked remote, which are stored
 * but not sent on.
 */
import { Events } from '../../base/halvoran/events';
import { debounce } from '../../base/timing/debounce';
import type { ShellEntityManager } from '../app/contracts';
import { updateLiveShare } from '../board/live_share';
import { selectGroup } from '../common/selection';
import { type PresentationControls, showLiveShare } from '../presentation/controls';
import type { Project as BoardScreen } from './project';

const pauseMs = 50;

/** What is selected on a board. During a live share the presenter's mode and selection go to the board, and followers go along. */
export class LiveShare {
  selectedTaskId: string | null;
  selectedGroupId: string | null = null;
  /**
   * Selections in quick succession restart the pause and end in one update with the last state.
   */
  readonly requestUpdate = debounce(() => this.#maybeUpdatePresentation(), pauseMs);
  readonly #controls: PresentationControls;

  constructor(
    private readonly screen: BoardScreen,
    private readonly store: ShellEntityManager,
    selectedTaskId: string | undefined,
  ) {
    const { model } = screen;
    this.selectedTaskId = selectedTaskId ?? null;
    // Without this an update could still run after the screen is gone.
    screen.own(() => this.requestUpdate.cancel());
    screen.own(() => selectGroup(null));
    screen.listenTo(Events, 'task:select', ({ taskId, remote }) => this.#select(taskId, null, remote));
    screen.listenTo(Events, 'group:select', (selected) => {
      // The event object itself is changed, so later listeners see the cleared group too.
      const { remote } = selected;
      // For all who hear it after the screen: a second click takes the focus away.
      if (!remote && model.isPresentationActive() && selected.groupId === this.selectedGroupId) selected.groupId = null;
      this.#select(null, selected.groupId, remote);
      // Passed on for remote selections alone, so that a follower's view can bring the group into
      // sight.
      if (remote) screen.content?.onGroupSelected?.(selected.groupId);
    });
    this.#controls = showLiveShare(screen, {
      model,
      entityManager: store,
      updateFromPresenterOptions: () => this.updateFromPresenterOptions(),
      onRoleChange: () => this.requestUpdate(),
    });
  }

  get isFollowingPresenter(): boolean {
    return this.#controls.isFollowingPresenter();
  }

  updateFromPresenterOptions(): void {
    const { model, currentView } = this.screen;
    const shared = model.getPresentation();
    if (!shared || !this.isFollowingPresenter) return;
    // The view has to match first. The selection is left for a later call, since the load replaces
    // the current view.
    if (shared.view && shared.view !== currentView) {
      // The history has nothing to follow.
      if (shared.view === 'feed') this.#controls.setFollowingPresenter(false);
      Events.trigger('controller/load/view', 'project', { projectId: model.id, projectView: shared.view });
      return;
    }
    // With nothing selected the id is undefined; with several, no task is opened.
    const [id] = shared.selected;
    const task = shared.selected.length === 1 ? this.store.getCollection('TASK').get(id) : undefined;
    if (task?.isOnWorkspace(model.id)) {
      Events.trigger('task:select', { taskId: task.id, lookAtTask: true, remote: true });
      // The details open without taking the focus from what the follower is doing.
      Events.trigger('entity/details/view', task, { takesFocus: false });
      return;
    }
    const group = this.store.getCollection('GROUP').get(id);
    // Clearing the task comes before selecting the group, because each task:select also resets the
    // group to null.
    Events.trigger('task:select', { taskId: null, remote: true });
    Events.trigger('close/entity/details');
    Events.trigger('group:select', { groupId: group?.isOnWorkspace(model.id) ? group.id : null, remote: true });
  }

  #select(taskId: string | null, groupId: string | null, isRemote = false): void {
    this.selectedTaskId = taskId;
    this.selectedGroupId = groupId;
    selectGroup(groupId);
    // Remote selections stop here, or a follower would send the presenter's own state back.
    if (!isRemote) this.requestUpdate();
  }

  #maybeUpdatePresentation(): void {
    const { model, currentView } = this.screen;
    // #select sets at most one of the two, so the list sent has one id or none.
    const id = this.selectedGroupId ?? this.selectedTaskId;
    updateLiveShare(this.store, model, { ...(currentView && { view: currentView }), selected: id ? [id] : [] });
  }
}
