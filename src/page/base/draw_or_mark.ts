import { i18n } from '../../shared/i18n/current';
import { reportFailure } from './error_reporting/error_reporting';

const reported = new WeakSet<object>();

/**
 * Draws one card, branch or element among many. Should its record be beyond drawing, a mark takes its place and the others are
 * shown: it can still be selected and deleted.
 */
export function drawOrMark<T>(thing: { readonly id: string }, draw: () => T, mark: (text: string) => T): T {
  try {
    return draw();
  } catch (error) {
    if (!reported.has(thing)) reportFailure(`${thing.id} could not be drawn`, error);
    reported.add(thing);
    return mark(i18n.getSingular("This can't be shown"));
  }
}
