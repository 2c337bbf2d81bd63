/*
 * Checks models, emitters and collections together through one small kind of entity and a
 * collection of it with a single index. Several cases gather what the handlers hear in an array
 * and compare it whole, so the order of events counts as much as their values. A change goes from
 * `set` to the owning collections, then to the model's own handlers, and `settled` follows when
 * the outermost `settle` ends. The collection cases share three notes, of which only some
 * attributes are put back after each case.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { Collection } from './collection';
import { Emitter, onHandlerError } from './emitter';
import { keepRecord, Model } from './model';
import { settle } from './settle';

interface NoteFields {
  name: string;
  parentId: string | null;
  position: { x: number; y: number };
  tags: string[];
}
class Note extends Model<NoteFields, { opened: [by: string] }> {
  constructor(given: Partial<NoteFields & { _id: string }> = {}) {
    // The base constructor writes `_id` and the other common fields straight into the defaults, so
    // they have to be a new literal for each note.
    super('TASK', { name: '', parentId: null, position: { x: 0, y: 0 }, tags: [] }, given);
  }
}
/**
 * A parent of null gives the keys [null], which the index filters out, so a note without a parent
 * stands in no bucket. `reads` has to name whatever `keysOf` looks at, because `concerns` goes by
 * these names alone.
 */
const byParent = {
  parent: { reads: ['parentId'], keysOf: ({ parentId }: Readonly<NoteFields>) => [parentId] },
} as const;
class Notes extends Collection<Note> {
  protected override get indexRules() {
    return byParent;
  }
  filterByParentId(id: string): this {
    return this.result(this.indexed('parent', id));
  }
  filterByTag(tag: string): this {
    return this.filtered((note) => note.get('tags').includes(tag));
  }
  orderById(isDescending: boolean): this {
    return this.sorted(({ id }) => id, { isDescending });
  }
  orderByName(): this {
    // An empty name counts as a missing key and so comes last; as a text, '' would stand before
    // 'y'.
    return this.sorted((note) => note.get('name') || undefined);
  }
}
const ids = (notes: Iterable<Note>): string[] => [...notes].map(({ id }) => id);

describe('a model', () => {
  it('has the same attributes whether it copies its record or keeps it', () => {
    const position = { x: 5 } as NoteFields['position'];
    // `_id` and `createdAt` are given because the constructor would otherwise take a random id and
    // the present time, and two notes could not be compared as equal.
    const record = { _id: 'n1', createdAt: '2026-01-05T08:00:00.000Z', position, tags: ['home'], more: [{}] };
    const copying = new Note(record);
    expect(copying.get('tags')).not.toBe(record.tags);
    expect(keepRecord(() => new Note(structuredClone(record))).attributes).toEqual(copying.attributes);
    expect(keepRecord(() => new Note(record)).get('tags')).toBe(record.tags);
    // The permission to keep holds for one model: the constructor takes it back as soon as it has
    // read it, so this note copies again.
    expect(new Note(record).get('tags')).not.toBe(record.tags);
  });

  it('lays what is given over fresh defaults and keeps its own copy', () => {
    const given = { position: { x: 40 } as NoteFields['position'], tags: ['a'] };
    const note = new Note(given);
    given.tags.push('b');
    expect(note.attributes).toMatchObject({ position: { x: 40, y: 0 }, tags: ['a'], version: 1, deletedBy: null });
    expect(new Note().get('position')).toEqual({ x: 0, y: 0 });
  });

  it('tells each difference once, then the whole change, with the values from before', () => {
    const note = new Note({ name: 'a' });
    const told: unknown[] = [];
    note.on('change:name', (_, value) => told.push([note.previous('name'), value, note.changed()]));
    note.on('change:tags', () => told.push('tags'));
    note.on('change', () => told.push('change'));
    // The empty tag list equals the default by content, so it raises nothing and is missing from
    // `changed`, though it is another array.
    note.set({ name: 'b', tags: [], parentId: 'p' });
    expect(told).toEqual([['a', 'b', ['name', 'parentId']], 'change']);
  });

  it('keeps previous values right when a handler changes it again', () => {
    const note = new Note({ name: 'a', parentId: 'p' });
    const told: unknown[] = [];
    // The test for 'b' ends the recursion: the inner `set` calls this handler again, now with 'c'.
    note.on('change:name', (_, value) => value === 'b' && void note.set({ name: 'c' }));
    note.on('change:name', (_, value) => told.push([note.previous('name'), value]));
    note.on('change:parentId', () => told.push([note.previous('name'), note.previous('parentId')]));
    note.set({ name: 'b', parentId: 'q' });
    // The inner change is told first, from 'b' to 'c'. It also replaces the value in the outer
    // change's arguments, so the outer round goes on with 'c' while its previous name is still
    // 'a'. By the time `change:parentId` is told, the inner change is off the stack and 'a' and
    // 'p' are the previous values.
    expect(told).toEqual([
      ['b', 'c'],
      ['a', 'c'],
      ['a', 'p'],
    ]);
  });

  it('goes on when a handler fails, and tells of it once', () => {
    const report = vi.fn();
    const former = onHandlerError(report);
    const note = new Note();
    const heard = vi.fn();
    note.on('change:name', () => {
      throw new Error('no');
    });
    note.on('change:name', heard);
    note.set({ name: 'a' }).set({ name: 'b' });
    // Two sets make two failures and two reports, and the second handler hears both. `changed` is
    // empty again because a change is taken off when its telling ends.
    expect([heard.mock.calls.length, report.mock.calls.length, note.changed()]).toEqual([2, 2, []]);
    onHandlerError(former);
  });

  it('no longer calls who stopped listening, even when that happens while it speaks', () => {
    const note = new Note();
    const [closed, heard] = [{}, vi.fn()];
    // Only an owner is given, so whatever is registered under it goes; this handler has no owner
    // and stays.
    note.on('change:name', () => void note.off(undefined, undefined, closed));
    note.on('change:name', heard, closed);
    note.set({ name: 'a' });
    expect(heard).not.toHaveBeenCalled();
  });
});

