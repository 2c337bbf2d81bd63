import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { Importances, Sizes, Urgencies } from '../../../../shared/protocol/fields/task';
import { settle } from '../../../base/halvoran/settle';
import {
  ImportanceColors,
  ImportanceLabels,
  SizeLabels,
  UrgencyColors,
  UrgencyLabels,
} from '../../../model/task_labels';
import { drawZonePicker } from '../../widgets/task/planner_picker';
import type { TaskContext } from '../context';
import { drawProperty } from './field';

interface Levels<L extends string> {
  attribute: 'urgency' | 'importance' | 'size';
  levels: readonly L[];
  labels: Readonly<Record<L, string>>;
  /** The colour that marks a level while it is the task's. */
  colourOf?: (level: L) => string | undefined;
  write: (level: L) => void;
}

function drawLevels<L extends string>(
  context: TaskContext,
  { attribute, levels, labels, colourOf, write }: Levels<L>,
): TemplateResult {
  const right = `task/update/${attribute}` as const;
  const canEdit = context.can(right);
  return html`<div class="segmented">
    ${levels.map((level) => {
      const isActive = context.task.get(attribute) === level;
      const colour = isActive && level !== 'NORMAL' && colourOf?.(level);
      return html`<button
        type="button"
        class=${classMap({ active: isActive, disabled: !canEdit })}
        aria-pressed=${isActive}
        aria-disabled=${!canEdit}
        @click=${() => context.ask(right) && settle(() => write(level))}
      >
        ${colour ? html`<span class="badge dot" style=${styleMap({ background: `#${colour}` })}></span>` : nothing}${labels[level]}
      </button>`;
    })}
  </div>`;
}

export const drawUrgency = (context: TaskContext): TemplateResult =>
  drawProperty(
    'urgent',
    i18n.getSingular('Urgency'),
    drawLevels(context, {
      attribute: 'urgency',
      levels: Object.values(Urgencies),
      labels: UrgencyLabels,
      colourOf: (level) => UrgencyColors[level].fill,
      write: (level) => context.task.updateUrgency(context.entityManager, level),
    }),
  );

export const drawImportance = (context: TaskContext): TemplateResult =>
  drawProperty(
    'important',
    i18n.getSingular('Importance'),
    drawLevels(context, {
      attribute: 'importance',
      levels: Object.values(Importances),
      labels: ImportanceLabels,
      colourOf: (level) => ImportanceColors[level].fill,
      write: (level) => context.task.updateImportance(context.entityManager, level),
    }),
  );

export const drawEffort = (context: TaskContext): TemplateResult =>
  drawProperty(
    'effort',
    i18n.getSingular('Effort'),
    drawLevels(context, {
      attribute: 'size',
      levels: Object.values(Sizes),
      labels: SizeLabels,
      write: (level) => context.task.updateSize(context.entityManager, level),
    }),
  );

export const drawPlanner = (context: TaskContext): TemplateResult =>
  drawProperty('planner', i18n.getSingular('My Planner'), drawZonePicker(context));
