import type { Environment } from './work';

const last = new WeakMap<Environment, { ms: number; count: number }>();
const maxCount = 0xfff;

/** An id that is greater as text than all that were drawn before it: the history is sorted and paged by it. */
export function timeId(environment: Environment, now: string): string {
  const ms = Date.parse(now);
  let next = { ms, count: 0 };
  const held = last.get(environment);
  if (held && held.ms >= ms) {
    next = held.count < maxCount ? { ms: held.ms, count: held.count + 1 } : { ms: held.ms + 1, count: 0 };
  }
  last.set(environment, next);
  const time = next.ms.toString(16).padStart(12, '0');
  const count = next.count.toString(16).padStart(3, '0');
  return `${time.slice(0, 8)}-${time.slice(8)}-7${count}${environment.newId().toLowerCase().slice(18)}`;
}
