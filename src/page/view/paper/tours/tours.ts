/*
 * Decides when a mind map offers a tour and moves the running one along. An introduction is
 * considered when the map has loaded; feature tours are considered after a pause without typing,
 * and the one for tasks when the task details open. Events of the map, its model and the members
 * dialog then pass or end a step, but only if the tour stands at that very step, so late or
 * repeated events do no harm. The steps come from their own builders and reach back through the
 * Guide that MapTours implements.
 */
import { conf } from '../../../base/conf';
import { Events } from '../../../base/halvoran/events';
import { onScreen } from '../../../base/on_screen';
import type { PaperItem } from '../../../model/paper_item';
import { isFilling } from '../../board/filling';
import type { Onboarding } from '../../onboarding/onboarding';
import { startTour } from '../../onboarding/start_tour';
import type { MindMap } from '../mindmap';
import { offerControlPointHint, showMapHint } from './hints';
import {
  autoHideSteps,
  brindlewickSteps,
  categoriesSteps,
  centreAboveBubbles,
  collapseSteps,
  type Guide,
  introductionSteps,
  type Steps,
  taskCreatedSteps,
  treeTourKey,
} from './steps';

/** How large a map is before a tour shows the means to keep it in order. */
const counts = { categories: 25, collapse: { level: 3, children: 5 }, autoHide: { level: 4, branches: 30 } };
/** Somebody who types branch after branch is left to it. */
const calmMs = 1500;

/** Offers each tour of the map once, when the map has grown to where it helps, and moves it on as the person does what it asks. */
export class MapTours implements Guide {
  /**
   * May still hold a tour that has been removed, so the rest of the class reads it through the
   * getter.
   */
  #tour: Onboarding | undefined;
  /**
   * The item now being edited, and whether it was a branch without text when editing began. That
   * is how a newly written branch is told from a changed one.
   */
  #edited: { item: PaperItem; wasEmpty: boolean } | undefined;
  /**
   * Cancels the pending offer, if there is one.
   */
  #dropOffer: (() => void) | undefined;

