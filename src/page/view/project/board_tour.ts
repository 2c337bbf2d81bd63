/*
 * Decides who may see the onboarding tour of a board, holds the words of one such tour and runs it
 * inside a host view. The constructor listens for what the person does and moves the tour on when
 * an event fits both the project and the step on show. A start replaces the running tour, and its
 * steps leave out what the board already has, unless it is a replay.
 */
import { i18n } from '../../../shared/i18n/current';
import type { AnimationKey } from '../../base/animation_data/animation_data';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { Project } from '../../model/project';
import { cornerStep } from '../onboarding/corner_step';
import type { Onboarding, OnboardingStep } from '../onboarding/onboarding';
import { startTour } from '../onboarding/start_tour';

/** Tours are for those who can do what they show. */
export function canShowOnboarding(project: Project, { user }: EntityStore): boolean {
  const role = project.getUserPermission(user?.id);
  return project.isTypeNormal() && !project.isArchived() && (role === 'ADMIN' || role === 'DEFAULT');
}

/** What differs between the tours of the modes: mostly the words of the steps. */
export interface TourScript {
  seenInfoMessageKey: string;
  picture: AnimationKey;
  createGroup: string;
  createTask: string;
  getOrganized: string;
  end: string;
  onQuit?: () => void;
}

/**
 * A function, so that the texts are looked up at each call and not once when the module is loaded.
 */
export const workflowTour = (): TourScript => ({
  seenInfoMessageKey: 'WEBAPP_ONBOARDING_WORKFLOW',
  picture: 'onboardingUrgencyListsIntro',
  createGroup: i18n.getSingular(
    'Each category is a column, such as "To do" or "Shopping". Click Category to make one.',
  ),
  createTask: i18n.getSingular('Double-click in a column, type a name and press Enter.'),
  getOrganized: i18n.getSingular('Drag a task to another column as the work moves on.'),
  end: i18n.getSingular('Click a task for its details, and tick it when it is done.'),
});

/** Leads through the first category, the first task and the first move. It goes on as the person does each. */
export class BoardTour {
  /**
   * Undefined before the first start and while the person may not see a tour. Listeners and steps
   * read it at the moment they run, so they follow a tour that has been replaced.
   */
  #tour: Onboarding | undefined;

  constructor(
    private readonly host: View,
    private readonly project: Project,
    private readonly entityManager: EntityStore,
    private readonly script: TourScript,
  ) {
    // An event counts only for its own step: a task made while CREATE_GROUP is on show moves
    // nothing on, nor does a group made in another project.
    const did = (stepId: string, projectId: string | null): void => {
      if (projectId === project.id && this.#tour?.getCurrentStepId() === stepId) this.#tour.renderNextStep();
    };
    host.listenTo(Events, 'group/created', (group) => did('CREATE_GROUP', group.get('projectId')));
    host.listenTo(Events, 'task/created', (task) => did('CREATE_TASK', task.get('projectId')));
    host.listenTo(
      Events,
      'task/moved',
      (task, move) => move.hasChangedGroup && did('GET_ORGANIZED', task.get('projectId')),
    );
    host.listenTo(project, 'change:permissions', () => {
      // Covers both directions: who gains the right gets a tour, who loses it has it taken away. A
      // running tour that is still allowed keeps its step.
      if (!this.#tour || !canShowOnboarding(project, entityManager)) this.start(false);
    });
    // If a tour has been started by then, such as a replay, it is kept.
    host.after(0, () => this.#tour ?? this.start(false));
  }

  start(replaying: boolean): void {
    const { host, project, entityManager, script } = this;
    host.removeView('onboarding');
    this.#tour = canShowOnboarding(project, entityManager)
      ? startTour(host, {
          entityManager,
          seenInfoMessageKey: script.seenInfoMessageKey,
          replaying,
          steps: this.#steps(replaying),
        })
      : undefined;
    this.#tour?.on('event:onboarding:quit', () => script.onQuit?.());
  }

  /** Who comes to a board that is in use is not told to begin it. */
  #steps(replaying: boolean): Record<string, OnboardingStep> {
    // A replay makes both answers false, so it has all four steps even on a full board.
    const has = (kind: 'GROUP' | 'TASK'): boolean =>
      !replaying && this.entityManager.getCollection(kind).filterByProjectId(this.project.id).length > 0;
    const hasGroups = has('GROUP');
    const { picture, createGroup, createTask, getOrganized, end } = this.script;
    // The steps are made before startTour returns, when the field doesn't hold the new tour yet,
    // so they get a function to ask for it later.
    const step = (title: string, text: string, isLast = false): OnboardingStep =>
      cornerStep({ picture, title, text, isLast, getTour: () => this.#tour });
    // The keys must match the ids that the listeners compare with. Groups without tasks leave out
    // CREATE_GROUP alone; tasks without groups leave out nothing.
    return {
      ...(!hasGroups && { CREATE_GROUP: step(i18n.getSingular('Start with a category'), createGroup) }),
      ...(!(hasGroups && has('TASK')) && { CREATE_TASK: step(i18n.getSingular('Add your tasks'), createTask) }),
      GET_ORGANIZED: step(i18n.getSingular('Get organized'), getOrganized),
      END: step(i18n.getSingular('You are all set'), end, true),
    };
  }
}
