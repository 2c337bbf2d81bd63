import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { track } from '../../base/tracking/tracking';
import { Onboarding } from '../onboarding/onboarding';
import type { App } from './app';

export const firstBoardTourKey = 'WEBAPP_ONBOARDING_FIRST_PROJECT';
const name = 'first-project-onboarding';

/** Whether the person comes from the time before the guided start and has not been shown a board yet. */
export function isFirstBoardTourDue({ entityManager }: App): boolean {
  const { user } = entityManager;
  return (
    user !== undefined &&
    !user.hasSeenInfoMessage(firstBoardTourKey) &&
    user.wasUserCreatedBeforeDate(conf.releaseDates.trial)
  );
}

/** One bubble, after which the mode of the board is chosen. Who leaves the tour goes on in the same way. */
export function showFirstBoardTour(app: App, goOn: () => void): void {
  const next = (): void => {
    tour.markAsSeen();
    app.removeView(name);
  };
  const tour = new Onboarding({
    entityManager: app.entityManager,
    seenInfoMessageKey: firstBoardTourKey,
    showStepsIndicator: false,
    onRemove: goOn,
    steps: {
      INTRO: {
        onRender: () => track('OB view [first project]'),
        bubbles: [
          {
            animationDataKey: 'onboardingFirstProject',
            colour: 'blue',
            title: i18n.getSingular('Your first Task Board'),
            text: `<p>${i18n.getSingular('Task Boards can be created for anything. Work, home or fun! Create a Task Board now.')}</p>`,
            actionButtons: [{ text: i18n.getSingular('Next'), onClick: next }],
            position: { x: { align: 'center' }, y: { align: 'center' } },
            contentPercent: { top: 10, width: 75, height: 72 },
          },
        ],
      },
    },
  });
  document.body.append(app.addView(name, tour).el);
  tour.render();
}
