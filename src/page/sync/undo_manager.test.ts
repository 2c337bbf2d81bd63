import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { updatePatch } from '../../shared/derive/change';
import { changesAfterDeletion } from '../../shared/derive/paper_item';
import type { EntityKind } from '../../shared/protocol/kinds';
import { type Attributes, type Patch, patchedAttributes } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { Events } from '../base/halvoran/events';
import type { PaperItem } from '../model/paper_item';
import { answerOf, signUp, startRunningService } from './api/test_running_service';
import type { Service } from './api/service';
import { addAllCollections } from './entity_kinds';
import { EntityManager } from './entity_manager';
import { OutboundMessageManager } from './outbound_message_manager';
import { LocalStorage } from './storage/local_storage';
import { inversePatches } from './undo_manager_inverse';

const build = (fill: (builder: PatchBuilder) => unknown): Patch[] => {
  const builder = new PatchBuilder();
  fill(builder);
  return builder.getPatches();
};

describe('the inverse of a change', () => {
  const file = {
    addedBy: 'u1',
    addedAt: '2026',
    filename: 'Plan',
    filesize: 1,
    url: '',
    thumbnailUrl: null,
    type: 'UPLOAD',
  };
  const attributes: Attributes = {
    text: 'Oak',
    coverImage: null,
    levelWidths: { 1: 'SMALL' },
    categoryMembers: ['a', 'b'],
    attachments: [
      { _id: 'f1', filename: 'Old' },
      { _id: 'f2', filename: 'Other' },
    ],
    reactions: [{ addedBy: 'u1', emoji: 'heart', addedAt: '2026' }],
    linkedEntities: [{ entityId: 't1', entityType: 'TASK', listPosition: 5 }],
  };

  it.each<[string, Patch[]]>([
    ['a text', build((b) => b.update('text', 'Elm').update('text', 'Ash'))],
    ['a new attribute', build((b) => b.update('sticker', 'star'))],
    ['a field of a record that was not there', build((b) => b.updateObject('coverImage', 'rotation', 3))],
    [
      'a changed and a new key',
      build((b) =>
        b.updateByKey('levelWidths', '1', undefined, 'LARGE').updateByKey('levelWidths', '2', undefined, 'LARGE'),
      ),
    ],
    ['a removed key', build((b) => b.removeByKey('levelWidths', '1'))],
    ['a field of an element', build((b) => b.updateByObject('attachments', { _id: 'f1' }, 'filename', 'New'))],
    [
      'a field of an element without an id',
      build((b) => b.updateByObject('linkedEntities', { entityId: 't1' }, 'listPosition', 9)),
    ],
    ['a field of several elements', build((b) => b.updateByObject('attachments', {}, 'filename', 'New'))],
    ['an added element', build((b) => b.add('attachments', { ...file, _id: 'f3' }))],
    ['an added value, and one that was there', build((b) => b.add('categoryMembers', 'c').add('categoryMembers', 'a'))],
    [
      'a replaced element',
      build((b) => b.add('reactions', { addedBy: 'u1', emoji: 'heart', addedAt: '' }, { emoji: 'heart' })),
    ],
    ['a removed element', build((b) => b.removeByObject('attachments', { _id: 'f2' }))],
    ['a removed value', build((b) => b.removeByValue('categoryMembers', 'b'))],
    [
      'an element removed and added anew',
      build((b) => b.removeByObject('attachments', { _id: 'f2' }).add('attachments', { ...file, _id: 'f2' })),
    ],
    ['what was not there', build((b) => b.removeByObject('attachments', { _id: 'x' }).removeByKey('levelWidths', '7'))],
  ])('brings back %s', (_what, patches) => {
    const after = { ...attributes, ...patchedAttributes(attributes, patches) };
    const restored = { ...after, ...patchedAttributes(after, inversePatches(attributes, patches)) };
    expect(JSON.parse(JSON.stringify(restored))).toEqual(attributes);
  });

  it('adds no reaction twice that came back meanwhile', () => {
    const patches = build((b) => b.removeByObject('reactions', { addedBy: 'u1', emoji: 'heart' }));
    expect(patchedAttributes(attributes, inversePatches(attributes, patches))['reactions']).toHaveLength(1);
  });

  it('takes back from notes only what was written here', () => {
    const patches = build((b) => b.rewrite('text', 'Oak and ash', 'Oak'));
    const now = { text: 'Oak and ash, felled' };
    expect(patchedAttributes(now, inversePatches(attributes, patches))).toEqual({ text: 'Oak, felled' });
  });

  it('leaves what was said, with the files that came with it', () => {
    const comment = { ...file, _id: 'c', text: 'Yes', notifiedUsers: [], reactions: [], attachments: [] };
    const patches = build((b) => b.add('comments', comment).add('attachments', { ...file, _id: 'f3' }));
    expect(inversePatches(attributes, patches)).toEqual([]);
  });

  it('brings back no rights, and leaves a first place', () => {
    const patches = build((b) =>
      b.update('visibility', 'PUBLIC').removeByObject('members', { _id: 'm' }).update('relative', { x: 1, y: 2 }),
    );
    expect(inversePatches({ visibility: 'PRIVATE', members: [{ _id: 'm' }], relative: null }, patches)).toEqual([]);
  });
});

