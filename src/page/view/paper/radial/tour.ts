/*
 * Offers a short guided tour on a radial map and moves it on as branches appear. A start function
 * is handed to the map for replays, and a guided map also runs it once after loading. The steps
 * then follow the number of laid-out items, read each time editing changes.
 */
import { i18n } from '../../../../shared/i18n/current';
import { onScreen } from '../../../base/on_screen';
import { track } from '../../../base/tracking/tracking';
import { cornerStep } from '../../onboarding/corner_step';
import type { Onboarding, OnboardingStep } from '../../onboarding/onboarding';
import { startTour } from '../../onboarding/start_tour';
import type { RadialView } from '../radial';

/** So many branches after the first, and the person knows how. */
const branchesToGrow = 3;

/** Leads through the first branches of a person's first radial map. */
function maybeRenderOnboarding(map: RadialView, replaying = false): void {
  const { entityManager, layout } = map;
  const isBusy = onScreen.hasGuide;
  // A replay skips only the depth test; a guide already on screen, a missing right to create items
  // or a renderer user still stops it.
  if ((layout.maxDepth > 1 && !replaying) || isBusy || !map.may('paperItem/create') || entityManager.user?.isRenderer())
    return;
  const step = (title: string, text: string, isLast = false): OnboardingStep => {
    // The tour is passed as a function because the steps are built before the constant below has
    // its value.
    const made = cornerStep({ picture: 'onboardingMindMapStyleChange', title, text, isLast, getTour: () => tour });
    return { ...made, bubbles: (made.bubbles ?? []).map((bubble) => ({ ...bubble, leavesFocus: true })) };
  };
  const tour: Onboarding | undefined = startTour(map, {
    entityManager,
    seenInfoMessageKey: 'WEBAPP_ONBOARDING_RADIAL',
    replaying,
    steps: {
      NEW_SEGMENT: {
        ...step(
          i18n.getSingular('Add a segment'),
          i18n.getSingular('Press Tab, or click the plus, and type your first idea.'),
        ),
        onRender: () => track('OB view [radial new segment]'),
      },
      GROW_YOUR_MAP: step(
        i18n.getSingular('Grow your map'),
        i18n.getSingular('Enter adds a segment beside the selected one, Tab one in the next ring.'),
      ),
      WEIGH: step(
        i18n.getSingular('Show what matters'),
        i18n.getSingular('Drag the edge between two segments to give one of them more room.'),
        true,
      ),
    },
  });
  // Without a started tour nothing is listened to. While an item is being edited the count is 0,
  // so no step advances. Otherwise one entry of the layout is left out: two entries give 1 and end
  // the first step, five give 4, which exceeds 3 and ends the second.
  tour?.listenTo(map, 'editingChanged', (item) => {
    map.flushLayout();
    const count = item ? 0 : layout.data.length - 1;
    const current = tour.getCurrentStepId();
    if ((current === 'NEW_SEGMENT' && count > 0) || (current === 'GROW_YOUR_MAP' && count > branchesToGrow)) {
      tour.renderNextStep();
    }
  });
}

export function offerTour(map: RadialView): void {
  map.provide({ maybeRenderOnboarding: (isReplay) => maybeRenderOnboarding(map, isReplay) });
  if (map.isGuided) map.once('paperViewLoaded', () => maybeRenderOnboarding(map));
}
