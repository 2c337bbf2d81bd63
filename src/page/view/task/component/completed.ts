import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { getFormattedDateShort } from '../../../base/date/util';
import { settle } from '../../../base/halvoran/settle';
import { pluralMarkup, singularMarkup } from '../../../base/i18n/markup';
import { shorten } from '../../../base/text/clip';
import { prettyJoin } from '../../../base/text/util';
import { drawFace } from '../../avatar/face_template';
import { rainConfetti } from '../../widgets/task/confetti';
import type { User } from '../../../model/user';
import type { Layout, TaskContext } from '../context';
import { drawAction, drawName, TaskField } from './field';
import { drawCongratulators, drawPartyPopper, drawSayCongrats, findCongratulators } from './say_congrats_button';

const mostFaces = 16;

/** Who completed the task and who congratulated. Those who did the work get confetti, once. */
export class TaskCompleted extends TaskField {
  #stopConfetti: (() => void) | undefined;

  constructor(
    context: TaskContext,
    private readonly layout: Layout,
  ) {
    super(context, 'task-completed');
    this.own(() => this.#stopConfetti?.());
  }

  override render(): this {
    if (!this.context.task.isCompleted()) this.#stopConfetti?.();
    // By then the details have slid into their place.
    else if (this.#isConfettiDue) this.after(350, () => this.#celebrate());
    return super.render();
  }

  protected override template(): TemplateResult | typeof nothing {
    const { context, layout } = this;
    const { task, entityManager } = context;
    const { completedBy, completedAt } = task.attributes;
    if (!task.isCompleted() || (!completedBy && layout === 'sidebar')) return nothing;
    const name =
      entityManager.getCollection('USER').get(completedBy)?.getDisplayName() ?? i18n.getSingular('an unknown user');
    const values = {
      completedBy: html`<strong>${drawName(name)}</strong>`,
      completedAt: completedAt ? getFormattedDateShort(completedAt) : '',
    };
    const archive = (): unknown =>
      context.ask('task/update/status') && context.edit(new PatchBuilder().update('status', 'ARCHIVED'));
    const reopen = (): void => settle(() => task.reopen(entityManager));
    const line =
      layout === 'sidebar'
        ? singularMarkup('Completed by {{completedBy}} - {{completedAt}}', values)
        : html`<strong>${i18n.getSingular('Task completed!')}</strong
            ><br />${completedBy ? singularMarkup('{{completedBy}} - {{completedAt}}', values) : nothing}`;
    const action =
      layout === 'sidebar'
        ? drawAction('archive', i18n.getSingular('Archive task'), archive)
        : drawAction('undo', i18n.getSingular('Uncomplete'), reopen);
    return html`<div class="completed-banner">
      <i class="icon-done"></i>
      <p>${line}</p>
      ${layout === 'panel' ? drawCongratulationsFrom(context) : nothing}
      <div class="actions">${drawSayCongrats(context)}${context.can('task/update/status') ? action : nothing}</div>
    </div>`;
  }

  get #isConfettiDue(): boolean {
    const { task, userId } = this.context;
    const { congrats, congratsSeen } = task.attributes;
    return (
      task.isCompleted() &&
      !congratsSeen[userId] &&
      task.getCompleterIds().includes(userId) &&
      congrats.some((entry) => entry.userId !== userId)
    );
  }

  #celebrate(): void {
    const { entityManager, task, userId } = this.context;
    // Without the right to note it, it would play at every visit.
    if (!this.#isConfettiDue || !this.context.can('task/update/congratsSeen')) return;
    const patches = new PatchBuilder().updateByKey('congratsSeen', userId, undefined, true).getPatches();
    entityManager.updateEntity({ entity: task, patches });
    this.#stopConfetti?.();
    this.#stopConfetti = rainConfetti(this.el.closest('.task-sidebar-tab-content, .task-details-body') ?? this.el);
  }
}

const nameOf = ({ userId }: TaskContext, user: User): string =>
  user.id === userId ? i18n.getSingular('you') : user.getDisplayName();

const joinNames = (context: TaskContext, users: readonly User[]): string =>
  prettyJoin(users.map((user) => shorten(nameOf(context, user))));

function drawFaces(context: TaskContext, users: readonly User[]): TemplateResult {
  const shown = users.length > mostFaces ? mostFaces - 1 : users.length;
  const rest = users.slice(shown);
  return html`<span class="avatar-group">
    ${users.slice(0, shown).map((user) => drawFace(user, { size: 24 }))}
    ${rest.length ? html`<span class="avatar s more" title=${joinNames(context, rest)}>+${rest.length}</span>` : nothing}
  </span>`;
}

function drawCongratulationsFrom(context: TaskContext): unknown {
  const users = findCongratulators(context);
  const [first] = users;
  if (!first) return nothing;
  const userName = html`<strong>${drawName(nameOf(context, first))}</strong>`;
  const count = users.length - 1;
  const text = count
    ? pluralMarkup(
        'Congratulations from {{userName}} and 1 other',
        'Congratulations from {{userName}} and {{count}} others',
        { userName, count },
      )
    : singularMarkup('<strong>Congratulations</strong> from {{userName}}', { userName });
  return html`${drawPartyPopper()}
    <p title=${count ? joinNames(context, users) : nothing}>${text}</p>
    ${drawFaces(context, users)}`;
}

/** The card above the status of a completed task in the sidebar; nothing until somebody has congratulated. */
export function drawCongratulations(context: TaskContext): unknown {
  const users = findCongratulators(context);
  if (!context.task.isCompleted() || !users.length) return nothing;
  return html`<div class="completed-banner congratulations">
    ${drawPartyPopper()}
    <div><strong>${i18n.getSingular('Congratulations!')}</strong>${drawCongratulators(context)}</div>
    ${drawFaces(context, users)}
  </div>`;
}