describe('undo and redo', () => {
  let service: Service;
  let close: () => void;
  let entityManager: EntityManager<Service>;
  let outbound: OutboundMessageManager;
  let number = 0;
  const states: { undo: boolean; redo: boolean }[] = [];

  beforeEach(async () => {
    for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
    ({ service, close } = await startRunningService());
    await signUp(service);
    const { api } = service;
    const registration = await answerOf(api.register.bind(api));
    if (registration.body?.sequenceNumber === undefined) throw new Error(`register: ${registration.status}`);
    number = registration.body.sequenceNumber;
    outbound = new OutboundMessageManager({ api });
    entityManager = new EntityManager({ service, storage: new LocalStorage(), outboundMessageManager: outbound });
    addAllCollections(entityManager);
    takeAlong();
    await outbound.setupDatabase();
    await entityManager.setupDatabases();
    const { body } = await answerOf(api.init.bind(api, {}));
    if (!body?.user) throw new Error('no user');
    entityManager.loadEntities({ data: body });
    entityManager.user = entityManager.getCollection('USER').get(body.user._id);
    outbound.setUser({ id: body.user._id });
    outbound.start();
    entityManager.undoManager.enable(null);
    states.length = 0;
    Events.on('undo_manager/undo_state', (state) => void states.push(state), states);
  });

  afterEach(() => {
    Events.off(undefined, undefined, states);
    entityManager.undoManager.destroy();
    outbound.destroy();
    close();
    vi.restoreAllMocks();
  });

  /** As a signed-in run does: what hangs on a branch goes with it, and the service is told what that was. */
  function takeAlong(): void {
    const items = entityManager.getCollection('PAPER_ITEM');
    items.on('remove', (item) => {
      if (!item.isDeleted() || !entityManager.isWithinOwnEdit) return;
      for (const { id, patches } of changesAfterDeletion(item.id, items.sourceOf(item.get('paperId'))).toReversed()) {
        const entity = items.get(id);
        if (entity) entityManager.updateEntity({ entity, patches, sendToServer: false });
      }
    });
  }

  /** Takes in what the service tells until it has answered every message. */
  async function settle(): Promise<void> {
    const until = Date.now() + 60_000;
    while (outbound.messageQueue.length) {
      // What waits for the next run of the queue goes at once.
      if (!outbound.isSyncing) outbound.syncMessages();
      const { status, body } = await answerOf(service.api.getMessages.bind(service.api, { start: number + 1 }));
      if (Date.now() > until) {
        const waiting = outbound.messageQueue.map(({ type, sent }) => `${type} ${sent ? 'sent' : 'unsent'}`);
        throw new Error(`Messages without a result (last answer ${status}): ${waiting.join(', ')}`);
      }
      for (const message of body?.messages ?? []) {
        number = message.sequenceNumber;
        if (message.type === 'SYNC_RESULTS') entityManager.finishMessages(message.data.results);
        else {
          const outcome = entityManager.applyServerMessage(message);
          if (outcome.kind === 'gap') throw new Error('A message was lost');
          if ('id' in outcome && !(await entityManager.reloadEntity(outcome.type, outcome.id)))
            throw new Error('The service did not answer');
        }
      }
    }
  }

  const run = (direction: 'undo' | 'redo'): Promise<void> =>
    new Promise((resolve) => {
      Events.once('undo_manager/undo_redo_end', resolve);
      entityManager.undoManager[direction]();
    });
  const add = (attributes: object): PaperItem =>
    entityManager.addEntity({ entityType: 'PAPER_ITEM', attributes: { type: 'node', paperId, ...attributes } });
  const remove = (entity: PaperItem): unknown =>
    entityManager.updateEntity({ entity, patches: build((b) => b.update('deleted', true)) });
  const namesHeld = (): string[] =>
    entityManager
      .getCollection('PAPER_ITEM')
      .models.map((item) => item.get('text'))
      .toSorted();
  async function namesAtService(): Promise<string[]> {
    const request = { entityType: 'PAPER' as EntityKind, entityId: paperId };
    const { body } = await answerOf(service.api.getEntity.bind(service.api, request));
    return (body?.paperItems ?? []).map(({ text }) => text).toSorted();
  }
  let paperId = '';

  it.each([
    ['with the answer of the service to each step', settle],
    ['before the service has answered anything', () => Promise.resolve()],
  ])('brings a deleted branch back with everything that went along, %s', async (_when, pause) => {
    paperId = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } }).id;
    const idea = add({ type: 'mainidea', text: 'idea' });
    const branch = add({ parentId: idea.id, text: 'branch' });
    const child = add({ parentId: branch.id, text: 'child' });
    const leaf = add({ parentId: child.id, text: 'leaf' });
    const other = add({ parentId: idea.id, text: 'other' });
    add({ type: 'relationship', sourceId: leaf.id, targetId: other.id, text: 'relationship' });
    add({ type: 'category', categoryMembers: [branch.id, leaf.id], text: 'emptied' });
    const mixed = add({ type: 'category', categoryMembers: [other.id, child.id], text: 'mixed' });
    const all = namesHeld();

    await pause();
    remove(branch);
    await pause();
    await run('undo');
    await pause();
    await run('redo');
    await settle();
    expect(namesHeld()).toEqual(['idea', 'mixed', 'other']);
    expect(await namesAtService()).toEqual(['idea', 'mixed', 'other']);
    expect(mixed.get('categoryMembers')).toEqual([other.id]);

    await run('undo');
    await settle();
    expect(namesHeld()).toEqual(all);
    expect(await namesAtService()).toEqual(all);
    expect(mixed.get('categoryMembers')).toEqual([other.id, child.id]);
    expect(entityManager.getCollection('PAPER_ITEM').get(leaf.id)).toBe(leaf);
  });

  it('takes several changes back as one step, and forgets what was undone after a new edit', async () => {
    paperId = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } }).id;
    const [a, b] = [add({ text: 'a' }), add({ text: 'b' })];
    const rename = (entity: PaperItem, text: string): unknown =>
      entityManager.updateEntity({ entity, patches: build((builder) => builder.update('text', text)) });
    entityManager.compound(() => {
      rename(a, 'a2');
      rename(b, 'b2');
    });
    await run('undo');
    expect([a.get('text'), b.get('text')]).toEqual(['a', 'b']);
    expect(states.at(-1)).toEqual({ undo: true, redo: true });
    rename(a, 'a3');
    expect(states.at(-1)).toEqual({ undo: true, redo: false });
    await settle();
    expect(await namesAtService()).toEqual(['a3', 'b']);
    // As on the way to another map: nothing may be undone there that nobody sees.
    entityManager.undoManager.disable();
    entityManager.undoManager.enable(null);
    expect(states.at(-1)).toEqual({ undo: false, redo: false });
  });

  it('says so when an element was deleted elsewhere, and keeps one that others have put something into', async () => {
    const { undoManager } = entityManager;
    const notify = vi.spyOn(undoManager, 'notifyUser').mockReturnValue();
    paperId = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } }).id;
    const parent = add({ text: 'parent' });
    entityManager.addEntity({
      entityType: 'PAPER_ITEM',
      attributes: { type: 'node', paperId, parentId: parent.id, text: 'remote' },
      sendToServer: false,
    });
    await run('undo');
    expect(notify).toHaveBeenLastCalledWith(expect.stringContaining('Child elements have been added remotely'));
    expect([namesHeld(), undoManager.hasRedo()]).toEqual([['parent', 'remote'], false]);

    const gone = add({ text: 'gone' });
    await settle();
    const data = { type: 'PAPER_ITEM' as const, id: gone.id, version: 2 };
    entityManager.applyServerMessage({
      _id: 's',
      type: 'DELETE_ENTITY',
      timestamp: '2026-01-01T00:00:00.000Z',
      sequenceNumber: number + 1,
      data,
    });
    await run('undo');
    expect(notify).toHaveBeenLastCalledWith(expect.stringContaining('The element was changed remotely'));
    expect(undoManager.hasRedo()).toBe(false);
  });

  it('leaves what its author may not delete, with its words', async () => {
    const notify = vi.spyOn(entityManager.undoManager, 'notifyUser').mockReturnValue();
    const paper = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } });
    paperId = paper.id;
    await settle();
    const rights = { paper: { value: 'YES' }, 'paper/paperItem/update/deleted': { value: 'NO' } } as const;
    const patches = [updatePatch('permissions', rights)];
    entityManager.updateEntity({ entity: paper, patches, undoable: false, sendToServer: false });
    entityManager.compound(() => {
      const entity = add({ text: '' });
      entityManager.updateEntity({ entity, patches: [updatePatch('text', 'Bench')] });
    });
    await run('undo');
    expect([namesHeld(), notify.mock.calls.length]).toEqual([['Bench'], 1]);
  });

  it('brings a branch back to the nearest one that somebody else has not deleted meanwhile, but no lost ties', async () => {
    paperId = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } }).id;
    const top = add({ text: 'top' });
    const parent = add({ parentId: top.id, text: 'parent', relative: { x: 100, y: 10 } });
    const branch = add({ parentId: parent.id, text: 'branch', relative: { x: 5, y: 5 } });
    const other = add({ text: 'other' });
    const leaf = add({ parentId: branch.id, text: 'leaf' });
    add({ type: 'relationship', sourceId: leaf.id, targetId: other.id, text: 'relationship' });
    const category = add({ type: 'category', categoryMembers: [other.id, leaf.id], text: 'category' });
    await settle();
    remove(branch);
    await settle();
    for (const entity of [parent, other]) {
      entityManager.updateEntity({ entity, patches: build((b) => b.update('deleted', true)), undoable: false });
    }
    await settle();
    await run('undo');
    expect(branch.attributes).toMatchObject({ parentId: top.id, relative: { x: 105, y: 15 } });
    await settle();
    expect(branch.attributes).toMatchObject({ parentId: top.id, relative: { x: 105, y: 15 } });
    const names = ['branch', 'category', 'leaf', 'top'];
    expect([namesHeld(), await namesAtService(), category.get('categoryMembers')]).toEqual([names, names, [leaf.id]]);
  });

  it('leaves alone what somebody else has moved since, with what it is measured from', async () => {
    paperId = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } }).id;
    const [first, second] = [add({ text: 'first' }), add({ text: 'second' })];
    const branch = add({ parentId: first.id, relative: { x: 1, y: 1 }, text: 'branch' });
    const moved = build((b) =>
      b.update('text', 'moved').update('parentId', second.id).update('relative', { x: 2, y: 2 }),
    );
    entityManager.updateEntity({ entity: branch, patches: moved });
    await settle();
    entityManager.applyServerMessage({
      _id: 's',
      type: 'UPDATE_ENTITY',
      timestamp: '2026-01-01T00:00:00.000Z',
      sequenceNumber: number + 1,
      data: {
        type: 'PAPER_ITEM',
        id: branch.id,
        patches: build((b) => b.update('relative', { x: 3, y: 3 })),
        version: 3,
      },
    });
    for (const [direction, text] of [
      ['undo', 'branch'],
      ['redo', 'moved'],
    ] as const) {
      await run(direction);
      expect(branch.attributes).toMatchObject({ text, parentId: second.id, relative: { x: 3, y: 3 } });
    }
  });

  it('sends the former layout of a map again', async () => {
    const paper = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } });
    paperId = paper.id;
    const item = add({ relative: { x: 5, y: 5 } });
    const layout = (x: number) => ({
      paperId,
      paperItems: [{ paperItemId: item.id, relative: { x, y: 0 }, controlPoints: null }],
    });
    entityManager.compound(() => {
      entityManager.undoManager.addPlaces('UPDATE_LAYOUT', layout(1), layout(2));
      entityManager.queueCustomMessage({ messageType: 'UPDATE_LAYOUT', data: layout(2) });
    });
    await run('undo');
    expect(item.get('relative')).toEqual({ x: 1, y: 0 });
    await run('redo');
    await settle();
    expect(item.get('relative')).toEqual({ x: 2, y: 0 });
  });
});
