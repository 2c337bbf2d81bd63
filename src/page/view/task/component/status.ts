/*
 * Lets a task's percentage be set with a range input, flanked in the panel layout by two status
 * buttons. A press or a slide by hand takes the slider in hand, which keeps redraws from putting
 * the stored percentage back over it. The end of the slide starts a short delay, and then the
 * slider is released and the value to store is decided. A new press within that delay drops the
 * waiting write, so quick slides in a row end in one update.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import type { Status } from '../../../../shared/protocol/fields/task';
import { settle } from '../../../base/halvoran/settle';
import { slot } from '../../../base/halvoran/slot';
import { RangeSlider } from '../../../kit/range_slider';
import { GetStatusColors } from '../../../model/task_labels';
import { drawTool } from '../../common/tool_button';
import { type Layout, type TaskContext, warnReadOnly } from '../context';
import { drawProperty, TaskField } from './field';

/**
 * Both the slider's step and the percentage stored when a task at zero that waits to begin is
 * pressed without a slide.
 */
const statusIncrement = 5;
const writeDelayMs = 100;

/** The progress slider. In the panel, which has no list of statuses, it stands between "on hold" and "complete". */
export class TaskProgress extends TaskField {
  readonly #slider = new RangeSlider(
    Object.assign(document.createElement('input'), { min: '0', max: '100', step: String(statusIncrement) }),
  );
  /** From the press until the value is written: what arrives from elsewhere meanwhile leaves the handle alone. */
  #isInHand = false;
  /**
   * Tells a slide from a bare press: it picks what the label shows and which value #write stores.
   */
  #hasMoved = false;
  #dropWrite: (() => void) | undefined;

  constructor(
    context: TaskContext,
    private readonly layout: Layout,
  ) {
    super(context, 'task-progress');
    const slider = this.#slider;
    slider.input.ariaLabel = i18n.getSingular('Progress');
    // Only the main button on an enabled input counts. #write alone clears #isInHand, so a press
    // that starts no slide must not set it.
    this.listenToDom(slider.input, 'pointerdown', ({ button }) => !button && !slider.input.disabled && this.#take());
    this.listenTo(slider, 'slide', ({ isByHand }) => {
      if (!isByHand) return;
      this.#take();
      this.#hasMoved = true;
      this.render();
    });
    this.listenTo(slider, 'slideEnd', ({ value }) => {
      // Each slide's end replaces the write still waiting, so the delay runs from the last one.
      this.#dropWrite?.();
      this.#dropWrite = this.after(writeDelayMs, () => this.#write(value), 'run');
    });
    this.own(() => slider.destroy());
  }

  override render(): this {
    this.#slider.input.disabled = !this.#canEdit;
    if (!this.#isInHand) this.#slider.setValue(this.context.task.get('percentComplete'));
    return super.render();
  }

  protected override template(): TemplateResult | typeof nothing {
    const { task, entityManager } = this.context;
    const isPanel = this.layout === 'panel';
    // While the slider is in hand it stays drawn, even if the task is completed elsewhere
    // meanwhile. Otherwise a completed task has no slider in either layout, and an archived one
    // keeps it in the panel alone.
    if (!this.#isInHand && (task.isCompleted() || (task.isArchived() && !isPanel))) return nothing;
    const drawButton = (status: Status, icon: string, label: string): unknown =>
      isPanel
        ? drawTool(icon, label, () => this.#canEdit && settle(() => task.updateStatus(entityManager, status)), {
            isPressed: task.get('status') === status,
            className: this.#canEdit ? 'small' : 'small disabled',
          })
        : nothing;
    const colours = GetStatusColors(task.get('status'));
    const byStatus = {
      '--hue': colours.progressBackgroundColor,
      '--hue-mark': colours.progressBorderColor,
      '--hue-line': 'var(--line)',
    };
    return drawProperty(
      'progress',
      i18n.getSingular('Progress'),
      html`<div
        class="progress-line"
        style=${styleMap(isPanel ? {} : byStatus)}
        @click=${() => this.#canEdit || this.#refuse()}
      >
        ${drawButton('ON_HOLD', 'on-hold', i18n.getSingular('On Hold'))}${slot(this.#slider.input)}
        <span class="label numbers">${this.#hasMoved ? this.#slider.value : task.get('percentComplete')}%</span>
        ${drawButton('COMPLETED', 'done', i18n.getSingular('Complete'))}
      </div>`,
    );
  }

  get #canEdit(): boolean {
    return this.context.can('task/update/status');
  }

  /**
   * Reached by a click on the line without the right to change the status, which governs the
   * percentage too.
   */
  #refuse(): void {
    if (this.context.isReadOnly) warnReadOnly();
    else this.context.ask('task/update/status');
  }

  #take(): void {
    this.#isInHand = true;
    this.#dropWrite?.();
  }

  #write(slid: number): void {
    const { task, entityManager } = this.context;
    const stored = task.get('percentComplete');
    const hasMoved = this.#hasMoved;
    // Released before the checks below, so that a write that is turned down still lets the redraw
    // put the handle back to the stored value.
    this.#isInHand = this.#hasMoved = false;
    this.requestRender();
    if (!this.#canEdit || task.isDeleted() || (hasMoved && !slid && !stored)) return;
    // A press that moves nothing says that work has begun, or goes on.
    const isWaiting = task.isNotStarted() || task.isOnHold();
    // A slide to 35 stores 35. A bare press stores 40 again if 40 was there; at 0 it stores 5 for
    // a task not started or on hold, and 0 for any other.
    const value = hasMoved ? slid : stored || (isWaiting ? statusIncrement : 0);
    settle(() => task.updatePercentComplete(entityManager, value));
  }
}
