/*
 * Guides a person through the people sidebar with bubbles and arrows. The sidebar's tour has two
 * steps and starts on request; the two for a chat with one person have a single step and start by
 * themselves. All three go through maybeRenderOnboarding, which checks whether a tour fits now,
 * builds its steps and keeps the running one in #shown. The sidebar's hooks then act on #shown:
 * onChanging clears the drawings before a change, and onChanged redraws them, moves on or tries a
 * one-to-one tour.
 */
import { html } from 'lit-html';
import { onScreen } from '../../../base/on_screen';
import { i18n } from '../../../../shared/i18n/current';
import type { AnimationKey } from '../../../base/animation_data/animation_data';
import { singularMarkup } from '../../../base/i18n/markup';
import { clipPlain } from '../../../base/text/clip';
import { track } from '../../../base/tracking/tracking';
import type { User } from '../../../model/user';
import { signedInUser } from '../../common/signed_in';
import type { Onboarding } from '../../onboarding/onboarding';
import type {
  Later,
  OnboardingArrow,
  OnboardingBubble,
  OnboardingPosition,
  OnboardingStep,
  TourButton,
} from '../../onboarding/records';
import { startTour } from '../../onboarding/start_tour';
import type { PeopleSidebar } from '../sidebar';
import type { PeopleControls } from './expanded_sidebar_content';

/**
 * What a person has seen is noted under these keys, so renaming one would lose that record for its
 * tour.
 */
const chatKey = 'WEBAPP_ONBOARDING_CHAT';
const messagingKey = 'WEBAPP_ONBOARDING_CHAT_ONE_TO_ONE_MESSAGING';
const tasksKey = 'WEBAPP_ONBOARDING_CHAT_ONE_TO_ONE_TASKS';

/** The tour of the sidebar, which the person asks for, and the two that begin by themselves in the chat with another person. */
export class ChatTours {
  /**
   * Set once a tour has started and emptied by its onRemove. While it is undefined, the hooks find
   * no step and nothing to remove.
   */
  #shown: { key: string; tour: Onboarding } | undefined;

  constructor(
    private readonly sidebar: PeopleSidebar,
    private readonly controls: PeopleControls,
  ) {
    const user = signedInUser(sidebar.entityManager);
    // The offer is for newcomers: having seen the tour, or having a single discussion, is enough
    // to withhold it.
    controls.offerTour(!user.hasSeenInfoMessage(chatKey) && !Object.keys(user.get('discussions')).length);
    controls.on('event:start-onboarding-clicked', () => this.maybeRenderOnboarding());
  }

