import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import type { EventsOf } from '../../../base/halvoran/emitter';
import { type SubView, View } from '../../../base/halvoran/view';
import { shorten } from '../../../base/text/clip';
import { onOneLine } from '../../../base/text/util';
import type { TaskContext } from '../context';

// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
type NoEvents = {};

/** A part of a task's details that is drawn again whenever the task may look different. */
export class TaskField<X extends EventsOf<X> = NoEvents> extends View<X> {
  constructor(
    protected readonly context: TaskContext,
    className: string,
  ) {
    super();
    this.el.className = className;
    context.follow(this, () => this.requestRender());
  }

  /** Holds a sub-view and draws it for the first time. */
  protected hold<V extends SubView>(id: string, view: V): V {
    this.replaceView(id, view).render();
    return view;
  }
}

/** One line of the details: what it is at the left, its control at the right. */
export const drawProperty = (icon: string, name: string, value: unknown): TemplateResult =>
  html`<div class="task-property" role="group" aria-label=${name}>
    <span class="name" aria-hidden="true"><i class="icon-${icon}"></i><span class="clip">${name}</span></span>
    <div class="value">${value}</div>
  </div>`;

/** A click handler that gets its button, to open something beside it. */
export const withButton =
  (run: (button: HTMLElement) => unknown) =>
  ({ currentTarget }: Event): unknown =>
    currentTarget instanceof HTMLElement && run(currentTarget);

/** A value that opens its choices. One that can't be changed still takes the click, so that `run` can say why. */
export const drawValueButton = (
  content: unknown,
  run: (button: HTMLElement) => unknown,
  { isEnabled = true, isEmpty = false, className = '' } = {},
): TemplateResult =>
  html`<button
    type="button"
    class="value-button ${className} ${isEmpty ? 'placeholder' : ''} ${isEnabled ? '' : 'disabled'}"
    aria-haspopup="true"
    aria-disabled=${!isEnabled}
    @click=${withButton(run)}
  >
    ${content}${isEnabled ? html`<i class="icon-chevron-down"></i>` : nothing}
  </button>`;

export const drawAction = (
  icon: string,
  label: string,
  run: (button: HTMLElement) => unknown,
  className = 'btn-quiet',
): TemplateResult =>
  html`<button type="button" class="btn small ${className}" @click=${withButton(run)}>
    <i class="icon-${icon}"></i>${label}
  </button>`;

export const drawUploadProgress = (percent: number | undefined): unknown =>
  percent === undefined
    ? nothing
    : html`<span
        class="progress upload-progress"
        role="progressbar"
        aria-label=${i18n.getSingular('Uploading')}
        aria-valuenow=${Math.round(percent)}
        style=${styleMap({ '--value': `${percent}%` })}
        ><i></i
      ></span>`;

/** A name that has the whole of it as tooltip when it was cut. */
export function drawName(name: string, most = 30): TemplateResult {
  const shown = shorten(name, most);
  return html`<bdi title=${shown === name ? nothing : name}>${shown}</bdi>`;
}

/** What was typed or pasted as the name of something, on one line. */
export const oneLine = (text: string): string => onOneLine(text.trim());
