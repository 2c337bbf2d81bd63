/*
 * Turns a loose request into typed options by means of two lists of names, one for texts and one
 * for flags. Type and reading both come from these lists, so a new name has to be added in one
 * place only. Apart from `editorTabId`, which has a reader of its own, names outside the lists are
 * dropped.
 */
import { type EntityTab, readEntityTab } from '../../base/entity_tab';

const texts = [
  'projectId',
  'paperId',
  'paperItemId',
  'projectBoardId',
  'projectBoardItemId',
  'taskId',
  'folderId',
  'userGroupId',
  'teamId',
  'userId',
  'discussionMessageId',
  'projectView',
  'plannerView',
  'initialViewBy',
  'showOnboarding',
  'replayOnboarding',
  'prevBoardId',
  'prevBoardType',
  'prevBoardEntityId',
  'prevProjectBoardId',
  'tavorellDataId',
  'entityId',
  'entityType',
] as const;
const flags = [
  'showProjectViewPicker',
  'showStartAtPickerPopover',
  'showDueAtPickerPopover',
  'forceShow',
  'forceRender',
  'dontCloseEntitySidebar',
  'invited',
] as const;

/** What a request for content may say, as far as the shell reads it. */
export type ContentOptions = { readonly [K in (typeof texts)[number]]?: string } & {
  readonly [K in (typeof flags)[number]]?: boolean;
} & { readonly editorTabId?: EntityTab };

/** Requests come over the bus and from addresses: what has another type counts as not given. */
export function readOptions(given: Readonly<Record<string, unknown>>): ContentOptions {
  // Empty texts and flags other than true are left out: { taskId: 't1', paperId: '', invited:
  // 'true' } becomes { taskId: 't1' }.
  const read = Object.fromEntries([
    ...texts.flatMap((name) => (typeof given[name] === 'string' && given[name] ? [[name, given[name]] as const] : [])),
    ...flags.flatMap((name) => (given[name] === true ? [[name, true] as const] : [])),
  ]);
  const editorTabId = readEntityTab(given['editorTabId']);
  const options: ContentOptions = { ...read, ...(editorTabId && { editorTabId }) };
  const { prevProjectBoardId } = options;
  // A given `prevBoardId` wins. Otherwise `prevProjectBoardId` 'wall' yields `prevBoardId` 'wall'
  // with the type 'PROJECT_BOARD', which replaces any `prevBoardType` in the request.
  if (!prevProjectBoardId || options.prevBoardId) return options;
  return { ...options, prevBoardId: prevProjectBoardId, prevBoardType: 'PROJECT_BOARD' };
}
