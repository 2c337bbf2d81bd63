import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { FollowerReason } from '../../../../shared/protocol/fields/task';
import {
  bindCopyLink,
  convertTask,
  deleteTask,
  duplicateTask,
  mayConvertTask,
  toggleFollowing,
  toggleMilestone,
} from '../actions';
import { TaskEvernote } from '../component/evernote';
import { TaskField, withButton } from '../component/field';
import type { TaskContext } from '../context';

interface Entry {
  action: string;
  icon: string;
  label: string;
  hint?: string;
  /** One that is not still takes the click and says why. */
  isEnabled?: boolean;
  run?: (button: HTMLElement) => unknown;
}

const taskSubscribeMessages = (): Record<FollowerReason | 'UNSUBSCRIBED', string> => ({
  AUTHOR: i18n.getSingular('You are notified because you created this task.'),
  ASSIGNED: i18n.getSingular('You are notified because this task is assigned to you.'),
  SUBSCRIBED: i18n.getSingular('You are notified because you follow this task.'),
  UNSUBSCRIBED: i18n.getSingular('You are not notified of changes to this task.'),
});

const drawEntry = ({ action, icon, label, hint, isEnabled = true, run = () => {} }: Entry): TemplateResult =>
  html`<button
    type="button"
    class="menu-item ${action} ${isEnabled ? '' : 'disabled'} ${action === 'delete-task' ? 'danger' : ''}"
    data-action=${action}
    aria-disabled=${!isEnabled}
    @click=${withButton(run)}
  >
    <i class="icon-${icon}"></i><span>${label}${hint ? html`<small>${hint}</small>` : nothing}</span>
  </button>`;

/** What can be done with the task as a whole. */
export class SidebarMore extends TaskField<{ 'event:show-task-activity': [] }> {
  constructor(context: TaskContext) {
    super(context, 'task-more');
    this.hold('evernote', new TaskEvernote(context));
  }

  override render(): this {
    const isFirst = !this.el.firstChild;
    super.render();
    if (isFirst) bindCopyLink(this, this.context);
    return this;
  }

  #showActivity(): void {
    const otherwise = i18n.getSingular('Only members of this Task Board can see its history.');
    if (this.context.ask('taskFeedItem/read', { otherwise })) this.trigger('event:show-task-activity');
  }

  protected override template(): TemplateResult {
    const { context } = this;
    const { task, userId } = context;
    const reason = task.getUserFollowerReason(userId);
    const follow = drawEntry({
      action: 'toggle-notifications',
      icon: 'notifications',
      label: reason ? i18n.getSingular('Mute notifications') : i18n.getSingular('Notify me'),
      hint: taskSubscribeMessages()[reason || 'UNSUBSCRIBED'],
      run: () => toggleFollowing(context),
    });
    return html`<section>
        ${context.can('task/update/followers') ? follow : nothing}
        ${drawEntry({ action: 'show-task-activity', icon: 'history', label: i18n.getSingular('Show activity'), hint: i18n.getSingular('Everything that happened to this task.'), isEnabled: context.can('taskFeedItem/read'), run: () => this.#showActivity() })}
      </section>
      <section>
        ${drawEntry({ action: 'copy-task-link', icon: 'link', label: i18n.getSingular('Copy task link') })}
        ${drawEntry({ action: 'duplicate-task', icon: 'copy', label: i18n.getSingular('Duplicate task'), isEnabled: context.can('task/duplicate'), run: (button) => duplicateTask(this, context, button) })}
        ${drawEntry({ action: 'toggle-milestone', icon: 'milestone', label: task.isMilestone() ? i18n.getSingular('Unmark as milestone') : i18n.getSingular('Mark as milestone'), isEnabled: context.can('task/update/milestone'), run: () => toggleMilestone(context) })}
        ${drawEntry({ action: 'convert-task', icon: 'category', label: i18n.getSingular('Convert to category'), isEnabled: mayConvertTask(context), run: () => convertTask(context) })}
      </section>
      ${this.slot('evernote')}
      <section>
        ${drawEntry({ action: 'delete-task', icon: 'delete', label: i18n.getSingular('Delete task'), isEnabled: context.can('task/update/deleted'), run: () => deleteTask(context) })}
      </section>`;
  }
}
