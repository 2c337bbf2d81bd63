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
  'editorTabId',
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
};

/** Requests come over the bus and from addresses: what has another type counts as not given. */
export function readOptions(given: Readonly<Record<string, unknown>>): ContentOptions {
  const read = Object.fromEntries([
    ...texts.flatMap((name) => (typeof given[name] === 'string' && given[name] ? [[name, given[name]] as const] : [])),
    ...flags.flatMap((name) => (given[name] === true ? [[name, true] as const] : [])),
  ]);
  const options: ContentOptions = read;
  const { prevProjectBoardId } = options;
  if (!prevProjectBoardId || options.prevBoardId) return options;
  return { ...options, prevBoardId: prevProjectBoardId, prevBoardType: 'PROJECT_BOARD' };
}
