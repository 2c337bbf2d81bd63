/*
 * Builds the steps of the mind map tours as plain records: a bubble with words and a picture,
 * buttons, sometimes arrows, and a function to run when the step is rendered. Each builder takes a
 * Guide and returns its steps under ids, which the guide's owner uses to move on or end the tour
 * when the person acts on the map. The steps are made before their tour exists, so the handlers
 * read guide.tour when they run and must not capture it while building. The order of the keys is
 * the order in which the steps follow each other.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { AnimationKey } from '../../../base/animation_data/animation_data';
import { Events } from '../../../base/halvoran/events';
import { openDialog } from '../../../base/overlay/dialog';
import { track } from '../../../base/tracking/tracking';
import { getVideo } from '../../../base/video/util';
import type { PaperItem } from '../../../model/paper_item';
import type { Onboarding } from '../../onboarding/onboarding';
import type { OnboardingBubble, OnboardingPosition, OnboardingStep, TourButton } from '../../onboarding/records';
import { VideoPopup } from '../../video/popup';
import type { MindMap } from '../mindmap';

export type Steps = Record<string, OnboardingStep>;

/** What the steps of a tour act on. */
export interface Guide {
  map: MindMap;
  /**
   * Undefined before a tour has started, and possibly after it is over, hence the optional calls
   * throughout the steps.
   */
  readonly tour: Onboarding | undefined;
  /** Opens the looks of the central idea, and goes on when they close. */
  showFirstLook(): void;
}

/**
 * Also the prefix of the keys for the feature tours, as in WEBAPP_ONBOARDING_MINDMAP_COLLAPSE.
 * Changing it would make every user who has seen these tours count as new to them.
 */
export const treeTourKey = 'WEBAPP_ONBOARDING_MINDMAP';

type Words = Pick<
  OnboardingBubble,
  'title' | 'text' | 'colour' | 'actionButtons' | 'actionLinks' | 'position' | 'class'
>;

/** Where the words stand in each picture, and its size. */
const shapes = {
  onboardingMindMapIntro: [72, { top: 38, width: 72, height: 56 }],
  onboardingMindMapAddCategories: [90, { top: 48, left: 30, width: 48, height: 37 }],
  onboardingMindMapSelectBranches: [70, { top: 48, width: 60, height: 32 }],
  onboardingMindMapMultiSelectBar: [65, { top: 49, width: 52, height: 25 }],
  onboardingMindMapCollapse: [90, { top: 38, width: 41, height: 33 }],
  onboardingMindMapAutohide: [80, { top: 36, width: 45, height: 37 }],
  onboardingMindMapTaskCreated: [80, { top: 33, width: 80, height: 52 }],
  onboardingProjectInvite: [72, { top: 36, width: 79, height: 48 }],
} as const satisfies Partial<Record<AnimationKey, unknown>>;

/**
 * Used by steps that speak of no particular spot on the map.
 */
const centre: OnboardingPosition = { x: { align: 'center' }, y: { align: 'center' } };
/** The offsets are those of the picture, whose edges may lie far from the bubble in it. */
const corner = (align: 'left' | 'right', x: number, y: number): OnboardingPosition => ({
  x: { align, offset: x },
  y: { align: 'bottom', offset: y },
});
/** New branches grow to the right of the middle. */
const aside = corner('left', 16, 16);

/** About as high as a bubble is. */
const covered = 330;
/** With the plus of a branch. */
const margin = 60;
/**
 * In the middle of what the bubbles leave free: they stand at the lower edge, and a young map grows to the sides. The central idea stays
 * in sight beside it while there is room.
 */
