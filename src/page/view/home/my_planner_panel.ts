// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { track } from '../../base/tracking/tracking';
import { getVideo } from '../../base/video/util';
import type { EntityStore } from '../../collection/entities';
import { getZoneOrderedTasks } from '../../model/list_positions/list_positions';
import { Task } from '../../model/task';
import { signedInUser } from '../common/signed_in';
import { startTour } from '../onboarding/start_tour';
import { VideoTutorial } from '../video/video_tutorial';
import { TaskListItem } from './task_list_item';

const zones = ['NOW', 'NEXT', 'LATER'] as const;
/** As in the style sheet. */
const headingHeight = 30;
const rowHeight = 40;

/** How many rows of each zone fit into a height, the first zones first. One row shows even where none fits. */
export function fitRows(counts: readonly number[], height: number): number[] {
  let room = Math.max(height, headingHeight + rowHeight);
  return counts.map((count) => {
    const fitting = Math.min(count, Math.max(Math.floor((room - headingHeight) / rowHeight), 0));
    if (count) room -= headingHeight + count * rowHeight;
    return fitting;
  });
}

/** One's planner in short, for the home screen. Its host gives it a height; it shows the rows that fit. */
export class MyPlannerPanel extends View {
  readonly #store: EntityStore;
  #height = 0;
  #hasOfferedTour = false;

  constructor({ entityManager }: { entityManager: EntityStore }) {
    super(document.createElement('section'));
    this.#store = entityManager;
    this.el.className = 'my-planner-panel';
    for (const kind of ['TASK', 'GROUP', 'PROJECT'] as const) {
      this.listenTo(entityManager.getCollection(kind), 'settled', () => this.requestRender());
    }
    if (getVideo('planner')) {
      const options = { entityManager, videoIndex: 'planner', videoKey: 'VIDEO_PROMPT_PLANNER' } as const;
      this.addView('video', new VideoTutorial(options)).render();
    }
    const sizes = new ResizeObserver(([entry]) => {
      this.#height = entry?.contentRect.height ?? 0;
      this.requestRender();
    });
    this.own(() => sizes.disconnect());
    this.after(0, () => this.el.querySelectorAll('.planner-tasks').forEach((area) => sizes.observe(area)));
    this.initTooltips();
  }

  protected override template(): TemplateResult {
    const entityManager = this.#store;
    const userId = signedInUser(entityManager).id;
    const planned = zones.map((zone) => getZoneOrderedTasks({ zone, userId, entityManager }).models);
    const shown = fitRows(
      planned.map(({ length }) => length),
      this.#height,
    );
    const count = planned.flat().length;
    const hasCompleted = entityManager.getCollection('TASK').filterByCompleted().length > 0;
    if (hasCompleted) this.#maybeRenderOnboarding();
    this.getView('video')?.el.classList.toggle('minimized', count > 0);
    const drawZone = (zone: (typeof zones)[number], at: number): unknown => {
      const tasks = planned[at]?.slice(0, shown[at]) ?? [];
      if (!tasks.length) return nothing;
      return html`<h3 class="entity-list-header">${Task.GetFriendlyZoneName(zone)}</h3>
        <ul class="entity-list">
          ${repeat(
            tasks,
            ({ id }) => id,
            (task) => TaskListItem(task, entityManager),
          )}
        </ul>`;
    };
    const link = (className: string, label: string, contentId: 'overview-action-zone' | 'overview-archived'): unknown =>
      html`<button
        type="button"
        class="btn small ${className}"
        @click=${() => Events.trigger('controller/load/view', contentId)}
      >
        ${label}
      </button>`;
    return html`<header>
        <h2>${i18n.getSingular('My Planner')} <span class="muted numbers">${count ? `(${count})` : nothing}</span></h2>
        ${link('view-planner-button', i18n.getSingular('Open planner'), 'overview-action-zone')}
      </header>
      <div class="planner-tasks">
        ${count ? zones.map(drawZone) : html`<div class="empty"><p>${i18n.getSingular('Nothing is planned yet.')}</p></div>`}
      </div>
      ${this.slot('video')}
      ${hasCompleted ? link('btn-quiet view-completed-tasks-button', i18n.getSingular('Completed Tasks'), 'overview-archived') : nothing}`;
  }

  #maybeRenderOnboarding(): void {
    if (this.#hasOfferedTour || this.#store.user?.hasSeenInfoMessage('WEBAPP_COMPLETED')) return;
    this.#hasOfferedTour = true;
    const tour = startTour(this, {
      entityManager: this.#store,
      seenInfoMessageKey: 'WEBAPP_ONBOARDING_COMPLETED',
      steps: {
        INTRO: {
          onRender: () => {
            track('OB view [completed]');
            tour?.markAsSeen();
          },
          bubbles: [
            {
              animationDataKey: 'onboardingCompletedIntro',
              colour: 'blue',
              title: i18n.getSingular('Completed Tasks'),
              text: `<p>${i18n.getSingular("See how far you've come with everything that's been completed.")}</p>`,
              actionButtons: [{ text: i18n.getSingular('Got it'), onClick: () => this.removeView('onboarding') }],
              position: { x: { align: 'center' }, y: { align: 'center' } },
              contentPercent: { top: 42, width: 32, height: 18 },
              baseResizePercent: 80,
            },
          ],
        },
      },
    });
  }
}
