/*
 * Shows a task's name as a heading that can be edited in place. One editor lives as long as the
 * view and is slotted into each drawing, and its save event is the only way a new name reaches the
 * task. Without the right to rename, plain text is drawn instead, unless the editor is already
 * open.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { Events } from '../../../base/halvoran/events';
import { slot } from '../../../base/halvoran/slot';
import { drawLongText } from '../../../base/text/draw_html';
import { InlineEdit } from '../../../kit/inline_edit';
import type { TaskContext } from '../context';
import { oneLine, TaskField } from './field';

/** The task's name, edited where it stands. What is being typed is saved when the details go. */
export class TaskTitle extends TaskField {
  readonly #editor = new InlineEdit(document.createElement('div'), {
    placeholder: i18n.getSingular('Unnamed task'),
    label: i18n.getSingular('Task name'),
    opensOnClick: true,
    onBlur: 'ignore',
    hasButtons: true,
    isMultiline: true,
    validate: (text) => (text ? undefined : i18n.getSingular('Task title cannot be empty')),
  });

  constructor(context: TaskContext) {
    super(context, 'task-title');
    Object.assign(this.el, { role: 'heading', ariaLevel: '2' });
    const editor = this.#editor;
    editor.on('save', (text) => {
      const name = oneLine(text);
      // The comparison comes first, so saving an unchanged name neither asks for the right nor
      // shows a warning.
      if (name !== context.task.getName() && context.ask('task/update/name'))
        context.edit(new PatchBuilder().update('name', name), 'Edit Name');
    });
    // The template depends on whether the editor is open, for the hint and for the choice of plain
    // text.
    editor.on('shown', () => this.requestRender()).on('hidden', () => this.requestRender());
    this.listenTo(Events, 'app:closing', () => editor.submit());
    this.own(() => {
      // Must come before destroy, because the submit is what hands the typed name to the save
      // handler.
      editor.submit();
      editor.destroy();
    });
  }

  protected override template(): TemplateResult {
    const editor = this.#editor;
    const name = this.context.task.getName();
    editor.setValue(name);
    // If the right is lost during editing, the open editor stays with its text, and the save
    // handler then tells the user.
    if (!editor.isOpen && !this.context.can('task/update/name'))
      return html`<p dir="auto">${drawLongText(name || i18n.getSingular('Unnamed task'))}</p>`;
    return html`<div title=${editor.isOpen ? nothing : i18n.getSingular('Edit the task name')}>
      ${slot(editor.el)}
    </div>`;
  }
}