export function centreAboveBubbles(map: MindMap, item: PaperItem): void {
  const { scroller } = map;
  // The bounds are read within the callback, so they are those of the moment when the scroller
  // asks for them. An item without bounds yields undefined in place of a rectangle.
  scroller.centreOnRect(() => {
    const bounds = map.getBoundsForModel(item);
    if (!bounds) return undefined;
    const idea = map.getCentralIdea();
    // Without a central idea, or without bounds for it, the item stands in for it and the union
    // below is just the item.
    const middle = (idea && map.getBoundsForModel(idea)) ?? bounds;
    const x = Math.min(bounds.x, middle.x);
    // For an item at x 300, 100 wide, and an idea at x -80, 160 wide, the union starts at -80 and
    // is 400 + 80 = 480 wide.
    const width = Math.max(bounds.x + bounds.width, middle.x + middle.width) - x;
    // The rectangle is made taller at its lower end, so that centring it lifts the item above the
    // bubble. The division keeps the added strip 330 pixels high on screen at any zoom: at 0.5 it
    // is 660 map units.
    const height = bounds.height + covered / scroller.zoom;
    // The union of 480 units at zoom 1 needs 480 + 120 = 600 pixels, so the scroller must be wider
    // than 600. Otherwise only the item is centred and the idea may slide out of sight.
    const hasRoom = width * scroller.zoom + 2 * margin < scroller.size.width;
    return { ...(hasRoom ? { x, width } : { x: bounds.x, width: bounds.width }), y: bounds.y, height };
  });
}

/**
 * Makes the common form of a step from a picture and its words. The words are spread after the
 * defaults, so a caller can replace the blue colour or the position, while the prepared text comes
 * last and wins over the raw one.
 */
function step(picture: keyof typeof shapes, words: Words, onRender?: () => void): OnboardingStep {
  // The first entry of a shape is the resize percentage, the second the box for the words.
  const [baseResizePercent, contentPercent] = shapes[picture];
  // Plain strings get a paragraph of their own. Templates are taken as they are, since filled()
  // has already wrapped them.
  const text = typeof words.text === 'string' ? html`<p>${words.text}</p>` : (words.text ?? '');
  const bubble = { animationDataKey: picture, colour: 'blue', baseResizePercent, contentPercent } as const;
  // The keys stay with the map: a step may come between two of them.
  return {
    bubbles: [{ ...bubble, position: aside, leavesFocus: true, ...words, text }],
    ...(onRender && { onRender }),
  };
}

/** As branches carry it. */
const foldMark = html`<span class="fold-mark expanded-indicator"></span>`;
const icon = (name: string): TemplateResult => html`<i class="onboarding-icon icon-${name}"></i>`;

/** A translated sentence with pictures in the places of its placeholders. */
function filled(translate: (marks: Record<string, string>) => string, parts: Record<string, unknown>): TemplateResult {
  // Each placeholder is given its own name between two control characters that ordinary text does
  // not contain, so the translation can put the placeholders in any order.
  const marks = Object.fromEntries(Object.keys(parts).map((name) => [name, `\u0001${name}\u0001`]));
  // "Click {{taskIcon}} on your branch" splits into "Click ", "taskIcon" and " on your branch".
  // Names therefore land at odd places, even when a sentence begins with a placeholder, because an
  // empty piece then comes first.
  const pieces = translate(marks).split('\u0001');
  return html`<p>${pieces.map((piece, at) => (at % 2 ? parts[piece] : piece))}</p>`;
}

/**
 * Only removes the tour. Marking it as seen is left to the step that carries the button, which
 * does so when rendered.
 */
const gotIt = (guide: Guide): TourButton => ({ text: i18n.getSingular('Got it'), onClick: () => guide.tour?.remove() });
const next = (guide: Guide, text = i18n.getSingular('Next')): TourButton => ({
  text,
  onClick: () => guide.tour?.renderNextStep(),
});
/**
 * Meant for the last step of a tour: rendering it is enough for the tour to count as seen, whether
 * or not the person presses the button.
 */
const seen = (guide: Guide, name: string) => (): void => {
  track(`OB view [mindmap ${name}]`);
  guide.tour?.markAsSeen();
};

/**
 * The same steps serve tree and organic maps, except that MOVE_BRANCH is put in for organic ones
 * only. The two steps for adding branches have no button to go on with; MapTours passes them when
 * a new branch has received its text.
 */
