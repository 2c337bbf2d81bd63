import { type DataFaultKind, faultOf } from '../../../shared/data_faults';
import { Events } from '../../base/halvoran/events';

/** The local databases whose last write has failed, with the reason. */
const failing = new Map<string, DataFaultKind>();

/** Tells the person, through whoever hears the event, from the first write that fails until all have succeeded. */
export function noteWrite(name: string, error?: unknown): void {
  const before = [...failing.values()][0];
  const kind = error === undefined ? undefined : faultOf(error, name).kind;
  // A damaged file has begun anew by now, and takes the next write.
  if (kind && kind !== 'damaged') failing.set(name, kind);
  else failing.delete(name);
  const now = [...failing.values()][0];
  if (now !== before) Events.trigger('stores:failing', now);
}
