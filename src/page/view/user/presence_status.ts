import type { Dayjs } from 'dayjs';
import { updatePatch } from '../../../shared/derive/change';
import type { PresenceClearType, PresenceStatusType } from '../../../shared/protocol/fields/user';
import type { Patch } from '../../../shared/protocol/patch';
import type { User } from '../../model/user';

export interface PresenceDraft {
  type: PresenceStatusType;
  text: string;
  clearType: PresenceClearType;
  /** Where it has been chosen or stored already. */
  clearAt: string | null;
}

export const noStatus: PresenceDraft = { type: 'ONLINE', text: '', clearType: 'NEVER', clearAt: null };

export const presenceOf = ({ attributes }: User): PresenceDraft => ({
  type: attributes.presenceStatusType || 'ONLINE',
  text: attributes.presenceStatusText ?? '',
  clearType: attributes.presenceStatusClearType || 'NEVER',
  clearAt: attributes.presenceStatusClearAt ?? null,
});

/** In an hour, at the next five minutes. */
export function generateDefaultCustomStatusClearAt(now: Dayjs): Dayjs {
  const later = now.add(1, 'hour');
  return later.add((5 - (later.minute() % 5)) % 5, 'minute');
}

/** Not by setting them to 0: in the hour that comes twice when the clocks go back, that would lead into the first one. */
const withoutSeconds = (time: Dayjs): Dayjs => time.subtract(time.second(), 'second');

function clearTimeOf(clearType: PresenceClearType, now: Dayjs): Dayjs | undefined {
  if (clearType === 'HALF_HOUR') return withoutSeconds(now.add(30, 'minute'));
  if (clearType === 'ONE_HOUR') return withoutSeconds(now.add(1, 'hour'));
  if (clearType === 'TODAY') return now.endOf('day');
  return clearType === 'THIS_WEEK' ? now.add((7 - now.day()) % 7, 'day').endOf('day') : undefined;
}

/** One patch for each field that differs. */
export function presencePatches(stored: PresenceDraft, wanted: PresenceDraft, now: Dayjs): Patch[] {
  const clearAt = wanted.clearAt ?? clearTimeOf(wanted.clearType, now)?.toISOString() ?? null;
  const fields = [
    ['presenceStatusType', stored.type, wanted.type],
    ['presenceStatusText', stored.text, wanted.text],
    ['presenceStatusClearType', stored.clearType, wanted.clearType],
    ['presenceStatusClearAt', stored.clearAt, clearAt],
  ] as const;
  return fields.flatMap(([name, before, after]) => (before === after ? [] : [updatePatch(name, after)]));
}
