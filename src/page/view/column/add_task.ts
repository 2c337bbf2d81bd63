import { View } from '../../base/halvoran/view';
import { isInside } from '../../base/overlay/layers';
import type { EntityStore } from '../../collection/entities';
import type { Task } from '../../model/task';
import { CreateForm, type CreateFormOptions } from '../widgets/task/create_form';
import { copyAttachments, type NewTask } from './drag_kinds';

export type AddTaskOptions = Omit<CreateFormOptions, 'entityManager' | 'modal' | 'value'>;

/** The create form between the cards of a list. Escape and the cross discard; a click beside it creates what was typed. */
export class AddTask extends View<{ 'event:submit': [task: Task] }> {
  readonly #form: CreateForm;
  #isFinishing = false;

  constructor({ name, discussionMessageId, ...options }: AddTaskOptions & NewTask & { entityManager: EntityStore }) {
    super();
    this.el.className = 'add-task-wrapper';
    this.el.toggleAttribute('data-holds-details', true);
    const successCallback = (task: Task): void => {
      options.successCallback?.(task);
      copyAttachments(options.entityManager, discussionMessageId, task);
    };
    this.#form = this.addView('add-task-form', new CreateForm({ ...options, value: name, successCallback }));
    this.el.append(this.#form.el);
    this.listenTo(this.#form, 'event:cancel', () => this.trigger('view:closed'));
    this.listenTo(this.#form, 'event:submit', (task) => this.#isFinishing || this.trigger('event:submit', task));

    // By the press: selecting text may end beside the form, and a press that closes one of its pickers means no more.
    let isBeside = false;
    const onPress = (event: PointerEvent): void => {
      const isInDialog = event.target instanceof Element && event.target.closest('.modal-backdrop') !== null;
      isBeside = !isInside(event, this.el) && !isInDialog && !this.#form.hasOpenPicker;
    };
    this.listenToDom(window, 'pointerdown', onPress, { capture: true });
    // After whatever was clicked: a tick first makes sure that its list stands still.
    const onClick = ({ detail }: MouseEvent): void => {
      if (isBeside && detail > 0) this.after(0, () => this.finish(), 'run');
    };
    this.listenToDom(window, 'click', onClick, { capture: true });
  }

  override render(): this {
    this.#form.render();
    return this;
  }

  focus(): void {
    this.#form.focusNameInput();
    this.el.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  /** Ends without a further form. A name that can't become a task waits in the next one. */
  finish(): void {
    this.#isFinishing = true;
    if (this.#form.name) this.#form.onSubmitForm();
    this.trigger('view:closed');
  }
}
