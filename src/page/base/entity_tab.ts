/** The tabs that tasks, branches and whiteboard elements have in their details; each kind has some of them. */
const entityTabs = [
  'comment',
  'info',
  'notes',
  'text',
  'files',
  'list',
  'tasks',
  'style',
  'connections',
  'more',
  'activity',
] as const;
export type EntityTab = (typeof entityTabs)[number];

const otherNames: Partial<Record<string, EntityTab>> = { chat: 'comment', attachments: 'files' };

/** Reads the name that an address or another client gives: "notes", "editor-tasks-tab". */
export function readEntityTab(asked: unknown): EntityTab | undefined {
  if (typeof asked !== 'string') return undefined;
  const name = asked.toLowerCase().replace(/^editor-|-tab$/g, '');
  return entityTabs.find((tab) => tab === name) ?? otherNames[name];
}