  constructor(readonly map: MindMap) {
    const { model } = map;
    map.once('paperViewLoaded', () => {
      this.maybeRenderOnboarding();
      this.#offerSoon();
    });
    map.on('editingChanged', (item) => this.#onEditing(item));
    // A single selected branch is not enough, since the step asks for a second one.
    map.on('selectionChanged', (change) => change.new.length > 1 && this.#passStep('SELECT_BRANCHES'));
    map.on('autoCollapseChanged', () => this.#endAt('AUTO_HIDE'));
    map.listenTo(model, 'subheader:moreButtonClicked', () => this.#endAt('AUTO_HIDE'));
    map.listenTo(model, 'change:members', () => model.getMemberUserIds().length > 1 && this.#passStep('INVITE'));
    map.listenTo(Events, 'event:onboarding', ({ event, cb }) => {
      // The dialog reports both its opening and its closing here. Opening only hides the INVITE
      // step, and closing passes it, whether or not anybody was added.
      if (event.type !== 'PAPER' || !['on:members:modal:closed', 'on:click:add:member'].includes(event.action)) return;
      if (event.action === 'on:members:modal:closed') this.#passStep('INVITE');
      else if (this.#isAt('INVITE')) this.tour?.hideCurrentStep();
      // The callback runs whatever the tour is doing, because the sender may wait for it even when
      // no step is at INVITE.
      if (cb) map.after(event.callbackDelay ?? 0, cb);
    });
    this.#followItems();
  }

  get tour(): Onboarding | undefined {
    return this.#tour?.isRemoved ? undefined : this.#tour;
  }

  #isAt(stepId: string): boolean {
    return this.tour?.getCurrentStepId() === stepId;
  }

  #passStep(stepId: string): void {
    if (this.#isAt(stepId)) this.tour?.renderNextStep();
  }

  #endAt(stepId: string): void {
    if (this.#isAt(stepId)) this.tour?.remove();
  }

  /**
   * Tells whether a tour may be offered now: no other guide is on screen, the map is not being
   * animated into place, and a user who is not anonymous has yet to see this key.
   */
  #isDue(key: string): boolean {
    const { user } = this.map.entityManager;
    const isBusy = onScreen.hasGuide || this.map.model.marks.animateCreation;
    return !isBusy && user !== undefined && !user.isAnonUser() && !user.hasSeenInfoMessage(key);
  }

  #start(seenInfoMessageKey: string, steps: Steps, { showStepsIndicator = true, replaying = false } = {}): void {
    const { entityManager } = this.map;
    this.#tour = startTour(this.map, { entityManager, seenInfoMessageKey, steps, showStepsIndicator, replaying });
  }

  // The introduction

  maybeRenderOnboarding(replaying = false): void {
    const { model, entityManager, layout } = this.map;
    const ofStyle = model.isOrganicTheme() ? 'WEBAPP_ONBOARDING_MINDMAP_ORGANIC' : treeTourKey;
    const key = conf.isBrindlewick ? 'WEBAPP_ONBOARDING_BRINDLEWICK' : ofStyle;
    // A map with branches, or one still being filled, needs no introduction. A replay and the
    // Brindlewick build skip this check.
    if (!replaying && !conf.isBrindlewick && (layout.node?.allChildren.length || isFilling(model))) return;
    const mayDo = model.isUserMember(entityManager.user?.id) && this.map.may('paperItem/create');
    // A replay ignores membership and seen keys, but still gives way to a guide already on screen.
    if (replaying ? onScreen.hasGuide : !mayDo || !this.#isDue(key)) return;
    // Kept in a variable because the quit listener compares the step that was left with this very
    // INTRO object.
    const steps = conf.isBrindlewick ? brindlewickSteps(this) : introductionSteps(this);
    this.#start(key, steps, { replaying });
    // Whoever sees the guide again has chosen a look long ago.
    if (!replaying)
      this.tour?.once('event:onboarding:quit', (step) => step && step === steps['INTRO'] && this.showFirstLook());
  }

  /**
   * Reached from the INTRO button and also when the person quits at INTRO. In the second case the
   * tour may be gone already, so hiding it and passing INTRO have no effect.
   */
  showFirstLook(): void {
    const { map } = this;
    const node = map.getCentralIdea();
    if (!node) return;
    this.tour?.hideCurrentStep();
    map.selectionHandler.selectModel(node, { centre: true, pan: true });
    map.focus();
    map.trigger('showEditor', { node, tab: 'style', minimal: true, done: () => this.#passStep('INTRO') });
  }

  /**
   * Runs when editing starts, moves to another item or stops. The item edited before is judged
   * only after the new one has been recorded.
   */
  #onEditing(item: PaperItem | undefined): void {
    const { map } = this;
    const ended = this.#edited;
    this.#edited = item && { item, wasEmpty: item.isNode() && !item.getLabel() };
    this.#dropOffer?.();
    // Starting to type a branch counts as an answer to INTRO, so nobody is forced to choose a look
    // first.
    if (item?.isNode()) this.#passStep('INTRO');
    // Put off by a turn, so that the work going on in this event is finished before the branch is
    // measured.
    if (item && this.tour) map.after(0, () => centreAboveBubbles(map, item));
    if (!ended?.wasEmpty) return;
    map.after(0, () => {
      // A branch left empty, or removed meanwhile, does not count as added.
      if (!ended.item.getLabel() || !map.paperItems.get(ended.item.id)) return;
      // One branch passes one step at most. Trying both ids in turn would let the first branch
      // carry the tour past ADD_CHILD_BRANCH as well.
      this.#passStep(this.#isAt('ADD_BRANCH') ? 'ADD_BRANCH' : 'ADD_CHILD_BRANCH');
      if (!this.tour) offerControlPointHint(map, ended.item);
      this.#offerSoon();
    });
  }

  // Tours of single features

  #offerSoon(): void {
    // Replaces an offer still waiting, so the 1500 ms count from the latest call.
    this.#dropOffer?.();
    this.#dropOffer = this.map.after(calmMs, () => this.#offerFeatureTour());
  }

  #offerFeatureTour(): void {
    const { map } = this;
    const { layout, model } = map;
    // Nothing is offered during editing, layout or a presentation, nor over an open dialog or
    // menu. The offer is not repeated from here; the next written branch sets up a new one.
    const isOccupied = this.#edited || layout.isBusy() || map.presentingBookmarks || model.isPresentationActive();
    if (!layout.node || isOccupied || document.querySelector('.modal, .popover, [role="menu"]')) return;
    const [categories, collapse, autoHide] = ['CATEGORIES', 'COLLAPSE', 'AUTO_HIDE'].map((name) =>
      this.#isDue(`${treeTourKey}_${name}`),
    );
    // The tree is walked only if at least one tour is still due.
    const nodes = categories || collapse || autoHide ? layout.flattenTree(layout.node, true) : [];
    // At depth 2 a branch is at level 3, so six children there make the map crowded, while five do
    // not.
    const isCrowded = nodes.some(
      ({ depth, allChildren }) =>
        Math.abs(depth) + 1 >= counts.collapse.level && allChildren.length > counts.collapse.children,
    );
    const isDeep =
      nodes.length >= counts.autoHide.branches && nodes.some(({ depth }) => Math.abs(depth) >= counts.autoHide.level);
    // At most one tour starts per offer, in the order categories, collapse, autohide. The others
    // wait for a later offer.
    if (categories && nodes.length >= counts.categories) {
      this.#start(`${treeTourKey}_CATEGORIES`, categoriesSteps(this), { showStepsIndicator: false });
    } else if (collapse && isCrowded) this.#start(`${treeTourKey}_COLLAPSE`, collapseSteps(this));
    else if (autoHide && isDeep && !model.isOrganicTheme()) {
      // The click has to come before the start: the more button's event ends a tour that stands at
      // AUTO_HIDE.
      document.querySelector<HTMLElement>('#sub-header .more-bar')?.click();
      this.#start(`${treeTourKey}_AUTO_HIDE`, autoHideSteps(this));
    }
  }

  #followItems(): void {
    const { map } = this;
    const key = `${treeTourKey}_TASK_CREATED`;
    let hasAddedTask = false;
    map.listenTo(map.paperItems, 'settled', (news) => {
      // Changes made by other people neither end a step nor lead to the task tour.
      if (news.origin !== 'own') return;
      if (news.added.some((item) => item.getType() === 'category')) this.#endAt('MULTI_SELECT_BAR');
      // Stays true once set, so that later changes do not undo it before the details open. Closing
      // the details resets it.
      hasAddedTask ||= news.changed.some((item) => news.hasChanged(item, 'linkedEntities') && item.getTaskIds().length);
    });
    const details = document.getElementById('task-details');
    const ending = new AbortController();
    const { signal } = ending;
    const offer = (): void => {
      if (hasAddedTask && this.#isDue(key)) this.#start(key, taskCreatedSteps(this));
    };
    const withdraw = (): void => {
      hasAddedTask = false;
      this.#endAt('TASK_CREATED');
    };
    details?.addEventListener('opened', offer, { signal });
    details?.addEventListener('closing', withdraw, { signal });
    // The two listeners sit on an element found through the document, not one of the map's own, so
    // the map is handed the abort that takes both off.
    map.own(() => ending.abort());
  }
}

export function offerTours(map: MindMap): void {
  // Nothing is to come between a person and the thoughts that a capture map is for.
  if (!map.isGuided || map.entityManager.user?.isRenderer() || map.model.isCaptureTheme()) return;
  const tours = new MapTours(map);
  showMapHint(map);
  // Lets the map replay the introduction by itself, without knowing about MapTours.
  map.provide({ maybeRenderOnboarding: (isReplay) => tours.maybeRenderOnboarding(isReplay) });
}
