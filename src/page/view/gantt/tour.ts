import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { cornerStep } from '../onboarding/corner_step';
import type { Onboarding, OnboardingStep } from '../onboarding/onboarding';
import { startTour } from '../onboarding/start_tour';
import type { GanttView } from './gantt';

/** Leads through the first task, the first category where there are such, and the gestures on bars. It shows once for each person. */
export class GanttTour {
  #tour: Onboarding | undefined;

  constructor(private readonly view: GanttView) {
    const did = (stepId: string): unknown => this.#tour?.getCurrentStepId() === stepId && this.#tour.renderNextStep();
    view.listenTo(Events, 'task/created', () => did('ADD_TASK'));
    view.listenTo(Events, 'group/created', () => did('ADD_GROUP'));
  }

  start(replaying: boolean): void {
    const { view } = this;
    const { entityManager } = view;
    const steps = {
      ADD_TASK: this.step(
        i18n.getSingular('Add Tasks'),
        i18n.getSingular(
          'Create a task by going to <strong>New > New Task</strong>, or drag across an empty row of the timeline.',
        ),
      ),
      ...view.getOwnTourSteps(this),
      END: this.step(
        i18n.getSingular('Plan by hand'),
        i18n.getSingular(
          'Drag a bar or its ends to change the dates. Pull the ring beside a bar to another task to link them.',
        ),
        true,
      ),
    };
    this.#tour = startTour(view, {
      entityManager,
      seenInfoMessageKey: 'WEBAPP_ONBOARDING_GANTT',
      replaying,
      steps,
    });
  }

  /** All but the last point at the "New" button. */
  step(title: string, text: string, isLast = false): OnboardingStep {
    const arrow = {
      animationDataKey: 'onboardingArrowYellowTop',
      attachTo: '#create-entity-dropdown-wrapper',
      // Its tip must not end on the filter bar below the button.
      position: { x: { align: 'left', offset: 30 }, y: { align: 'bottom', offset: -10 } },
    } as const;
    const step = cornerStep({ picture: 'onboardingGanttAddGroup', title, text, isLast, getTour: () => this.#tour });
    const look = {
      colour: 'orange',
      // Above the tray.
      position: { x: { align: 'right', offset: 24 }, y: { align: 'bottom', offset: 76 } },
      contentPercent: { top: 15, width: 66, height: 55 },
      baseResizePercent: 95,
    } as const;
    return {
      ...step,
      bubbles: (step.bubbles ?? []).map((bubble) => ({ ...bubble, ...look })),
      arrows: isLast ? [] : [arrow],
    };
  }
}
