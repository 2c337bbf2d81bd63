/*
 * Works out which notice, if any, tells a person that a board can't be changed or only in part.
 * The checks run from the strongest reason to the weakest and the first that fits wins: archived,
 * read-only, then narrower roles. Undefined means that there is nothing to tell.
 */
import type { TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { singularMarkup } from '../../base/i18n/markup';
import { type AnyBoard, kindOf } from '../board/kinds';

export interface LimitedAccess {
  label: string;
  explanation: string | TemplateResult;
}

const archived = {
  PAPER: () =>
    i18n.getSingular('This Mind Map has been archived. You will not be able to make any changes within this Mind Map.'),
  PROJECT: () =>
    i18n.getSingular(
      'This Task Board has been archived. You will not be able to make any changes within this Task Board.',
    ),
  PROJECT_BOARD: () =>
    i18n.getSingular(
      'This Whiteboard has been archived. You will not be able to make any changes within this Whiteboard.',
    ),
};

/**
 * These go through singularMarkup because the sentences hold a strong element; the archived ones
 * are plain strings.
 */
const readOnly = {
  PAPER: () =>
    singularMarkup(
      'Your permissions level on this Mind Map is <strong>Read-Only</strong>. You will not be able to make any changes within this Mind Map.',
    ),
  PROJECT: () =>
    singularMarkup(
      'Your permissions level on this Task Board is <strong>Read-Only</strong>. You will not be able to make any changes within this Task Board.',
    ),
  PROJECT_BOARD: () =>
    singularMarkup(
      'Your permissions level on this Whiteboard is <strong>Read-Only</strong>. You will not be able to make any changes within this Whiteboard.',
    ),
};

/** Why the person cannot change the board, if that is so. */
export function findLimitedAccess(board: AnyBoard, userId: string | undefined): LimitedAccess | undefined {
  // Comes first, so a template gets no notice even if it is archived or the role is narrow.
  if (board.isTypeTemplate()) return undefined;
  const kind = kindOf(board);
  // Stands before the role is looked up, so the owner is told of an archived board too.
  if (board.isArchived()) return { label: i18n.getSingular('Archived'), explanation: archived[kind]() };
  // The owner needs no entry among the members.
  const role = board.attributes.ownerUserId === userId ? 'ADMIN' : board.getUserPermission(userId);
  // Must stay above the next check, which lets maps go: a read-only visitor of a map gets this
  // notice, any other role there gets none.
  if (role === 'READ_ONLY') return { label: i18n.getSingular('Read Only'), explanation: readOnly[kind]() };
  // What visitors may do on a map is set map by map.
  if (role === 'ADMIN' || role === 'DEFAULT' || kind === 'PAPER') return undefined;
  // Only task boards have this text. The same role on a whiteboard falls through to the general
  // notice below.
  if (role === 'ASSIGNED_TASKS' && kind === 'PROJECT') {
    return {
      label: i18n.getSingular('Assigned Tasks'),
      explanation: singularMarkup(
        'Your permissions level on this Task Board is <strong>Assigned Tasks</strong>. You will not be able to create any tasks or categories within this Task Board.',
      ),
    };
  }
  // Only task boards and whiteboards get this far, so two texts are enough.
  return {
    label: i18n.getSingular('Limited Access'),
    explanation:
      kind === 'PROJECT'
        ? i18n.getSingular('Your permissions level on this Task Board does not allow you to make any changes.')
        : i18n.getSingular('Your permissions level on this Whiteboard does not allow you to make any changes.'),
  };
}
