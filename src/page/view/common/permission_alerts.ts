/*
 * Turns the reason for a refused change into a sentence and warns with it. The two alerts for
 * paper items read the reason from the permissions of the paper and pass it on to the general
 * alert, which has a sentence in reserve. Templates go another way: one function hands its caller
 * a sentence without showing it, the other shows a notice and answers whether the caller has to
 * stop.
 */
import { i18n } from '../../../shared/i18n/current';
import type { PermissionReason } from '../../../shared/protocol/permissions';
import type { RightOn, TaskRight } from '../../../shared/protocol/rights';
import { Alert } from '../../base/alert/alert';
import type { EntityStore } from '../../collection/entities';
import type { Paper } from '../../model/paper';
import { getPermissionReason } from '../../model/permissions/permissions';
import type { Project } from '../../model/project';

/**
 * Functions rather than strings, so that the translation is looked up when an alert shows and not
 * when this module loads. A reason without an entry gets the general sentence.
 */
const sentences: Partial<Record<PermissionReason, () => string>> = {
  PROJECT_ARCHIVED: () => i18n.getSingular("This Task Board is read only and tasks can't be edited"),
  PAPER_ARCHIVED: () => i18n.getSingular("This Mind Map is archived and can't be edited"),
  PROJECT_BOARD_ARCHIVED: () => i18n.getSingular("This Whiteboard is archived and can't be edited"),
  NOT_CREATED_BY: () => i18n.getSingular('Only the person who created this can change it'),
  NOT_ADDED_BY: () => i18n.getSingular('Only the person who added this can change it'),
  NOT_ASSIGNED_TASK: () => i18n.getSingular('You can only change tasks that are assigned to you'),
};

/** What a template has to say about the rights that it doesn't give on its tasks. */
const templateSentences: Partial<Record<TaskRight, () => string>> = {
  'task/update/status': () => i18n.getSingular("You can't change the status of template tasks"),
};

/**
 * "PROJECT_TYPE" with "task/update/status" gives a sentence. Another reason, or a right without an
 * entry, gives undefined.
 */
export const templateSentence = (path: TaskRight, reason: PermissionReason | undefined): string | undefined =>
  reason === 'PROJECT_TYPE' ? templateSentences[path]?.() : undefined;

/** Says why a change is refused. */
export function showPermissionAlert(reason?: PermissionReason): void {
  const sentence = reason && sentences[reason];
  Alert.warn(sentence?.() ?? i18n.getSingular("You don't have permission to do this. Ask an admin of this board."));
}

export function showCreatePaperItemAlert({ paper }: { paper: Paper }): void {
  showPermissionAlert(getPermissionReason('paper/paperItem/create', paper.get('permissions')));
}

export function showUpdatePaperItemAlert({
  paper,
  permissionName,
}: {
  paper: Paper;
  permissionName: RightOn<'PAPER'>;
}): void {
  showPermissionAlert(getPermissionReason(`paper/${permissionName}`, paper.get('permissions')));
}

/** Somebody else's template can be looked at and copied, no more. Answers whether the caller is to stop. */
export function maybeShowPublicTemplateAlert(options: {
  entity: Project | undefined;
  entityManager: EntityStore;
}): boolean {
  const { entity, entityManager } = options;
  // Without an entity the caller goes on, as it does for a member of the template.
  if (!entity?.isTypeTemplate() || entity.isUserMember(entityManager.user?.id)) return false;
  // The right to create tasks is enough to go on without being a member.
  if (entity.checkPermission('project/task/create')) return false;
  Alert.info(i18n.getSingular('This is a template. Make a copy of it to work with its tasks.'));
  return true;
}
