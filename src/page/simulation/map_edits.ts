/*
 * Holds the random edits on maps: making, moving, restyling, linking and deleting branches, undo
 * and redo, and the custom messages for positions, layout, importance and styles. An edit draws
 * its branches from the entity manager's collections, then either updates them with patches,
 * creates an item or queues a message, and answers false when it found nothing to work on.
 * Branches still in draft are kept in a shared set and left out of the choice until their timer
 * has run. emptyCategory() stands beside the table, because its caller needs the ids that must
 * exist afterwards.
 */
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { settle } from '../base/halvoran/settle';
import type { PaperItem } from '../model/paper_item';
import { create, createBoard, type Edit, type EditContext, oldest, onOneOf, reaction, set } from './editing';

const itemsOf = ({ entityManager }: EditContext): readonly PaperItem[] =>
  entityManager.getCollection('PAPER_ITEM').models;

/** A map ends the typing in a new branch before anything else happens. */
const drafts = new WeakSet<PaperItem>();

/**
 * Categories and relationships are items of a paper too, but they are not branches and are
 * filtered out by type, so they never become a parent or a member here.
 */
const branches = (context: EditContext): PaperItem[] =>
  itemsOf(context).filter(
    (item) => ['node', 'mainidea', 'floatingidea'].includes(item.get('type')) && !drafts.has(item),
  );

const onBranch = (patchesFor: (item: PaperItem, context: EditContext) => readonly Patch[] | undefined): Edit =>
  onOneOf(branches, patchesFor);

const place = ({ pick }: EditContext): { x: number; y: number } => ({ x: pick.below(500), y: pick.below(500) });
/**
 * This one list of patches is shared by the deletions below, so it must not be changed in place.
 */
const deletion = set('deleted', true);

const createBranch: Edit = (context) => {
  const { entityManager, pick } = context;
  const paper = pick.one(entityManager.getCollection('PAPER').models);
  if (!paper) return false;
  // The parent has to lie on the chosen paper. A paper without a branch gets a floating idea with
  // a null parent instead of a node.
  const parent = pick.one(branches(context).filter((item) => item.get('paperId') === paper.id));
  const attributes = {
    paperId: paper.id,
    parentId: parent?.id ?? null,
    type: parent ? 'node' : 'floatingidea',
    text: pick.text(),
    relative: place(context),
  } as const;
  return create(context, 'PAPER_ITEM', attributes);
};

/** A branch that waits for its first text, and is kept with one or vanishes without. */
const draftBranch: Edit = (context) => {
  const { entityManager, pick } = context;
  const parent = pick.one(branches(context));
  if (!parent) return false;
  const attributes = {
    paperId: parent.get('paperId'),
    parentId: parent.id,
    type: 'node',
    relative: place(context),
  } as const;
  const entity = entityManager.addDraft({ entityType: 'PAPER_ITEM', attributes });
  // Marked in the same step as it is made, so no other edit can pick the branch before the timer
  // decides about it.
  drafts.add(entity);
  // Both draws are made now and not in the timer, so the moment at which a timer fires does not
  // change the order of the random draws. The text is false when the chance fails, and the draft
  // is then dropped.
  const [text, delayMs] = [pick.chance(0.6) && pick.text(), pick.below(3000)];
  setTimeout(() => {
    // The branch leaves the set whichever way it ends. A text is written before the draft is kept,
    // so the branch is not kept without one.
    drafts.delete(entity);
    if (text) {
      entityManager.updateEntity({ entity, patches: set('text', text) });
      entityManager.keepDraft(entity);
    } else entityManager.dropDraft(entity);
  }, delayMs);
  return true;
};

const oldestBranches = (context: EditContext): PaperItem[] => oldest(branches(context));

/**
 * Leaves out the branch itself and everything below it, so that the move makes no circle in the
 * tree as this client sees it. With A above B above C, moving A can use none of the three, while C
 * may go under A or B. Without a candidate the result is undefined and the edit counts as not
 * done.
 */