  maybeRenderOnboarding(key = chatKey, replaying = false): void {
    const { sidebar } = this;
    const { entityManager } = sidebar;
    // One guide at a time. Whoever wants to go from one tour to another must therefore remove the
    // first before starting the second.
    if (onScreen.hasGuide) return;
    // The one-to-one tours need another person and the right tab. With 'discussion' open,
    // messagingKey gives true !== true and goes on, while tasksKey gives false !== true and
    // returns. On any other tab it is the reverse.
    if (key !== chatKey && (!this.#person || (key === messagingKey) !== (sidebar.personTab === 'discussion'))) return;
    const onRemove = (): void => (this.#shown = undefined);
    const steps = this.#stepsOf(key, replaying);
    const tour = startTour(sidebar, {
      entityManager,
      seenInfoMessageKey: key,
      showStepsIndicator: false,
      steps,
      replaying,
      onRemove,
    });
    // If no tour came of it, the offer stays as it was and #shown is left alone.
    if (!tour) return;
    this.#shown = { key, tour };
    this.controls.offerTour(false);
  }

  /** The sidebar is changing its width or what it shows. */
  onChanging(): void {
    // One-to-one tours do not survive a change, nor does the step START_CHAT once a chat is being
    // added, since that is what it asks for. Otherwise only the drawings go, and the tour stays in
    // #shown for onChanged to draw again.
    const { key, tour } = this.#shown ?? {};
    const { mode } = this.sidebar;
    if (key !== chatKey || (mode === 'ADD_CHAT' && this.#step === 'START_CHAT')) return tour?.remove();
    tour?.removeBubbles();
    tour?.removeArrows();
  }

  onChanged(): void {
    const step = this.#step;
    const tour = this.#shown?.tour;
    // Any mode entered during the intro counts as its answer, as if the button had been clicked.
    if (step === 'INTRO' && this.sidebar.mode) tour?.renderNextStep();
    else if (step && this.#shown?.key === chatKey) {
      tour?.renderStepBubbles(step, false);
      tour?.renderStepArrows(step, false);
    } else this.#tryOneToOne();
  }

  onTab(): void {
    // The sidebar's tour outlasts a change of tab. A one-to-one tour belongs to its tab, so it is
    // removed first and the one for the new tab is tried after it.
    if (this.#shown?.key === chatKey || this.sidebar.sidebarAnimating) return;
    this.#shown?.tour.remove();
    this.#tryOneToOne();
  }

  onToggleArchivedTasks(): void {
    // The arrow of this step points at the very button that was just used, so the step has done
    // its work.
    if (this.#step === 'COMPLETED_TASKS') this.#shown?.tour.renderNextStep();
  }

  get #step(): string | undefined {
    return this.#shown?.tour.getCurrentStepId();
  }

  /** The other one, while the chat with one other person is shown. */
  get #person(): User | undefined {
    const { entityManager: store, selectedDiscussionId, personTab } = this.sidebar;
    const chat = personTab && store.getCollection('DISCUSSION').get(selectedDiscussionId);
    const other = chat ? chat.getOtherMember(store) : undefined;
    // In a chat with oneself there is no other person, so neither one-to-one tour starts there.
    return other === store.user ? undefined : other;
  }

  #tryOneToOne(replaying = false): void {
    // Both may be tried in turn, because the tab lets at most one through: the first wants
    // 'discussion', the second any other tab.
    for (const key of [messagingKey, tasksKey]) this.maybeRenderOnboarding(key, replaying);
  }

  #stepsOf(key: string, replaying: boolean): Record<string, OnboardingStep> {
    const { sidebar } = this;
    const end = (): void => this.#shown?.tour.remove();
    const gotIt = (onClick = end): TourButton[] => [{ text: i18n.getSingular('Got it'), onClick }];
    // Seen is noted when a step appears, not when its button is clicked. The intro only tracks, so
    // leaving the tour there does not mark it as seen.
    const seen = (event: string) => (): void => {
      this.#shown?.tour.markAsSeen();
      track(event);
    };
    // The width is read when the position is asked for, not when the steps are built, so a redraw
    // after a resize lands correctly. A sidebar of 300 with a menu of 200 and a gap of 50 gives
    // 550; a negative gap lets the bubble overlap the sidebar.
    const beside =
      (gap: number, y: NonNullable<OnboardingPosition['y']>): Later<OnboardingPosition> =>
      (answer) =>
        answer({ x: { align: 'left', offset: sidebar.el.offsetWidth + sidebar.menuWidth + gap }, y });
    // Boards begin at the top. The picture has an empty edge.
    const low = { align: 'bottom', offset: -60 } as const;
    // Between the sidebar and the bubble the open menu has its entries.
    const arrow = (
      animationDataKey: AnimationKey,
      attachTo: Element | string,
      x: number,
      y: { align: string; offset: number },
    ): OnboardingArrow[] =>
      sidebar.menuWidth
        ? []
        : [{ animationDataKey, attachTo, position: { x: { align: 'right', offset: x }, y }, zIndex: 1200 }];

    if (key === messagingKey) {
      const text = singularMarkup(
        "Send messages and view tasks that you've sent and received by selecting the {{sentIcon}} & {{inboxIcon}} icons.",
        { sentIcon: html`<i class="icon-sent"></i>`, inboxIcon: html`<i class="icon-inbox"></i>` },
      );
      const bubble: OnboardingBubble = {
        animationDataKey: 'onboardingChatOneToOneDirectMessage',
        colour: 'blue',
        class: 'waits-for-details',
        title: i18n.getSingular('Direct Message'),
        text: html`<p>${text}</p>`,
        actionButtons: gotIt(),
        position: beside(-50, { align: 'center' }),
        baseResizePercent: 100,
        contentPercent: { top: 55, width: 53, height: 24 },
      };
      return { DIRECT_MESSAGE: { bubbles: [bubble], onRender: seen('OB view [chat message]') } };
    }
    if (key === tasksKey) {
      const userName = clipPlain(this.#person?.getFirstName() ?? '', 20);
      const bubble: OnboardingBubble = {
        animationDataKey: 'onboardingChatOneToOneCompletedTasks',
        colour: 'blue',
        class: 'waits-for-details',
        title: i18n.getSingular('Show completed tasks'),
        text: html`<p>
          ${i18n.getSingular('Click here to see tasks completed by {{userName}} over time.', { userName })}
        </p>`,
        actionButtons: gotIt(),
        position: beside(-240, { align: 'bottom', offset: -60 }),
        baseResizePercent: 70,
        contentPercent: { top: 40, width: 34, height: 22 },
      };
      const arrows = arrow('onboardingArrowBlueBottomLeft', '.toggle-show-archived', 20, {
        align: 'bottom',
        offset: -85,
      });
      return { COMPLETED_TASKS: { bubbles: [bubble], arrows, onRender: seen('OB view [chat completed tasks]') } };
    }
    const intro: OnboardingBubble = {
      animationDataKey: 'onboardingChatIntro',
      colour: 'blue',
      class: 'waits-for-details',
      title: i18n.getSingular('Chat, talk, speak, jibber-jabber...'),
      text: html`<p>${i18n.getSingular('Welcome to Zuvo Chat, click below to learn more.')}</p>`,
      actionButtons: [{ text: i18n.getSingular('Get Started'), onClick: () => this.#shown?.tour.renderNextStep() }],
      position: beside(50, low),
      baseResizePercent: 120,
      contentPercent: { top: 52, width: 58, height: 28 },
    };
    const start: OnboardingBubble = {
      animationDataKey: 'onboardingChatStartChat',
      colour: 'blue',
      class: 'waits-for-details',
      title: i18n.getSingular("Let's begin"),
      text: html`<p>
        ${i18n.getSingular("Invite your friends and colleagues to discuss work you're both involved in.")}
      </p>`,
      actionButtons: gotIt(() => {
        end();
        // Comes after end(), since a guide still on screen would block the next one. A replay is
        // passed on, so the one-to-one tour is replayed too.
        this.#tryOneToOne(replaying);
      }),
      position: beside(60, low),
      baseResizePercent: 60,
      contentPercent: { top: 48, width: 60, height: 27 },
    };
    return {
      INTRO: {
        bubbles: [intro],
        arrows: arrow('onboardingArrowLightBlueLeft', sidebar.el, 10, { align: 'top', offset: 60 }),
        onRender: () => track('OB view [chat intro]'),
      },
      START_CHAT: {
        bubbles: [start],
        arrows: arrow('onboardingArrowLightBlueLeftThin', '.people-head > .new-discussion', 15, {
          align: 'top',
          offset: 0,
        }),
        // Going from the intro straight into ADD_CHAT makes onChanged render this step while its
        // request is already met: it is marked as seen and ended at once. The order matters,
        // because end() empties #shown and markAsSeen would then reach no tour.
        onRender: () => {
          seen('OB view [start chat]')();
          if (sidebar.mode === 'ADD_CHAT') end();
        },
      },
    };
  }
}