export function introductionSteps(guide: Guide): Steps {
  const { map } = guide;
  // With nothing selected the view stays where it is, but the step is still tracked.
  const centred = (name: string) => (): void => {
    const selected = map.getSelectedModel();
    if (selected) centreAboveBubbles(map, selected);
    track(`OB view [mindmap ${name}]`);
  };
  const doing = (title: string, text: string, name: string, actionButtons: TourButton[] = []): OnboardingStep =>
    step('onboardingMindMapIntro', { title, text, actionButtons, actionLinks: ['dismiss'] }, centred(name));
  // Used by MOVE_BRANCH alone. Somebody who has seen the tree introduction goes straight to END,
  // past EDIT and INVITE; others go on to EDIT.
  const passKnown = (): void => {
    // The two steps that follow are the same in both introductions.
    const isKnown = map.entityManager.user?.hasSeenInfoMessage(treeTourKey);
    if (isKnown) guide.tour?.renderStep('END', true);
    else guide.tour?.renderNextStep();
  };
  // Hides the bubble without ending the step. MapTours moves on from INVITE when the members
  // dialog reports that it is closed or when the map gains a second member.
  const invite = (): void => {
    guide.tour?.hideCurrentStep();
    Events.trigger('event:onboarding', { event: { type: 'PAPER', action: 'add:member:click' } });
  };
  return {
    INTRO: step(
      'onboardingMindMapIntro',
      {
        title: i18n.getSingular('Your first Mind Map'),
        text: i18n.getSingular('Every map grows from one central idea. Begin by choosing a look for yours.'),
        actionButtons: [{ text: i18n.getSingular('Show me'), onClick: () => guide.showFirstLook() }],
        actionLinks: ['dismiss'],
      },
      () => {
        // Nothing need be selected yet at this point, so the idea itself is centred instead of the
        // selection that later steps use.
        const idea = map.getCentralIdea();
        if (idea) centreAboveBubbles(map, idea);
      },
    ),
    ADD_BRANCH: doing(
      i18n.getSingular('Add a branch'),
      i18n.getSingular('Press Tab or click the plus. Type a thought, then press Enter.'),
      'add branch',
    ),
    ADD_CHILD_BRANCH: doing(
      i18n.getSingular('Go one level deeper'),
      i18n.getSingular('Press Tab again to give the selected branch a branch of its own.'),
      'add child branch',
    ),
    ...(map.model.isOrganicTheme() && {
      MOVE_BRANCH: doing(
        i18n.getSingular('Put it where you like'),
        i18n.getSingular('Drag a branch to move it. All that grows from it comes along.'),
        'move branch',
        [{ text: i18n.getSingular('Next'), onClick: passKnown }],
      ),
    }),
    EDIT: {
      ...doing(
        i18n.getSingular('Make it yours'),
        i18n.getSingular('The sidebar holds the colors, images, notes and tasks of a branch.'),
        'edit branch',
        [next(guide)],
      ),
      // Opens the sidebar ahead of the bubble that speaks of it. It must not take the focus, or
      // the keys would no longer reach the map. A branch still marked localAdd is passed over, and
      // the sidebar is then not opened from here.
      preRender: () => {
        const selected = map.getSelectedModel();
        if (selected && !selected.marks.localAdd)
          Events.trigger('newSidebar/show', selected, { editorTabId: 'style', takesFocus: false });
      },
    },
    INVITE: step(
      'onboardingProjectInvite',
      {
        title: i18n.getSingular('Think together'),
        text: i18n.getSingular('Everybody on a map sees each new branch at once.'),
        actionButtons: [
          { text: i18n.getSingular('Add people'), onClick: invite },
          next(guide, i18n.getSingular('Later')),
        ],
      },
      () => {
        // The step passes itself by when the map already has a second member or the person may not
        // add one. It is tracked only if it stays.
        if (map.model.getMemberUserIds().length > 1 || !map.model.hasMemberAddPermission())
          guide.tour?.renderNextStep();
        else track('OB view [mindmap invite]');
      },
    ),
    END: step(
      'onboardingMindMapIntro',
      {
        title: i18n.getSingular('That is all you need'),
        text: i18n.getSingular('Right-click a branch to see what else it can do.'),
        actionButtons: [gotIt(guide)],
      },
      seen(guide, 'end'),
    ),
  };
}

