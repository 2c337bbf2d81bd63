/*
 * Runs the planner's guide as a set of cards that follow one another as the person acts. Listeners
 * on the tasks and on the side panel ask the running tour for a step by its id, while a change of
 * zone is first compared with the one before. The steps and the listeners share the field that
 * holds the tour. The steps are built before startTour returns, so they read that field when they
 * run and not when they are made.
 */
import { i18n } from '../../../shared/i18n/current';
import type { AnimationKey } from '../../base/animation_data/animation_data';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { track } from '../../base/tracking/tracking';
import type { EntityStore } from '../../collection/entities';
import type { Task } from '../../model/task';
import { signedInUser } from '../common/signed_in';
import { cornerStep } from '../onboarding/corner_step';
import type { Onboarding, OnboardingStep } from '../onboarding/onboarding';
import type { OnboardingArrow } from '../onboarding/records';
import { startTour } from '../onboarding/start_tour';
import type { SidePanel } from '../overview/side_panel';

/** `x` counts from the element's right edge, `y` from its top. */
const arrowTo = (attachTo: string, animationDataKey: AnimationKey, x: number, y: number): OnboardingArrow => ({
  animationDataKey,
  attachTo,
  position: { x: { align: 'right', offset: x }, y: { offset: y } },
});

/** Leads through planning, ticking and the unscheduled tasks. It goes on as the person does each. */
export class PlannerTour {
  /**
   * Undefined until start() has run, and the listeners do nothing as long as it is. A further
   * start() puts its own tour here.
   */
  #tour: Onboarding | undefined;

  constructor(
    private readonly host: View,
    private readonly entityManager: EntityStore,
    private readonly panel: SidePanel,
  ) {
    const tasks = entityManager.getCollection('TASK');
    host.listenTo(tasks, 'change:zones', (task) => this.#onChangeZones(task));
    // Only a change that leaves the task completed counts; reopening one asks for no step.
    host.listenTo(tasks, 'change:status', (task) => task.isCompleted() && this.#tour?.renderStep('OPEN_UNSCHEDULED'));
    host.listenTo(panel, 'opened', () => this.#tour?.renderStep('UNSCHEDULED'));
    // Deferred so that whoever builds this object can first call start(true) for a replay. A tour
    // then exists, and ?? keeps a second one from starting over it.
    host.after(0, () => this.#tour ?? this.start(false));
  }

  start(replaying: boolean): void {
    const { host, entityManager } = this;
    const seenInfoMessageKey = 'WEBAPP_ONBOARDING_AZ';
    const steps = this.#steps();
    this.#tour = startTour(host, { entityManager, seenInfoMessageKey, replaying, steps });
  }

  /**
   * A task that had no zone and is put into Now asks for SCHEDULE_SIDEBAR. One that moves from Now
   * to Next had a zone already, so it asks for COMPLETE_TASK and then OPEN_UNSCHEDULED.
   */
  #onChangeZones(task: Task): void {
    const tour = this.#tour;
    const { id } = signedInUser(this.entityManager);
    // Zones are kept by user id. When somebody else plans the same task, this person's zone is
    // equal before and after, and the next line returns.
    const before = task.previous('zones')[id]?.zone;
    if (!tour || tour.isRemoved || before === task.getZones(id)?.zone) return;
    // On the last step the person has planned a task as the card suggests, so the details close
    // and the tour ends. The return keeps the loop below from asking a finished tour for more.
    if (tour.getCurrentStepId() === 'SCHEDULE_SIDEBAR') {
      Events.trigger('entity/details/close');
      Events.trigger('close/entity/details');
      return tour.finish();
    }
    // Of these the tour shows only the one that comes next.
    for (const step of before ? ['COMPLETE_TASK', 'OPEN_UNSCHEDULED'] : ['SCHEDULE_SIDEBAR']) tour.renderStep(step);
  }

  /**
   * The keys are the ids that the listeners pass to renderStep, so a key renamed here has to be
   * renamed there too.
   */
  #steps(): Record<string, OnboardingStep> {
    const step = (title: string, text: string, isLast = false): OnboardingStep =>
      cornerStep({ picture: 'onboardingUrgencyListsIntro', title, text, isLast, getTour: () => this.#tour });
    return {
      SCHEDULE: {
        ...step(
          i18n.getSingular('Plan your day'),
          i18n.getSingular('Add your tasks, and drag them between Now, Next and Later.'),
        ),
        arrows: [arrowTo('.action-zone-column.now > .column-header .btn', 'onboardingArrowBlueTopLeft', -44, 30)],
      },
      COMPLETE_TASK: step(
        i18n.getSingular('Tick it off'),
        i18n.getSingular('Click the circle of a task when it is done.'),
      ),
      OPEN_UNSCHEDULED: {
        ...step(
          i18n.getSingular('See what is waiting'),
          i18n.getSingular('Open Unscheduled at the left edge for your tasks from all boards.'),
        ),
        arrows: [arrowTo('.planner-side', 'onboardingArrowLightBlueLeft', 8, 240)],
        // With the panel open already, no 'opened' would come to move the tour on, so this step
        // passes itself over. It is tracked only when it stays on screen.
        onRender: () =>
          this.panel.isOpen ? this.#tour?.renderNextStep() : track('OB view [planner view unplanned tasks]'),
      },
      UNSCHEDULED: step(
        i18n.getSingular('Give it a place'),
        i18n.getSingular('Drag an unscheduled task into Now, Next or Later.'),
      ),
      SCHEDULE_SIDEBAR: {
        ...step(
          i18n.getSingular('Plan from anywhere'),
          i18n.getSingular('You can also plan a task in its details, on any board.'),
          true,
        ),
        // Marked as seen as soon as the last card shows, without waiting for the person to plan a
        // task.
        onRender: () => {
          track('OB view [planner plan by task sidebar]');
          this.#tour?.markAsSeen();
        },
      },
    };
  }
}
