/*
 * Wraps feed records in a model that answers questions about their type, reading the fields anew
 * at each call so that the answers follow later changes.
 */
import {
  type TaskFeedItemFields,
  type TaskFeedItemType,
  TaskFeedItemTypes,
} from '../../shared/protocol/fields/task_feed_item';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';

const minorTypes: readonly TaskFeedItemType[] = [];

/**
 * Built anew for each entry, so that no two entries share the same data object or reactions array.
 */
const defaults = (): TaskFeedItemFields => ({
  type: null,
  taskId: null,
  projectId: null,
  data: {},
  user: { _id: '' },
  text: '',
  reactions: [],
});

/** One entry in the history of a task or of a task board. */
export class TaskFeedItem extends Model<TaskFeedItemFields> {
  static readonly Types = TaskFeedItemTypes;
  /** Changes that the feed folds away: none so far. */
  static readonly MinorTypes = minorTypes;

  constructor(attributes: Partial<EntityRecord<'TASK_FEED_ITEM'>> = {}) {
    super('TASK_FEED_ITEM', defaults(), attributes);
  }

  isComment(): boolean {
    return this.get('type') === 'UPDATE_COMMENTS_ADD';
  }

  isCoverImage(): boolean {
    return this.get('type') === 'UPDATE_COVER_IMAGE';
  }

  /**
   * The type tells only that the status changed; the new status is in data.value.
   */
  isTaskCompleted(): boolean {
    return this.get('type') === 'UPDATE_STATUS' && this.get('data').value === 'COMPLETED';
  }

  /**
   * An entry without a type counts as major too.
   */
  isMajor(): boolean {
    const type = this.get('type');
    return type === null || !minorTypes.includes(type);
  }
}
