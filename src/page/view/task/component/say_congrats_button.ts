import { html, nothing } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { toImage } from '../../../base/emoji/convert';
import { pluralMarkup, singularMarkup } from '../../../base/i18n/markup';
import { shorten } from '../../../base/text/clip';
import { drawHtml } from '../../../base/text/draw_html';
import { prettyJoin } from '../../../base/text/util';
import type { User } from '../../../model/user';
import { burstConfetti } from '../../widgets/task/confetti';
import type { TaskContext } from '../context';
import { drawName, withButton } from './field';

export interface SayCongratsOptions {
  /** With the line that says who did. */
  showCongratulators?: boolean;
  onClick?: () => void;
}

/** Those who are known here, in the order in which they congratulated. */
export const findCongratulators = (context: TaskContext): User[] =>
  context.findUsers(context.task.get('congrats').map(({ userId }) => userId));

export const drawPartyPopper = (): unknown => drawHtml(toImage('🎉', false));

/** Nothing unless the task is completed. Its host draws it again when the task changes. */
export function drawSayCongrats(
  context: TaskContext,
  { showCongratulators, onClick }: SayCongratsOptions = {},
): unknown {
  if (!context.task.isCompleted()) return nothing;
  return html`${drawInvitation(context, onClick)}${showCongratulators ? drawCongratulators(context) : nothing}`;
}

function drawInvitation(context: TaskContext, onClick: (() => void) | undefined): unknown {
  const { task, entityManager, userId } = context;
  const hasCongratulated = task.get('congrats').some((entry) => entry.userId === userId);
  if (hasCongratulated || !context.can('task/update/congrats/add')) return nothing;
  if (task.getCompleterIds().every((id) => id === userId)) return nothing;
  const names = context
    .findUsers(task.getCompleterIds())
    .sort((a, b) => Number(a.id === userId) - Number(b.id === userId))
    .map((user) => (user.id === userId ? i18n.getSingular('yourself') : shorten(user.getDisplayName())));
  const [name] = names;
  if (name === undefined) return nothing;
  const count = names.length - 1;
  const congratulate = (button: HTMLElement): void => {
    burstConfetti(button);
    task.addCongrats(entityManager);
    onClick?.();
  };
  return html`<button
    type="button"
    class="btn small say-congrats"
    title=${count > 1 ? prettyJoin(names) : nothing}
    @click=${withButton(congratulate)}
  >
    ${drawPartyPopper()}<span class="clip"
      >${
        count > 1
          ? i18n.getPlural('Say congrats to {{name}} and 1 other', 'Say congrats to {{name}} and {{count}} others', {
              name,
              count,
            })
          : i18n.getSingular('Say congrats to {{name}}', { name: prettyJoin(names) })
      }</span
    >
  </button>`;
}

export function drawCongratulators(context: TaskContext): unknown {
  const { userId } = context;
  const [first, ...others] = findCongratulators(context)
    .sort((a, b) => Number(b.id === userId) - Number(a.id === userId))
    .map((user) => (user.id === userId ? i18n.getSingular('You') : user.getDisplayName()));
  if (first === undefined) return nothing;
  const firstCongratulatorName = drawName(first);
  const text = others.length
    ? pluralMarkup(
        "<strong>{{firstCongratulatorName}}</strong> and <strong title='{{congratulatorNames}}'>1 other</strong> said congrats",
        "<strong>{{firstCongratulatorName}}</strong> and <strong title='{{congratulatorNames}}'> {{count}} others</strong> said congrats",
        {
          firstCongratulatorName,
          congratulatorNames: prettyJoin(others.map((name) => shorten(name))),
          count: others.length,
        },
      )
    : singularMarkup('<strong>{{firstCongratulatorName}}</strong> said congrats', { firstCongratulatorName });
  return html`<p class="congratulators">${text}</p>`;
}
