import { html, svg, type TemplateResult } from 'lit-html';
import { branches, circles, done, files, list, people, talk, timeline, transfer } from './pictures';

/** A picture of a known size. Style sheets move parts of it; people who ask for less motion see it still. */
export interface Animation {
  width: number;
  height: number;
  /** What stands inside the `svg` element. */
  draw: () => TemplateResult;
}

const plain = (draw: () => TemplateResult): Animation => ({ width: 160, height: 90, draw });

/** A dark bubble with the picture in its upper third; the words of the step are laid over the rest. */
const bubble = (draw: () => TemplateResult): Animation => ({
  width: 380,
  height: 328,
  draw: () => svg`<path fill="#112c26" d="M30 96C41.7 63 64.3 39 92 24C119.7 9 160.7 5 196 6C231.3 7 277 12.3 304 30C331 47.7 348.3 81.3 358 112C367.7 142.7 370 182.7 362 214C354 245.3 337.7 282 310 300C282.3 318 233.7 321 196 322C158.3 323 113 322.7 84 306C55 289.3 31 257 22 222C13 187 18.3 129 30 96Z" />
    <g transform="translate(114 26)">${draw()}</g>`,
});

const colours = { blue: '#69AAFF', lightBlue: '#4DC9FF', purple: '#B088F6', yellow: '#F5B500' };

/** A drawn arrow and how it is turned from pointing to the left, or to the upper left. */
const shapes = {
  left: { path: 'M110 32C84 8 46 8 14 22M30 7 14 22l19 13', size: [124, 44], turn: '' },
  right: { path: 'M110 32C84 8 46 8 14 22M30 7 14 22l19 13', size: [124, 44], turn: 'matrix(-1 0 0 1 124 0)' },
  top: { path: 'M110 32C84 8 46 8 14 22M30 7 14 22l19 13', size: [44, 124], turn: 'matrix(0 1 1 0 0 0)' },
  topLeft: { path: 'M104 77C92 40 62 14 16 17M29 5 16 17l18 10', size: [120, 84], turn: '' },
  bottomLeft: { path: 'M104 77C92 40 62 14 16 17M29 5 16 17l18 10', size: [120, 84], turn: 'matrix(1 0 0 -1 0 84)' },
} as const;

function arrow(colour: keyof typeof colours, direction: keyof typeof shapes, strokeWidth = 5): Animation {
  const { path, size, turn } = shapes[direction];
  const [width, height] = size;
  return {
    width,
    height,
    draw: () => svg`<g transform=${turn}><path class="picture-point" d=${path} fill="none" stroke=${colours[colour]}
      stroke-width=${strokeWidth} stroke-linecap="round" stroke-linejoin="round" /></g>`,
  };
}

/** The pictures of guided tours, empty lists and waiting screens by their keys. */
export const AnimationData = {
  onboardingWelcomeIntro: bubble(branches),
  onboardingFirstProject: bubble(circles),
  onboardingProjectInvite: bubble(people),
  onboardingUrgencyListsIntro: bubble(list),
  onboardingCompletedIntro: bubble(done),
  onboardingGanttAddGroup: bubble(timeline),
  onboardingChatIntro: bubble(talk),
  onboardingChatStartChat: bubble(talk),
  onboardingChatOneToOneDirectMessage: bubble(talk),
  onboardingChatOneToOneCompletedTasks: bubble(done),
  onboardingMindMapIntro: bubble(branches),
  onboardingMindMapAddCategories: bubble(branches),
  onboardingMindMapSelectBranches: bubble(branches),
  onboardingMindMapMultiSelectBar: bubble(list),
  onboardingMindMapCollapse: bubble(branches),
  onboardingMindMapAutohide: bubble(branches),
  onboardingMindMapTaskCreated: bubble(list),
  onboardingMindMapStyleChange: bubble(circles),

  onboardingArrowBlueBottomLeft: arrow('blue', 'bottomLeft'),
  onboardingArrowBlueRightThin: arrow('blue', 'right', 3),
  onboardingArrowBlueTopLeft: arrow('blue', 'topLeft'),
  onboardingArrowLightBlueLeft: arrow('lightBlue', 'left'),
  onboardingArrowLightBlueLeftThin: arrow('lightBlue', 'left', 3),
  onboardingArrowPurpleRightThin: arrow('purple', 'right', 3),
  onboardingArrowYellowTop: arrow('yellow', 'top'),
  onboardingArrowYellowTopLeft: arrow('yellow', 'topLeft'),

  sidebarChecklistPlaceholder: plain(list),
  sidebarAttachmentsPlaceholder: plain(files),
  peopleView: plain(people),
  exporter: plain(() => transfer('up')),
  forceUpdate: plain(() => transfer('down')),
} as const satisfies Record<string, Animation>;

export type AnimationKey = keyof typeof AnimationData;

/** The picture as an element of its own size; a style sheet may give it another one. */
export function drawAnimation(key: AnimationKey): TemplateResult {
  const { width, height, draw } = AnimationData[key];
  return html`<svg class="picture" viewBox="0 0 ${width} ${height}" width=${width} height=${height} aria-hidden="true">
    ${draw()}
  </svg>`;
}
