/*
 * Offers the menu entries that have the service generate branches for an item, and sends the
 * request. A click leads through the check of the lengths to a queued message, and the indicator
 * on the map doubles as the lock: while it shows, entries are disabled and further requests are
 * dropped. The callback of the message takes it away again.
 */
import { i18n } from '../../../../shared/i18n/current';
import { hasAbility } from '../../../base/abilities';
import { Alert } from '../../../base/alert/alert';
import type { PaperItem } from '../../../model/paper_item';
import { aiRefusalText } from '../../ai/refusal';
import type { ContextMenuItems } from '../../component_kit/context_menu';
import { isBranchOrCentre } from '../menus/item_entries';
import type { PaperView } from '../paper';
import { isGenerating, showGenerating } from './generating_indicator';

const lengths = { leastLabel: 5, mostLabel: 150, mostIdea: 75 };

/**
 * An empty list means that the menu has nothing to offer: without the ability, the right to create
 * items or membership in the map.
 */
export function generationEntries(map: PaperView, item: PaperItem): ContextMenuItems {
  if (!hasAbility('AI') || !isBranchOrCentre(item) || !map.may('paperItem/create')) return [];
  if (!map.model.isUserMember(map.entityManager.user?.id)) return [];
  const entry = (label: string, type: string, quantity: number) => ({
    label,
    isDisabled: isGenerating(map),
    onClick: () => generateBranchesViaAi(map, item, type, quantity),
  });
  return [
    entry(i18n.getSingular('Expand on this idea'), 'IDEAS', 5),
    entry(i18n.getSingular('Question this idea'), 'QUESTIONS', 3),
    entry(i18n.getSingular('Explain this idea'), 'EXPLANATION', 1),
  ];
}

function findObjection(prompt: string, idea: PaperItem | undefined): string | undefined {
  if (prompt.length < lengths.leastLabel) return i18n.getSingular('Please make the label more descriptive');
  if (prompt.length > lengths.mostLabel) return i18n.getSingular('Please make the label more concise');
  // Label and text are measured separately and the longer one counts: 75 passes, 76 does not. A
  // map without a central idea raises no objection here.
  const isTooLong = idea && Math.max(idea.getLabel().length, idea.getText().length) > lengths.mostIdea;
  return isTooLong ? i18n.getSingular('Please make your central idea 75 characters or less') : undefined;
}

/** The service adds the branches: they arrive like those of another member. */
export function generateBranchesViaAi(map: PaperView, item: PaperItem, generationType: string, quantity: number): void {
  if (isGenerating(map)) return;
  const prompt = item.getLabel();
  const objection = findObjection(prompt, map.getCentralIdea());
  if (objection) return Alert.warn(objection);
  // Comes after the objections: a warning that returned with the indicator up would leave the map
  // locked.
  const end = showGenerating(map);
  map.entityManager.queueCustomMessage({
    messageType: 'AI',
    data: { prompt, generationType, entityId: item.id, quantity },
    processedCallback: (result) => {
      // Ends the lock on success and refusal alike, before any alert, so that another try is
      // possible.
      end();
      if (result.status === 200) map.trigger('hideMapHint');
      else Alert.warn(aiRefusalText(result));
    },
  });
}
