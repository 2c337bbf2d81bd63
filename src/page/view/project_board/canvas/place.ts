import { i18n } from '../../../../shared/i18n/current';
import { describePosition } from '../../../kit/drag/sort_keys';
import { isSection, type Item, titleOf } from '../elements';
import type { Canvas } from './canvas';
import { centreOf, nearestTo, sideOf } from './geometry';

const besides = {
  left: (name: string) => i18n.getSingular('Left of {{name}}', { name }),
  right: (name: string) => i18n.getSingular('Right of {{name}}', { name }),
  above: (name: string) => i18n.getSingular('Above {{name}}', { name }),
  below: (name: string) => i18n.getSingular('Below {{name}}', { name }),
};

/** In words, where the selection stands: in its list, or beside its nearest neighbour and in which section. */
export function describePlace({ scene, edits, entityManager, selection, selected, only }: Canvas): string {
  const nameOf = (item: Item): string => titleOf(entityManager, item);
  const list = only && scene.collectionOf(only);
  if (list) {
    const rows = edits.rowsOf(list);
    return describePosition({ list: nameOf(list), position: rows.indexOf(only) + 1, count: rows.length });
  }
  const place = scene.boundsOf(selected);
  const [first] = selected;
  if (!place || !first) return '';
  const section = scene.parentOf(first);
  const others = scene.items.filter((item) => !selection.has(item) && scene.parentOf(item) === section);
  const neighbour = nearestTo(
    centreOf(place),
    others.map((item) => [item, scene.rectOf(item)]),
  );
  const beside = neighbour && besides[sideOf(place, scene.rectOf(neighbour))](nameOf(neighbour));
  return [beside, section && isSection(section) && nameOf(section)].filter(Boolean).join(', ');
}