function toAnotherParent(item: PaperItem, context: EditContext): Patch[] | undefined {
  const below = new Set([item, ...item.getDescendantModels(context.entityManager)]);
  const others = branches(context).filter((other) => !below.has(other) && other.get('paperId') === item.get('paperId'));
  // Half of the time the choice is narrowed to the four lowest ids, which makes it likelier that
  // several clients choose the same parent.
  const parent = context.pick.one(context.pick.chance(0.5) ? oldest(others) : others);
  return parent && set('parentId', parent.id);
}

/** Two or more branches of the same map. */
function together(context: EditContext): PaperItem[] {
  // The first branch fixes the map, and the others are drawn from the same paper without it, so no
  // branch is listed twice. The result is empty when there is no branch at all, which callers have
  // to check.
  const first = context.pick.one(branches(context));
  if (!first) return [];
  return [
    first,
    ...context.pick.some(
      branches(context).filter((item) => item !== first && item.get('paperId') === first.get('paperId')),
    ),
  ];
}

/**
 * Makes a category of branches, deletes all of them in one step, as a map does, and takes that back. Answers what must be there
 * afterwards.
 */
export function emptyCategory(context: EditContext): string[] {
  const { entityManager } = context;
  const { undoManager } = entityManager;
  const items = entityManager.getCollection('PAPER_ITEM');
  const papers = entityManager.getCollection('PAPER').models;
  // Of a map that was never opened a reload brings nothing.
  const paper = papers.find(
    (one) => one.loaded && one.get('createdBy') === entityManager.user?.id && !one.isArchived(),
  );
  // Without a suitable paper the filter compares with undefined; whatever it finds is ignored,
  // since the next line then returns an empty list.
  const members = branches(context).filter((item) => item.get('paperId') === paper?.id);
  if (!paper || !members.length) return [];
  const { id: paperId } = paper;
  create(context, 'PAPER_ITEM', { type: 'category', paperId, categoryMembers: members.map(({ id }) => id) });
  // Read after the category is made and before anything is deleted: this is the state that the
  // undo has to bring back.
  const before = items.filterByPaperId(paperId).models.map(({ id }) => id);
  // Opening a PROJECT leaves undo disabled, so it is switched on before the batch that is to be
  // taken back.
  undoManager.enable(null);
  const batchId = entityManager.beginBatch();
  entityManager.compound(() =>
    settle(() => {
      // Each member is looked up again, because it may have left the collection while earlier ones
      // were being deleted. All updates carry the same batch id and are committed together, so the
      // single undo() below is meant for the whole deletion.
      for (const entity of members) {
        if (items.get(entity.id)) entityManager.updateEntity({ entity, patches: deletion, batchId });
      }
      entityManager.commitBatch({ batchId });
    }),
  );
  undoManager.undo();
  return before;
}

/**
 * The key is the name that a random choice hits, so listing one edit under several names makes it
 * come up more often: createBranch has three entries.
 */
