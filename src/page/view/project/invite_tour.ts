/*
 * Shows a tour of one step, a bubble in the middle and an arrow at the share options, on a host
 * view. It ends when the person puts it off or goes to add a member, and it is taken down when the
 * board's permissions no longer allow it. All of these paths remove the same 'onboarding' view
 * from the host.
 */
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { track } from '../../base/tracking/tracking';
import type { EntityStore } from '../../collection/entities';
import type { Project } from '../../model/project';
import type { Onboarding } from '../onboarding/onboarding';
import { startTour } from '../onboarding/start_tour';
import { canShowOnboarding } from './board_tour';

/** Points at the way to bring others onto the board. */
export class InviteTour {
  #tour: Onboarding | undefined;

  constructor(
    private readonly host: View,
    private readonly board: Project,
    private readonly entityManager: EntityStore,
  ) {
    // A change of permissions can take the tour away but does not bring it up.
    host.listenTo(
      board,
      'change:permissions',
      () => canShowOnboarding(board, entityManager) || host.removeView('onboarding'),
    );
    host.listenTo(Events, 'event:onboarding', ({ event, cb }) => {
      if (event?.type !== 'PROJECT' || event.action !== 'on:click:add:member') return;
      this.#end();
      // The callback waits for the delay given with the event, or zero, on the host's own timer.
      if (cb) host.after(event.callbackDelay ?? 0, cb);
    });
  }

  start(replaying: boolean): void {
    const { host, board, entityManager } = this;
    // Also clears a tour that is still standing from an earlier start.
    if (!canShowOnboarding(board, entityManager)) return host.removeView('onboarding');
    // A minimized header moves the arrow: its offset is -25 instead of -50.
    const isTight = host.el.querySelector('.sub-header-right-section.minimized') !== null;
    this.#tour = startTour(host, {
      entityManager,
      seenInfoMessageKey: 'WEBAPP_ONBOARDING_PROJECT_INVITE',
      showStepsIndicator: false,
      ignoreQuitConfirm: true,
      replaying,
      steps: {
        INVITE: {
          onRender: () => track('OB view [canvas invite others]'),
          bubbles: [
            {
              animationDataKey: 'onboardingProjectInvite',
              colour: 'blue',
              title: i18n.getSingular('Invite your team'),
              text: `<p>${i18n.getSingular('Invite friends & colleagues to this Task Board and reach a shared goal quicker.')}</p>`,
              actionButtons: [{ text: i18n.getSingular('Invite later'), onClick: () => this.#end() }],
              position: { x: { align: 'center' }, y: { align: 'center' } },
              contentPercent: { top: 36, width: 79, height: 48 },
            },
          ],
          arrows: [
            {
              animationDataKey: 'onboardingArrowBlueTopLeft',
              attachTo: '#component-share-options',
              position: { x: { align: 'right', offset: isTight ? -25 : -50 }, y: { align: 'bottom', offset: 10 } },
            },
          ],
        },
      },
    });
  }

  #end(): void {
    // Before any start the comparison yields undefined, not false, so nothing is marked. A tour
    // already removed is not marked either.
    if (this.#tour?.isRemoved === false) this.#tour.markAsSeen();
    this.host.removeView('onboarding');
  }
}
