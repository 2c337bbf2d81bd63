import { i18n } from '../../../shared/i18n/current';
import type { AnimationKey } from '../../base/animation_data/animation_data';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { Project } from '../../model/project';
import type { Onboarding, OnboardingStep } from '../onboarding/onboarding';
import { startTour } from '../onboarding/start_tour';
import type { Workflow } from './workflow';

/** Tours are for those who can do what they show. */
export function canShowOnboarding(project: Project, { user }: EntityStore): boolean {
  const role = project.getUserPermission(user?.id);
  return project.isTypeNormal() && !project.isArchived() && (role === 'ADMIN' || role === 'DEFAULT');
}

/** Leads through the first category, the first task and the first move. It goes on as the person does each. */
export class WorkflowTour {
  #tour: Onboarding | undefined;

  constructor(
    private readonly host: View,
    private readonly workflow: Workflow,
  ) {
    const { project } = workflow;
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
      if (!this.#tour || !canShowOnboarding(project, workflow.entityManager)) this.start(false);
    });
    host.after(0, () => this.#tour ?? this.start(false));
  }

  start(replaying: boolean): void {
    const { host } = this;
    const { project, entityManager } = this.workflow;
    host.removeView('onboarding');
    this.#tour = canShowOnboarding(project, entityManager)
      ? startTour(host, {
          entityManager,
          seenInfoMessageKey: 'WEBAPP_ONBOARDING_WORKFLOW',
          replaying,
          ignoreQuitConfirm: true,
          steps: this.#steps(),
        })
      : undefined;
  }

  #steps(): Record<string, OnboardingStep> {
    const step = (animationDataKey: AnimationKey, title: string, text: string, isLast = false): OnboardingStep => ({
      ...(isLast && { onRender: () => this.#tour?.markAsSeen() }),
      bubbles: [
        {
          animationDataKey,
          colour: 'blue',
          title,
          text: `<p>${text}</p>`,
          actionButtons: [
            isLast
              ? { text: i18n.getSingular('Got it'), onClick: () => this.#tour?.quit() }
              : { text: i18n.getSingular('Next'), onClick: () => this.#tour?.renderNextStep() },
          ],
          actionLinks: isLast ? [] : ['quit'],
          // Out of the way of the work that it asks for.
          position: { x: { align: 'right', offset: 24 }, y: { align: 'bottom', offset: 24 } },
          contentPercent: { top: 42, width: 62, height: 40 },
          baseResizePercent: 92,
        },
      ],
    });
    const picture = 'onboardingUrgencyListsIntro';
    return {
      CREATE_GROUP: step(
        picture,
        i18n.getSingular('Start with a category'),
        i18n.getSingular('Each category is a column, such as "To do" or "Shopping". Click Category to make one.'),
      ),
      CREATE_TASK: step(
        picture,
        i18n.getSingular('Add your tasks'),
        i18n.getSingular('Double-click in a column, type a name and press Enter.'),
      ),
      GET_ORGANIZED: step(
        picture,
        i18n.getSingular('Get organized'),
        i18n.getSingular('Drag a task to another column as the work moves on.'),
      ),
      END: step(
        picture,
        i18n.getSingular('You are all set'),
        i18n.getSingular('Click a task for its details, and tick it when it is done.'),
        true,
      ),
    };
  }
}