/**
 * These steps depend on buttons alone and wait for nothing on the map. The tour counts as seen
 * once the third step is rendered, so somebody who leaves before that has not had it marked here.
 */
export function brindlewickSteps(guide: Guide): Steps {
  // The position given here replaces the usual corner, as these bubbles stand in the middle.
  const say = (title: string, text: string, button: TourButton, onRender?: () => void): OnboardingStep =>
    step('onboardingMindMapAddCategories', { title, text, actionButtons: [button], position: centre }, onRender);
  return {
    INTRO_BRINDLEWICK: say(
      i18n.getSingular('Your first AI brainstorm'),
      i18n.getSingular("Welcome to your first AI-powered brainstorm! Click 'next' to get started."),
      next(guide),
    ),
    GET_AI_RESPONSE: say(
      i18n.getSingular('Accessing the AI on the fly'),
      i18n.getSingular(
        'Click a branch then click the AI menu at the top of the screen to select a generation type to expand on, question or explain an idea.',
      ),
      next(guide),
    ),
    STRUCTURING_INPUT: say(
      i18n.getSingular('Structuring Input For Better Results'),
      i18n.getSingular(
        "When requesting AI generations, try to structure your input as if you are asking someone 'help me generate ideas about...' or to 'explain...'.",
      ),
      gotIt(guide),
      () => guide.tour?.markAsSeen(),
    ),
  };
}

/**
 * Goes from a button to two steps that wait for the person. SELECT_BRANCHES offers no button to go
 * on and is passed when more than one item is selected; MULTI_SELECT_BAR ends when the user adds a
 * category, or by its button.
 */
export const categoriesSteps = (guide: Guide): Steps => ({
  ADD_CATEGORIES: step(
    'onboardingMindMapAddCategories',
    {
      title: i18n.getSingular('Add categories'),
      text: i18n.getSingular(
        'Group linked ideas together by creating a category. (These can come in handy when you want to find a branch later.)',
      ),
      actionButtons: [next(guide, i18n.getSingular('Show me'))],
      actionLinks: ['dismiss'],
      position: centre,
    },
    () => track('OB view [mindmap add categories]'),
  ),
  SELECT_BRANCHES: step(
    'onboardingMindMapSelectBranches',
    {
      colour: 'red',
      title: i18n.getSingular('First, select your branches'),
      text: filled(
        (marks) =>
          i18n.getSingular(
            'Simply select a branch to begin. Then, hover over another branch and click {{selectorIcon}} to select it.',
            marks,
          ),
        { selectorIcon: html`<span class="multi-selector-circle"></span>` },
      ),
      actionLinks: ['dismiss'],
      position: corner('left', -16, -70),
      class: 'mindmap-select-branches',
    },
    () => track('OB view [mindmap select branches]'),
  ),
  MULTI_SELECT_BAR: {
    ...step(
      'onboardingMindMapMultiSelectBar',
      {
        colour: 'orange',
        title: i18n.getSingular("Here's the Multi-Select bar"),
        text: filled(
          (marks) =>
            i18n.getSingular(
              'Now that your branches are selected, you can style, hide, remove or categorize them. To add a category, click {{addCategoryIcon}}',
              marks,
            ),
          { addCategoryIcon: icon('category') },
        ),
        actionButtons: [gotIt(guide)],
        position: corner('right', -40, -110),
        class: 'mindmap-multi-select-bar',
      },
      seen(guide, 'multi-select bar'),
    ),
    arrows: [
      {
        animationDataKey: 'onboardingArrowBlueBottomLeft',
        attachTo: '#multi-select-toolbar-container',
        position: { x: { offset: 140 }, y: { offset: -84 } },
      },
    ],
  },
});

