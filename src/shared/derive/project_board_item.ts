import { isEqual, isRecord } from '../json';
import type { AttachmentEntry, Point } from '../protocol/fields/entries';
import type { ProjectBoardItemType } from '../protocol/fields/project_board_item';
import type { EntityRecord } from '../protocol/kinds';
import type { Patch } from '../protocol/patch';
import { type DerivedChange, updatePatch } from './change';
import { inListOrder } from './list_position';
import { descendantsOf, idOfRecord } from './tree';

type Element = Readonly<EntityRecord<'PROJECT_BOARD_ITEM'>>;

type ChildrenOf = (id: string) => Iterable<Element>;

/** The elements of a list as people have put them; those that nobody has put anywhere by their age. */
export const elementsInOrder = <E>(elements: readonly E[], recordOf: (element: E) => Element): E[] =>
  inListOrder(elements, (element) => {
    const { _id: id, listPosition, createdAt } = recordOf(element);
    return { id, listPosition, fallback: createdAt };
  });

/** Whether elements of the type stand for a file or link. */
const isOfFile: Readonly<Record<ProjectBoardItemType, boolean>> = {
  image: true,
  attachment: true,
  link: true,
  note: false,
  list_item: false,
  flowchart: false,
  project: false,
  paper: false,
  project_board: false,
  section: false,
  list: false,
  group: false,
};

type Filed = Pick<Element, 'type' | 'group' | 'attachments' | 'comments'>;

/**
 * The file or link that an element stands for. Those of its comments are in the same list, and stay there when a comment is deleted:
 * nothing shows them any more.
 */
export function ownFileOf({ type, group, attachments, comments }: Filed): AttachmentEntry | undefined {
  // A collection may have the type of what it was made for.
  if (group || !isOfFile[type]) return undefined;
  const ofComments = new Set(comments.flatMap((comment) => comment.attachments.map((entry) => entry.attachmentId)));
  return attachments.find((entry) => !isInNotes(entry) && !ofComments.has(entry._id));
}

const isInNotes = ({ type }: AttachmentEntry): boolean => type === 'RICH_NOTES';

/** What goes along with a copy, unlike the files of comments: its own file, and the pictures in its notes. */
export function filesOfContent(element: Filed): AttachmentEntry[] {
  const own = ownFileOf(element);
  return element.attachments.filter((entry) => entry === own || isInNotes(entry));
}

const belowChanged = (id: string, childrenOf: ChildrenOf, patch: Patch): DerivedChange<'PROJECT_BOARD_ITEM'>[] =>
  descendantsOf(id, childrenOf, idOfRecord).map(({ _id }) => ({
    type: 'PROJECT_BOARD_ITEM',
    id: _id,
    patches: [patch],
  }));

/** A deleted list, section or group takes along everything that it holds. */
export const changesAfterElementDeletion = (
  id: string,
  childrenOf: ChildrenOf,
): DerivedChange<'PROJECT_BOARD_ITEM'>[] => belowChanged(id, childrenOf, updatePatch('deleted', true));

/** On its way to another board it does so, too. */
export const changesAfterElementMove = (
  id: string,
  projectBoardId: string,
  childrenOf: ChildrenOf,
): DerivedChange<'PROJECT_BOARD_ITEM'>[] => belowChanged(id, childrenOf, updatePatch('projectBoardId', projectBoardId));

/** A section keeps what it holds where it is on the board while its upper left corner is pulled. */
export const changesAfterElementPull = (
  before: Element,
  after: Element,
  held: readonly Element[],
): DerivedChange<'PROJECT_BOARD_ITEM'>[] =>
  held.map(({ _id, position: { x, y } }) => {
    const position = { x: x + before.position.x - after.position.x, y: y + before.position.y - after.position.y };
    return { type: 'PROJECT_BOARD_ITEM', id: _id, patches: [updatePatch('position', position)] };
  });

type SectionOf = (id: string) => Element | undefined;

/** To be told with a place that is measured from these sections: others may be pulling at their corners. */
export function pullsOf(sectionOf: SectionOf, ...ids: (string | null)[]): Record<string, Point> {
  const pulls: Record<string, Point> = {};
  for (const id of ids) {
    const section = id === null ? undefined : sectionOf(id);
    if (section?.type === 'section') pulls[section._id] = section.pulled;
  }
  return pulls;
}

/** The patches with their places as they are measured from the corners of the sections now, wherever these were pulled meanwhile. */
export function placedAnew(
  { parentId, position }: Element,
  patches: readonly Patch[],
  sectionOf: SectionOf,
): readonly Patch[] {
  if (patches.every(({ pulled }) => pulled === undefined)) return patches;
  const taken = patches.find(({ path }) => path === '/parentId');
  const [to, from] = taken ? [taken.value, taken.from ?? null] : [parentId, parentId];
  return patches.flatMap((patch) => {
    const { path, pulled = {} } = patch;
    const now = pullsOf(sectionOf, ...Object.keys(pulled));
    const place = (held: unknown, id: unknown): unknown => {
      const [past, present] = typeof id === 'string' ? [pulled[id], now[id]] : [];
      if (!isPoint(held) || !isPoint(past) || !present) return held;
      return { x: held.x + past.x - present.x, y: held.y + past.y - present.y };
    };
    if (path === '/position') {
      const { value, base, from: guard } = patch;
      const measured = {
        ...(base !== undefined && { base: place(base, from) }),
        ...(guard !== undefined && { from: place(guard, from) }),
      };
      return [{ ...patch, value: place(value, to), ...measured, pulled: now }];
    }
    // It comes back to where it was.
    const here = patch.pulled && place(position, parentId);
    return !here || isEqual(here, position) ? [patch] : [patch, { op: 'UPDATE', path: '/position', value: here }];
  });
}

const isPoint = (value: unknown): value is Point =>
  isRecord(value) && typeof value['x'] === 'number' && typeof value['y'] === 'number';

/** How far apart on the board the elements of a list come to lie that is gone; their own places count only outside of lists. */
const rowStep = 24;

/** What changes on an element besides its parent when the sections and lists between it and its new parent are gone. */
export function patchesAfterElementRise(element: Element, passed: readonly Element[]): Patch[] {
  if (!passed.length) return [];
  const isRow = passed[0]?.type !== 'section';
  const offset = isRow ? rowStep * (1 + (Math.abs(Math.round((element.listPosition ?? 0) / 1000)) % 10)) : 0;
  const start = isRow ? { x: offset, y: offset } : element.position;
  const position = passed.reduce((at, { position: { x, y } }) => ({ x: at.x + x, y: at.y + y }), start);
  return [updatePatch('position', position)];
}
