import { updatePatch } from '../../../shared/derive/change';
import { changesAfterElementPull, placedAnew } from '../../../shared/derive/project_board_item';
import type { Point } from '../../../shared/protocol/fields/entries';
import { isPlace } from '../../../shared/protocol/kinds';
import type { Patch } from '../../../shared/protocol/patch';
import type { Entity } from '../entity';
import { attributeOf } from '../shape';
import type { Work } from '../work';

/*
 * The place of an element is measured from the corner of its section. Whoever pulls at that corner, or puts the element into a section,
 * may not know yet where others have moved all of these.
 */

type Element = Entity<'PROJECT_BOARD_ITEM'>;

/** On the board; nothing below a list, which arranges its rows by itself. */
function cornerOf(work: Work, sectionId: string | null): Point | undefined {
  const corner = { x: 0, y: 0 };
  const met = new Set<string>();
  for (let id = sectionId; id;) {
    const section = work.find('PROJECT_BOARD_ITEM', id);
    if (section?.type !== 'section' || met.has(id)) return undefined;
    met.add(id);
    corner.x += section.position.x;
    corner.y += section.position.y;
    id = section.parentId;
  }
  return corner;
}

export const measuredNow = (work: Work, element: Element, patches: readonly Patch[]): readonly Patch[] =>
  placedAnew(element, patches, (id) => work.find('PROJECT_BOARD_ITEM', id));

/** The patches with the place that keeps the element where it is, if that is what they want. */
export function keptStill(work: Work, { parentId, position }: Element, patches: readonly Patch[]): readonly Patch[] {
  const place = patches.find((patch) => attributeOf(patch) === 'position');
  if (!place?.isStill) return patches;
  const parent = patches.find((patch) => attributeOf(patch) === 'parentId');
  const wanted = typeof parent?.value === 'string' ? parent.value : null;
  // Its section has seen to it.
  if (!parent || wanted === parentId) return patches.filter(({ path }) => !isPlace(path.slice(1)));
  const [from, to] = [cornerOf(work, parentId), cornerOf(work, wanted)];
  if (!from || !to) return patches;
  const kept = updatePatch('position', { x: position.x + from.x - to.x, y: position.y + from.y - to.y });
  return patches.map((patch) => (patch === place ? kept : patch));
}

/** Only who pulls at the edges of a section tells from where. */
export function keepContentsStill(work: Work, before: Element, patches: readonly Patch[]): void {
  const { _id, type, projectBoardId } = before;
  const isPulled = patches.some((patch) => attributeOf(patch) === 'position' && patch.base !== undefined);
  if (type !== 'section' || !isPulled) return;
  const held = work.linked('PROJECT_BOARD_ITEM.parentId', _id).filter((one) => one.projectBoardId === projectBoardId);
  work.apply(changesAfterElementPull(before, work.require('PROJECT_BOARD_ITEM', _id), held));
}