export const mapEdits: Record<string, Edit> = {
  createBranch,
  createAnotherBranch: createBranch,
  createThirdBranch: createBranch,
  draftBranch,
  // A failed chance yields false, which is also the answer for an edit that was not made.
  createPaper: (context) => context.pick.chance(0.3) && createBoard(context, 'PAPER'),
  branchText: onBranch((_, { pick }) => set('text', pick.text())),
  branchPlace: onBranch((_, context) => set('relative', place(context))),
  branchStyle: onBranch((_, { pick }) =>
    new PatchBuilder()
      .update('textColour', pick.one(['#ff0000', '#00ff00', null]))
      .update('strokeWidth', pick.below(9))
      .getPatches(),
  ),
  branchParent: onBranch(toAnotherParent),
  branchParentAgain: onBranch(toAnotherParent),
  /** Several people rearrange the same few branches: they move them into each other, and below what somebody else deletes. */
  branchParentTogether: onOneOf(oldestBranches, toAnotherParent),
  branchParentTogetherAgain: onOneOf(oldestBranches, toAnotherParent),
  deleteOldBranch: onOneOf(oldestBranches, () => deletion),
  branchToMap: onBranch((item, { entityManager, pick }) => {
    // The parent is cleared together with the change of paper, because the old parent stays behind
    // on the other map.
    const paper = pick.one(entityManager.getCollection('PAPER').models.filter(({ id }) => id !== item.get('paperId')));
    return paper && new PatchBuilder().update('paperId', paper.id).update('parentId', null).getPatches();
  }),
  /** It stays when its board is deleted, with those whose it is. */
  showTask: onBranch((_, { entityManager, pick }) => {
    // The entry is built even without a task, but it is then discarded: undefined is returned and
    // nothing is linked.
    const entityId = pick.one(entityManager.getCollection('TASK').models)?.id;
    const entry = { entityId: entityId ?? '', entityType: 'TASK' };
    return entityId ? new PatchBuilder().add('linkedEntities', entry, { entityId }).getPatches() : undefined;
  }),
  deleteBranch: onBranch(() => deletion),
  deleteAnotherBranch: onBranch(() => deletion),
  react: onBranch((_, context) => reaction(context)),
  relationship: (context) => {
    const [source, target] = together(context);
    if (!source || !target) return false;
    const attributes = {
      type: 'relationship',
      paperId: source.get('paperId'),
      sourceId: source.id,
      targetId: target.id,
    } as const;
    return create(context, 'PAPER_ITEM', attributes);
  },
  category: (context) => {
    const members = together(context);
    // The first member's paper stands for all of them, since together() takes branches of one
    // paper only. A single member is enough here, whereas a relationship needs two.
    const paperId = members[0]?.get('paperId');
    if (!paperId) return false;
    const attributes = { type: 'category', paperId, categoryMembers: members.map(({ id }) => id) } as const;
    return create(context, 'PAPER_ITEM', attributes);
  },
  // With nothing to undo, hasUndo() gives false and the edit counts as not done.
  undo: ({ entityManager }) => entityManager.undoManager.hasUndo() && entityManager.undoManager.undo(),
  undoMore: ({ entityManager }) => entityManager.undoManager.hasUndo() && entityManager.undoManager.undo(),
  redo: ({ entityManager }) => entityManager.undoManager.hasRedo() && entityManager.undoManager.redo(),
  compound: (context) => {
    const { entityManager, pick } = context;
    const items = together(context);
    if (!items.length) return false;
    return entityManager.compound(() => {
      for (const entity of items) {
        // Drawn for each branch on its own, so one compound step can mix deletions with folding.
        // The check for deleted comes just before the update, because an earlier turn of the loop
        // may have changed the state of a later branch.
        const patches = pick.chance(0.3) ? deletion : set('collapsed', pick.chance(0.5));
        if (!entity.get('deleted')) entityManager.updateEntity({ entity, patches });
      }
    });
  },
  positions: (context) => {
    const items = together(context);
    const paperId = items[0]?.get('paperId');
    if (!paperId) return false;
    /** Some give way to whoever moves the branch meanwhile. */
    const fromOf = (item: PaperItem) => context.pick.chance(0.7) && { from: item.get('relative') };
    const paperItems = items.map((item) => ({ paperItemId: item.id, relative: place(context), ...fromOf(item) }));
    return context.entityManager.queueCustomMessage({ messageType: 'SYNC_POSITIONS', data: { paperId, paperItems } });
  },
  layout: (context) => {
    const items = together(context);
    const paperId = items[0]?.get('paperId');
    if (!paperId) return false;
    const paperItems = items.map(({ id }) => ({ paperItemId: id, relative: place(context), controlPoints: null }));
    return context.entityManager.queueCustomMessage({ messageType: 'UPDATE_LAYOUT', data: { paperId, paperItems } });
  },
  share: (context) => {
    const [a, b] = together(context);
    if (!a || !b) return false;
    // The two weights are drawn separately. Draws of 3 and 1 give 1 + 3 = 4 for the first branch
    // and 1 / (1 + 1) = 0.5 for the second; the added 1 keeps a draw of 0 from dividing by zero.
    const data = {
      paperId: a.get('paperId'),
      paperItemAId: a.id,
      paperItemAImportance: 1 + context.pick.below(4),
      paperItemBId: b.id,
      paperItemBImportance: 1 / (1 + context.pick.below(4)),
    };
    return context.entityManager.queueCustomMessage({ messageType: 'UPDATE_IMPORTANCE', data });
  },
  cascade: (context) => {
    const item = context.pick.one(branches(context));
    if (!item) return false;
    const data = { paperItemId: item.id };
    return context.entityManager.queueCustomMessage({ messageType: 'CASCADE_STYLES', data });
  },
};