it('an emitter tells once who asked for it once, and nobody who took that back', () => {
  const emitter = new Emitter<{ opened: [by: string] }>();
  // Raises the same event from inside its own handler: were it still registered while it runs, it
  // would be called with 'ann' as well.
  const [once, never] = [vi.fn(() => void emitter.trigger('opened', 'ann')), vi.fn()];
  emitter.once('opened', once).once('opened', never).off('opened', never).trigger('opened', 'maya');
  expect([once.mock.calls, never.mock.calls]).toEqual([[['maya']], []]);
});

describe('a collection', () => {
  const [a, b, c] = [new Note({ _id: 'a', name: 'z' }), new Note({ _id: 'b' }), new Note({ _id: 'c', name: 'y' })];
  // Names are not put back: after the case that deletes `a`, it is still called 'w'.
  afterEach(() => [a, b, c].forEach((note) => note.set({ parentId: null, deleted: false, tags: [] })));

  it('keeps the model that it holds for an id', () => {
    const notes = new Notes([a]);
    expect(notes.add(new Note({ _id: 'a' }))).toEqual([a]);
    expect(notes.length).toBe(1);
  });

  it('answers queries in its own order, also after silent moves between parents', () => {
    const notes = new Notes([a, b, c]);
    // `c` moves before `a`, so the answer a, c below can only be the order of the collection, not
    // that of the moves.
    for (const note of [c, a]) note.set({ parentId: 'p' }, { isSilent: true });
    expect(ids(notes.filterByParentId('p'))).toEqual(['a', 'c']);
    expect(ids(notes.orderByName())).toEqual(['c', 'a', 'b']);
    expect(ids(notes.orderByName().filterByParentId('p'))).toEqual(['c', 'a']);
    a.set({ parentId: null });
    expect(ids(notes.filterByParentId('p'))).toEqual(['c']);
  });

  it('breaks the ties of an order by the one before, by what stood there when it was asked', () => {
    const notes = new Notes(
      [a, b, c].map((note, place) => new Note({ _id: note.id, name: 'xyx'[place], tags: ['t'] })),
    );
    // By descending id the order is c, b, a; the names x, y, x then put c and a before b, with c
    // first by the earlier order. Were the keys read only after the renaming below, `a` would come
    // last.
    const result = notes.orderById(true).orderByName();
    notes.get('a')?.set({ name: 'zz' });
    expect(ids(result.filterByTag('t'))).toEqual(['c', 'a', 'b']);
    expect(result.length).toBe(3);
  });

  it('drops deleted models, while results keep theirs and hear nothing', () => {
    const notes = new Notes([a, b]);
    const result = notes.orderByName();
    const heard = vi.fn();
    result.on('change:name', heard);
    a.set({ deleted: true, name: 'w' });
    expect([ids(notes), ids(result), heard.mock.calls.length]).toEqual([['b'], ['a', 'b'], 0]);
  });

  it('speaks once for all that happens together, after every collection holds it', () => {
    const [notes, others] = [new Notes([a]), new Notes()];
    const told: unknown[] = [];
    notes.on('settled', ({ added, changed, removed }) => {
      told.push([ids(added), ids(changed), ids(removed), others.length]);
    });
    settle(() => {
      notes.add([b, c], 'load');
      a.set({ tags: ['x'] });
      // Added and deleted within one round, `c` shows up neither among the added nor among the
      // removed.
      c.set({ deleted: true });
      // An inner `settle` tells nothing at its end; the outer one does, which is why `others`
      // already counts 1 when `notes` speaks.
      settle(() => others.add(new Note()));
    });
    a.set({ tags: ['y'] });
    a.set({ tags: ['z'] }, { isSilent: true });
    expect(told).toEqual([
      [['b'], ['a'], [], 1],
      [[], ['a'], [], 1],
    ]);
  });

  it.each<[string, (notes: Notes) => unknown, unknown]>([
    ['an id', (notes) => notes.get('c')?.id, 'c'],
    ['the count', ({ length }) => length, 3],
    ['all', ids, ['a', 'b', 'c']],
    ['what lies under a parent', (notes) => ids(notes.filterByParentId('p')), ['c']],
    ['a place for another', (notes) => notes.add(new Note({ _id: 'c' }))[0] === c, true],
  ])('has those that follow as soon as somebody asks for %s, and says nothing of them', (_what, ask, answer) => {
    const notes = new Notes();
    const told = vi.fn();
    notes.on('settled', told).on('add', told);
    c.set({ parentId: 'p' });
    // The empty part in the middle must not pass for the end; that is the undefined which `shift`
    // gives once no parts are left.
    const parts = [[a], [], [b, c]];
    notes.follow(() => parts.shift());
    notes.takeFollowing();
    // `takeFollowing` has taken one part only; the question asked next has to bring in the rest,
    // since `c` is in the last one.
    expect(parts).toHaveLength(2);
    expect(ask(notes)).toEqual(answer);
    expect(notes.get('c')).toBe(c);
    expect(told).not.toHaveBeenCalled();
    // A model that came in silently is a full member afterwards: its next change is told.
    c.set({ tags: ['x'] });
    expect(told).toHaveBeenCalledOnce();
  });

  it('passes on the free events of its models', () => {
    const opened = vi.fn();
    new Notes([a]).on('opened', opened);
    a.trigger('opened', 'maya');
    expect(opened).toHaveBeenCalledWith('maya');
  });
});
