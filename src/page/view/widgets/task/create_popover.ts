import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { EntityStore } from '../../../collection/entities';
import { FormPopover, type FormPopoverOptions } from '../form_popover';
import { hueOf, setHue } from './common/group_tree';
import { ConditionalCreateForm } from './conditional_create_form';
import { CreateForm, type CreateFormOptions } from './create_form';

export interface TaskCreateOptions extends Omit<CreateFormOptions, 'entityManager' | 'modal'>, FormPopoverOptions {
  formType?: 'conditional' | undefined;
  /** It was opened by a button and not at a place for one task: it stays for the next ones, as the form in a list does. */
  goesOn?: boolean | undefined;
}

/** A create form that floats over the screen, in the colour of its category. */
export class CreatePopover extends FormPopover {
  protected override readonly popoverClass = 'create-popover create-task-popover';
  protected override readonly label = i18n.getSingular('New task');
  readonly form: CreateForm | ConditionalCreateForm;

  constructor(options: TaskCreateOptions & { entityManager: EntityStore }) {
    super(options);
    const Form = options.formType === 'conditional' ? ConditionalCreateForm : CreateForm;
    this.form = this.addView('create-task-form', new Form({ ...options, modal: this.el }));
    this.listenTo(this.form, 'event:cancel', () => this.hidePopover());
    this.listenTo(this.form, 'event:submit', () => (options.goesOn ? this.#goOn() : this.hidePopover()));
    this.listenTo(this.form, 'event:select-group', (groupId) => setHue(this.el, hueOf(options.entityManager, groupId)));
  }

  protected content(): TemplateResult {
    return html`${this.form.render().el}`;
  }

  protected override onShown(): void {
    this.form.focusNameInput();
  }

  #goOn(): void {
    this.form.setName('');
    this.form.focusNameInput();
  }

  /** What was typed is not lost: it becomes a task, or waits in the next form. */
  protected override onClickBeside(): void {
    if (this.form instanceof CreateForm && this.form.name) this.form.onSubmitForm();
    this.hidePopover();
  }
}
