/*
 * Puts a small button on an inbox notification that moves its task elsewhere. A click fetches the
 * task first, with the button busy meanwhile, and then opens a popover of projects next to it. The
 * place confirmed there goes to moveTask, and an event tells whoever holds this view that the move
 * was asked for.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { View } from '../../../base/halvoran/view';
import { setBusy } from '../../../kit/busy';
import type { Task } from '../../../model/task';
import type { ShellEntityManager } from '../../app/contracts';
import { moveTask } from '../../task/component/move';
import { TaskContext } from '../../task/context';
import { ProjectsPopover } from '../../widgets/projects_popover';

/** The button that takes a task out of the inbox, to a board and category that it asks for. */
export class MoveTask extends View<{ 'event:task-moved': [] }> {
  constructor(
    private readonly entityManager: ShellEntityManager,
    private readonly taskId: string,
  ) {
    super(Object.assign(document.createElement('button'), { type: 'button', className: 'btn small' }));
    this.listenToDom(this.el, 'click', () => this.#retrieve());
  }

  protected override template(): TemplateResult {
    return html`${i18n.getSingular('Move Task')}`;
  }

  /**
   * Both outcomes of the request meet in end, which does nothing once the view is removed, so a
   * late answer opens no popover and raises no alert.
   */
  #retrieve(): void {
    const end = (task: Task | undefined): void => {
      if (this.isRemoved) return;
      setBusy(this.el, false);
      if (task) this.#choose(task);
      else
        Alert.warn(i18n.getSingular("This task can't be loaded. You may be offline, or no longer have access to it."));
    };
    setBusy(this.el, true);
    this.entityManager.retrieveEntity({
      type: 'TASK',
      id: this.taskId,
      skipDefaultErrorHandling: true,
      success: end,
      // A status of 0 means that no answer came, so the copy in the collection serves if there is
      // one. With 404, say, end gets undefined and warns, even if a copy is held.
      error: ({ status }) => end(status ? undefined : this.entityManager.getCollection('TASK').get(this.taskId)),
    });
  }

  #choose(model: Task): void {
    const { entityManager } = this;
    const chooser = this.replaceView('chooser', new ProjectsPopover({ entityManager, model, targetEl: this.el }));
    chooser.on('view:closed', () => this.removeView('chooser'));
    chooser.on('event:projects-popover-confirm', (place) => {
      moveTask(TaskContext.of(entityManager, model), place);
      this.trigger('event:task-moved');
    });
    document.body.append(chooser.render().el);
  }
}
