import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { doAddPermissionCheck } from '../edit/adding';
import { cloneAttachmentsAndCoverImage } from '../edit/copied_files';
import { inOneStep, type ItemValues, type Step, unfold } from '../edit/step';
import type { MindMap } from '../mindmap';
import { branchValues } from './insertion';
import { childrenOn, lastSlot } from './placement';

/** The idea's own picture, colours and box. A clear fill is only how floating ideas begin. */
function looksOf({ attributes }: PaperItem): ItemValues {
  const { coverImage, boxShape } = attributes;
  const colours = (['fillStartColour', 'fillEndColour', 'strokeColour'] as const)
    .filter((name) => attributes[name] && attributes[name] !== 'transparent')
    .map((name) => [name, attributes[name]]);
  return {
    ...Object.fromEntries(colours),
    ...(coverImage && { coverImage: { ...coverImage, imageStyle: 'fit' } }),
    ...(boxShape && boxShape !== 'none' && { boxShape }),
  };
}

function replaceIdea(map: MindMap, idea: PaperItem, takeOver: (step: Step) => PaperItem): void {
  if (!map.updatePermissionCheck('paperItem/update/deleted', idea)) return;
  const branch = inOneStep(map, (step) => {
    const heir = takeOver(step);
    void cloneAttachmentsAndCoverImage(map, { ...idea.attributes }, heir);
    step.update(idea, { deleted: true });
    return heir;
  });
  map.runLayout();
  map.selectionHandler.selectModel(branch, { animated: true });
}

/** The branch takes the idea's text and looks, and what else it has none of. */
export function copyFloatingIdeaToBranch(map: MindMap, idea: PaperItem, target: PaperItem): void {
  if (!map.updatePermissionCheck('paperItem/update', target)) return;
  const { text, richText, description, richNotes, comments, reactions, linkedEntities } = idea.attributes;
  const linked = target.get('linkedEntities');
  const isNew = ({ entityId }: { entityId: string }): boolean => !linked.some((link) => link.entityId === entityId);
  replaceIdea(map, idea, (step) => {
    step.update(target, {
      ...looksOf(idea),
      ...(idea.hasText() && { text, richText }),
      ...(!target.hasRichNotes() && idea.hasRichNotes() && { description, richNotes }),
      ...(!target.getCommentsCount() && { comments }),
      ...(!target.get('reactions').length && { reactions }),
      linkedEntities: [...linked, ...linkedEntities.filter(isNew)],
    });
    return target;
  });
}

/** Below the central idea it goes to the side that has fewer branches. */
export function convertFloatingIdeaToChildBranch(map: MindMap, idea: PaperItem, parent: LayoutTreeNode): void {
  if (!doAddPermissionCheck(map)) return;
  const { text, richText, description, richNotes, comments, reactions, linkedEntities } = idea.attributes;
  const slot = lastSlot(parent, childrenOn(parent, false).length >= childrenOn(parent, true).length);
  replaceIdea(map, idea, (step) => {
    unfold(map, step, parent.model);
    const content = { text, richText, description, richNotes, comments, reactions, linkedEntities };
    return step.add({ ...branchValues(map, slot), ...looksOf(idea), ...content });
  });
}
