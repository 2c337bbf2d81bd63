/*
 * Subscribes the rules of the neighbouring modules to the events of the entity collections, so
 * that a change of one entity can bring on changes of others. The listeners are registered with
 * the run as their owner, and most are wrapped so that a rule gets the changed entity together
 * with that run. The function handed to `run.own` takes them off again by naming the same owner. A
 * subscription added here therefore has to pass `run` as its third argument, or the clean-up will
 * not find it.
 */
import type { RuledRun } from './ruled_run';
import * as boards from './boards';
import * as dates from './dates';
import { onChangeGroupArchived, onChangeGroupStyle, onChangeTaskStatus } from './groups';
import * as people from './people';
import * as removals from './removals';
import { onChangeTaskAssigned, onChangeTaskProjectId } from './tasks';

/** Every collection, whatever its kind. */
interface Watched {
  /**
   * Describes just the one call that the clean-up makes. Event and handler stay undefined, so the
   * owner alone selects which listeners go.
   */
  off(event: undefined, run: undefined, owner: unknown): unknown;
}

/**
 * Registers all that follows from changes of entities, whatever they come from. Each rule compares with the values from before
 * the update that raised its event, and runs within that change. Before anything is loaded, once for each signed-in run.
 */
export function watchEntities(run: RuledRun): void {
  const { entityManager } = run;
  // Turns a rule of two arguments into a listener of one. The run is bound here, and further
  // arguments that an event may bring do not reach the rule.
  const following =
    <M>(rule: (entity: M, run: RuledRun) => void) =>
    (entity: M): void =>
      rule(entity, run);

  entityManager
    .getCollection('PROJECT_BOARD')
    .on('change:members', following(boards.onChangeProjectBoardMembers), run)
    .on('change:archived', following(boards.onChangeProjectBoardArchived), run)
    .on('change:visibility', following(boards.onChangeBoardVisibility), run)
    .on('remove', following(removals.onRemoveProjectBoard), run);
  entityManager
    .getCollection('PROJECT')
    .on('change:members', following(boards.onChangeProjectMembers), run)
    .on('change:archived', following(boards.onChangeProjectArchived), run)
    .on('change:visibility', following(boards.onChangeBoardVisibility), run)
    .on('remove', following(removals.onRemoveProject), run);
  entityManager
    .getCollection('TASK')
    .on('change:projectId', following(onChangeTaskProjectId), run)
    .on('change:assigned', following(onChangeTaskAssigned), run)
    .on('change:status', following(onChangeTaskStatus), run)
    .on('change:startAt', following(dates.onChangeTaskStartAt), run)
    .on('change:dueAt', following(dates.onChangeTaskDueAt), run)
    .on('change:importantDates', following(dates.onChangeTaskImportantDates), run);
  entityManager
    .getCollection('GROUP')
    .on('change:style', following(onChangeGroupStyle), run)
    .on('change:archived', following(onChangeGroupArchived), run);
  const notifications = entityManager.getCollection('NOTIFICATION');
  // These handlers belong to the collection itself and are passed unwrapped, so they get the
  // event's own arguments and not the run.
  notifications
    .on('add', notifications.onAddNotification, run)
    .on('change:dismissed', notifications.onChangeDismissed, run)
    .on('change:timestamp', notifications.onNotificationChangeTimestamp, run);
  entityManager
    .getCollection('DISCUSSION')
    .on('change:members', following(people.onChangeDiscussionMembers), run)
    .on('remove', following(removals.onRemoveDiscussion), run);
  // `leavePublicBoards` is called once for each kind during registration, and what it returns is
  // the rule. The three lists of public boards thus share one implementation.
  entityManager
    .getCollection('USER')
    .on('change:publicPapers', following(people.leavePublicBoards('PAPER')), run)
    .on('change:publicProjects', following(people.leavePublicBoards('PROJECT')), run)
    .on('change:publicProjectBoards', following(people.leavePublicBoards('PROJECT_BOARD')), run)
    .on('change:teamOwner', following(people.onChangeUserTeamOwner), run);
  entityManager
    .getCollection('PAPER')
    .on('change:members', following(boards.onChangePaperMembers), run)
    .on('change:archived', following(boards.onChangePaperArchived), run)
    .on('change:visibility', following(boards.onChangeBoardVisibility), run)
    .on('change:name', following(boards.onChangePaperName), run)
    .on('change:taskBarV2', following(boards.onChangePaperTaskBarV2), run)
    .on('remove', following(removals.onRemovePaper), run);
  entityManager
    .getCollection('USER_GROUP')
    .on('change:members', following(people.leaveTeamWhenHidden), run)
    .on('change:visibility', following(people.leaveTeamWhenHidden), run);
  entityManager.getCollection('DEPENDENCY').on('add', following(dates.onAddDependency), run);

  entityManager.getCollection('PAPER_ITEM').on('remove', following(removals.onRemovePaperItem), run);
  entityManager.getCollection('PROJECT_BOARD_ITEM').on('remove', following(removals.onRemoveProjectBoardItem), run);

  run.own(() => {
    // Going through the keys, instead of repeating the list above, also covers a collection that
    // gets its first rule later. Collections without a rule have nothing to take off for this
    // owner.
    for (const kind of entityManager.getCollectionKeys()) {
      const collection: Watched = entityManager.getCollection(kind);
      collection.off(undefined, undefined, run);
    }
  });
}