/**
 * A tour of one step, so it is marked as seen as soon as it appears.
 */
export const collapseSteps = (guide: Guide): Steps => ({
  COLLAPSE: step(
    'onboardingMindMapCollapse',
    {
      colour: 'orange',
      title: i18n.getSingular('Need some space?'),
      text: filled(
        (marks) =>
          i18n.getSingular(
            'Simply click {{collapseIcon}} on a "parent" branch to hide its child branches. You can show them later when you need to by clicking {{expandIcon}}',
            marks,
          ),
        { collapseIcon: foldMark, expandIcon: html`<span class="fold-mark">7</span>` },
      ),
      actionButtons: [gotIt(guide)],
      position: corner('right', -110, -80),
    },
    seen(guide, 'collapse'),
  ),
});

export function autoHideSteps(guide: Guide): Steps {
  // There may be no video to show. The advice then stands alone, without the sentence that would
  // link to it.
  const video = getVideo('mindMapOptions');
  const watch = (): void => void (video && openDialog(new VideoPopup(video)));
  const videoLink = html`<button type="button" class="link watch-video" @click=${watch}>
    ${i18n.getSingular('video')}
  </button>`;
  // Uses the same fold mark that branches carry, so that the reader recognizes it on the map.
  const advice = filled(
    (marks) =>
      i18n.getSingular(
        'Short on space? Use Autohide to only show branch content when selected. Or simply tap {{collapseIcon}} on a branch to hide branches individually.',
        marks,
      ),
    { collapseIcon: foldMark },
  );
  // The full stop is added after translation and so becomes the last piece, right behind the
  // button.
  const more = filled(
    (marks) => `${i18n.getSingular('For more on Mind Map options watch our {{videoLink}}', marks)}.`,
    {
      videoLink,
    },
  );
  const words: Words = {
    title: 'Autohide',
    text: html`${advice}${video ? more : ''}`,
    actionButtons: [gotIt(guide)],
    position: { x: { align: 'right', offset: 580 }, y: { align: 'top', offset: 140 } },
  };
  // The arrow is attached to #auto-focus, so whatever holds that element has to be open before
  // this step is shown. MapTours clicks the more bar first for that reason.
  return {
    AUTO_HIDE: {
      ...step('onboardingMindMapAutohide', words, seen(guide, 'autohide')),
      arrows: [
        {
          animationDataKey: 'onboardingArrowPurpleRightThin',
          attachTo: '#auto-focus',
          position: { x: { offset: -124 }, y: { offset: 0 } },
        },
      ],
    },
  };
}

/**
 * Unlike the other feature tours, this one is marked as seen by its button and not by being
 * rendered. If the details close first, MapTours removes the step without calling markAsSeen.
 */
export function taskCreatedSteps(guide: Guide): Steps {
  // The order matters: MapTours gives no tour once it is removed, so marking it afterwards would
  // silently do nothing.
  const done = (): void => {
    guide.tour?.markAsSeen();
    guide.tour?.remove();
  };
  const words: Words = {
    title: i18n.getSingular("You've added a task"),
    text: filled(
      (marks) =>
        i18n.getSingular(
          "Now that you've added your task, this is where you can add more details. Click {{taskIcon}} on your branch whenever you need to see the progress of your task.",
          marks,
        ),
      { taskIcon: icon('tasks') },
    ),
    actionButtons: [{ text: i18n.getSingular('Got it'), onClick: done }],
    position: corner('right', 540, 50),
  };
  return {
    TASK_CREATED: {
      ...step('onboardingMindMapTaskCreated', words, () => track('OB view [mindmap task created]')),
      arrows: [
        {
          animationDataKey: 'onboardingArrowBlueRightThin',
          attachTo: '#task-details',
          position: { x: { offset: -124 }, y: { align: 'bottom', offset: -340 } },
        },
      ],
    },
  };
}
