/*
 * Runs `decideStart` over a table of stored values and registration answers and compares the whole
 * road that comes back. Most rows take one complete stored state and change just what the row is
 * about, so the expected road shows the effect of that change. Neither a store nor the service
 * takes part, since the function works from its arguments alone.
 */
import { expect, it } from 'vitest';
import { decideStart, type Registration, type StartRoad, type StoredStart } from './decide_start';

/**
 * The part in brackets is the edition: a stored '2.0' still matches this version once the edition
 * is taken off, while '1.9 (3)' does not.
 */
const version = '2.0 (3)';
const whole: StoredStart = {
  authUserId: 'u1',
  channelId: 'c1',
  sequenceNumber: 40,
  lastSuccessfulInitVersion: version,
  dbUpdateInProgress: false,
  fullLoadNeeded: false,
};
/** Of the first edition, which had no number. */
const earlier = { ...whole, lastSuccessfulInitVersion: '2.0' };
/**
 * 90 differs from the stored 40 so that a row tells which number was taken: the stored one wins,
 * and 90 is expected only where none is stored.
 */
const registered: Registration = { kind: 'registered', channelId: 'c1', sequenceNumber: 90 };
const failed: Registration = { kind: 'failed' };
const local: StartRoad = { kind: 'local', channelId: 'c1', sequenceNumber: 40, isFullLoadNeeded: false };
const full: StartRoad = { kind: 'full', channelId: 'c1', sequenceNumber: 40 };
/**
 * Leaves out `isFullLoadNeeded`, so each offline row has to state it; `as const` keeps `kind` a
 * literal that still fits `StartRoad` after the spread.
 */
const offline = { kind: 'offline', channelId: 'c1', sequenceNumber: 40 } as const;

/**
 * With no number stored, the stores can't be shown, and `sequenceNumber ?? 90` gives a full load
 * with 90. A stored 0 passes both the `typeof` test and `??`, so that row stays local with 0.
 */
const cases: [what: string, stored: StoredStart, answer: Registration, road: StartRoad][] = [
  ['everything fits', whole, registered, local],
  ['the last number taken was 0', { ...whole, sequenceNumber: 0 }, registered, { ...local, sequenceNumber: 0 }],
  ['nothing was ever stored', {}, registered, { ...full, sequenceNumber: 90 }],
  ['the service gives another channel', whole, { ...registered, channelId: 'c2' }, { ...full, channelId: 'c2' }],
  ['nobody owns the stores', { ...whole, authUserId: undefined }, registered, full],
  ['no number is stored', { ...whole, sequenceNumber: undefined }, registered, { ...full, sequenceNumber: 90 }],
  ['the program is of another version', { ...whole, lastSuccessfulInitVersion: '1.9 (3)' }, registered, full],
  ['only the edition is another', earlier, registered, { ...local, isFullLoadNeeded: true }],
  [
    'the load that another edition asks for was interrupted',
    { ...earlier, fullLoadNeeded: true },
    registered,
    { ...local, isFullLoadNeeded: true },
  ],
  ['a write was interrupted under another edition', { ...earlier, dbUpdateInProgress: true }, registered, full],
  ['a write was interrupted', { ...whole, dbUpdateInProgress: true }, registered, full],
  ['a load is owed', { ...whole, fullLoadNeeded: true }, registered, full],
  ['nothing answers', whole, failed, { ...offline, isFullLoadNeeded: false }],
  [
    'nothing answers and a load is owed',
    { ...whole, fullLoadNeeded: true },
    failed,
    { ...offline, isFullLoadNeeded: true },
  ],
  [
    'nothing answers after an interrupted write',
    { ...whole, dbUpdateInProgress: true },
    failed,
    { ...offline, isFullLoadNeeded: true },
  ],
  ['nothing answers before the first load', { channelId: 'c1', sequenceNumber: 9 }, failed, { kind: 'unreachable' }],
  ['nothing answers and nothing is stored', {}, failed, { kind: 'signOut' }],
  ['this version is too old', whole, { kind: 'tooOld' }, { kind: 'tooOld' }],
  ['the token counts no more', whole, { kind: 'unauthorised' }, { kind: 'unauthorised' }],
];

// Vitest spreads each tuple over the parameters and puts its first element in place of `%s`.
it.each(cases)('%s', (_, stored, answer, road) => {
  expect(decideStart(stored, answer, version)).toEqual(road);
});
