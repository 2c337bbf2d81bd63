/*
 * Holds one table with the icon, label and content maker of each tab that a map item can have.
 * describeTabs reads it for the row of tabs and makes no content; makeTab makes the content of a
 * single tab when asked. A refusal on templates reaches the caller as the warning of a tab.
 */
import { i18n } from '../../../shared/i18n/current';
import type { EntityTab } from '../../base/entity_tab';
import { Attachments, filesLabel } from '../entity/attachments';
import type { SidebarTab, TabContent } from '../entity/sidebar';
import { CategoryStyle } from '../paper/editor/category_style';
import { ConnectionsTab } from '../paper/editor/connections';
import { TextTab } from '../paper/editor/text';
import type { ItemContext } from './context';
import { CommentsTab } from './sidebar/chat';
import { MoreTab } from './sidebar/more';
import { NotesTab } from './sidebar/notes';
import { StyleTab } from './sidebar/style';
import { SidebarTasks } from './sidebar/tasks';

interface ItemTab {
  icon: string;
  /**
   * A function, so that the text is looked up each time the tabs are described and not once when
   * the module loads. The files tab also needs the item for it.
   */
  label(options: ItemContext): string;
  make(options: ItemContext): TabContent;
  /** Why it can't be opened on a template. */
  refusalOnTemplates?(): string;
}

function makeStyleTab({ entityManager, model }: ItemContext): TabContent {
  // A category has a style editor of its own. Both editors take a list of models, which holds just
  // this one here.
  const Tab = model.getType() === 'category' ? CategoryStyle : StyleTab;
  return new Tab({ entityManager, models: [model] });
}

/** What a map item has; the sidebar and the panel show those that they list. */
export type ItemTabId = Exclude<EntityTab, 'info' | 'list' | 'activity'>;
/**
 * The Record type asks for an entry for each id, so a new EntityTab that is not excluded above
 * does not compile until it has one here.
 */
const itemTabs: Readonly<Record<ItemTabId, ItemTab>> = {
  comment: {
    icon: 'comment',
    label: () => i18n.getSingular('Comments'),
    make: (options) => new CommentsTab(options),
    refusalOnTemplates: () => i18n.getSingular('Comments cannot be added on templates'),
  },
  notes: {
    icon: 'note',
    label: () => i18n.getSingular('Notes'),
    make: (options) => new NotesTab({ ...options, opensWhenEmpty: true }),
  },
  text: { icon: 'font', label: () => i18n.getSingular('Text'), make: (options) => new TextTab(options) },
  files: {
    icon: 'attach',
    label: ({ entityManager, model }) => filesLabel(entityManager, model),
    make: (options) => new Attachments(options),
  },
  tasks: {
    icon: 'tasks',
    label: () => i18n.getSingular('Tasks'),
    make: (options) => new SidebarTasks(options),
    refusalOnTemplates: () => i18n.getSingular('Tasks cannot be added on templates'),
  },
  style: { icon: 'brush', label: () => i18n.getSingular('Style'), make: makeStyleTab },
  connections: {
    icon: 'draw',
    label: () => i18n.getSingular('Connections'),
    make: (options) => new ConnectionsTab(options),
  },
  more: { icon: 'more', label: () => i18n.getSingular('More'), make: (options) => new MoreTab(options) },
};

export function describeTabs(
  ids: readonly ItemTabId[],
  { entityManager, model }: ItemContext,
): SidebarTab<ItemTabId>[] {
  // An item whose paper is not found counts as not on a template, so its tabs carry no warning.
  const isTemplate = model.getPaper(entityManager)?.isTypeTemplate();
  return ids.map((id) => {
    const tab = itemTabs[id];
    // On a template, comment and tasks give a text here; the others have no refusalOnTemplates and
    // stay undefined.
    const warning = isTemplate ? tab.refusalOnTemplates?.() : undefined;
    return { id, icon: tab.icon, label: tab.label({ entityManager, model }), warning };
  });
}

export const makeTab = (id: ItemTabId, options: ItemContext): TabContent => itemTabs[id].make(options);
