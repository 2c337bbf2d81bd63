import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { TaskFeedItemData, TaskFeedItemFields } from '../../../shared/protocol/fields/task_feed_item';

type Question = Pick<TaskFeedItemFields, 'type' | 'taskId'> & { data?: TaskFeedItemData | undefined };

const markupOf = (value: unknown): string =>
  `<value>${escapeHtml(typeof value === 'string' || typeof value === 'number' ? String(value) : '')}</value>`;

/**
 * What happened to a task board itself, as entity markup in the person's language. For all else the record's own text counts.
 * `wordsOf` reads a text in which people are mentioned.
 */
export function getFeedItemText(
  { type, taskId, data = {} }: Question,
  wordsOf: (markup: string) => string,
): string | undefined {
  const [value, oldValue] = [markupOf(data.value), markupOf(data.oldValue)];
  const userNames = data.userEntitiesXml?.join(', ');
  // oxlint-disable-next-line typescript/switch-exhaustiveness-check -- most kinds are of tasks
  switch (type) {
    case 'PROJECT_CREATE':
      return i18n.getSingular('Task Board created.');
    case 'UPDATE_NAME':
      if (taskId) return undefined;
      return i18n.getSingular('Changed Task Board title from {{oldTaskBoardName}} to {{taskBoardName}}.', {
        oldTaskBoardName: oldValue,
        taskBoardName: value,
      });
    case 'UPDATE_MEMBER_ADD':
      return userNames ? i18n.getSingular('Added Task Board members: {{userNames}}.', { userNames }) : undefined;
    case 'UPDATE_MEMBER_REMOVE':
      return userNames ? i18n.getSingular('Removed Task Board members: {{userNames}}.', { userNames }) : undefined;
    case 'UPDATE_PROJECT_ARCHIVED':
      return data.value === true
        ? i18n.getSingular('Task Board archived.')
        : i18n.getSingular('Task Board unarchived.');
    case 'UPDATE_PROJECT_DESCRIPTION': {
      const read = (text: unknown): string => (typeof text === 'string' ? wordsOf(text).trim() : '');
      const [before, after] = [read(data.oldValue), read(data.value)];
      if (!after) return i18n.getSingular('Task Board description removed.');
      const description = markupOf(after);
      if (!before) return i18n.getSingular('Task Board description set to {{description}}.', { description });
      return i18n.getSingular('Task Board description changed from {{oldDescription}} to {{description}}.', {
        oldDescription: markupOf(before),
        description,
      });
    }
    case 'GROUP_CREATE':
      return i18n.getSingular('Category {{categoryName}} created.', { categoryName: value });
    case 'GROUP_UPDATE_NAME':
      return i18n.getSingular('Changed category title from {{oldCategoryName}} to {{categoryName}}.', {
        oldCategoryName: oldValue,
        categoryName: value,
      });
    case 'GROUP_DELETE':
      return i18n.getSingular('Category {{categoryName}} deleted.', { categoryName: value });
    default:
      return undefined;
  }
}
