import type { Capability, StatusAnswer } from '../../shared/protocol/routes';
import { Events } from './halvoran/events';

const storageKey = 'serviceAbilities';

/** What the service said last, which holds offline too. Nothing is offered before it has ever answered. */
function readAbilities(): readonly unknown[] | 'all' {
  const stored = globalThis.localStorage?.getItem(storageKey) ?? '';
  return stored === 'all' ? stored : stored.split(' ');
}

/** Whether the service can do this. What needs an ability that it lacks is not offered. */
export function hasAbility(ability: Capability): boolean {
  const abilities = readAbilities();
  return abilities === 'all' || abilities.includes(ability);
}

/** A service that sends no list has all. */
export function takeAbilities({ capabilities }: Pick<StatusAnswer, 'capabilities'>): void {
  const stored = capabilities?.join(' ') ?? 'all';
  if (localStorage.getItem(storageKey) === stored) return;
  localStorage.setItem(storageKey, stored);
  Events.trigger('abilities:changed');
}
