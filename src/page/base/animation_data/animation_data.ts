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

/** Where a tour lays its words over a bubble, in percent of the whole, and the scale in percent at which it shows the bubble. */
interface WordBox {
  scale?: number;
  top?: number;
  left?: number;
  width?: number;
  height?: number;
}

/** The words of one step, in pixels of the screen, and where they begin in the dark shape around them. */
const words = { width: 274, left: 53, top: 125 };

/** A dark bubble with the picture above the place for the words. However a tour cuts that place out, it fits into the bubble. */
function bubble(draw: () => TemplateResult, box: WordBox = {}, wordsHeight = 186): Animation {
  const { scale = 72, top = 38, width = 72, height = 56, left = (100 - width) / 2 } = box;
  const whole = {
    width: Math.round((words.width / width / scale) * 10_000),
    height: Math.round((wordsHeight / height / scale) * 10_000),
  };
  const x = (whole.width * left) / 100;
  const y = (whole.height * top) / 100;
  const stretch = (wordsHeight + 142) / 328;
  return {
    ...whole,
    draw: () => svg`<g transform="translate(${x} ${y}) scale(${100 / scale}) translate(${-words.left} ${-words.top})">
      <path class="picture-ground" transform="scale(1 ${stretch})" fill="#112c26" d="M30 96C41.7 63 64.3 39 92 24C119.7 9 160.7 5 196 6C231.3 7 277 12.3 304 30C331 47.7 348.3 81.3 358 112C367.7 142.7 370 182.7 362 214C354 245.3 337.7 282 310 300C282.3 318 233.7 321 196 322C158.3 323 113 322.7 84 306C55 289.3 31 257 22 222C13 187 18.3 129 30 96Z" />
      <g transform="translate(114 26)">${draw()}</g>
    </g>`,
  };
}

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
  onboardingWelcomeIntro: bubble(branches, { top: 49, width: 74, height: 31 }, 130),
  onboardingFirstProject: bubble(circles, { top: 10, width: 75, height: 72 }, 150),
  onboardingProjectInvite: bubble(people, { top: 36, width: 79, height: 48 }, 150),
  onboardingUrgencyListsIntro: bubble(list, { scale: 92, top: 42, width: 62, height: 40 }, 150),
  onboardingCanvasIntro: bubble(circles, { scale: 92, top: 42, width: 62, height: 40 }, 150),
  onboardingCompletedIntro: bubble(done, { scale: 80, top: 42, width: 32, height: 18 }, 150),
  onboardingGanttAddGroup: bubble(timeline, { scale: 95, top: 15, width: 66, height: 55 }, 186),
  onboardingChatIntro: bubble(talk, { scale: 120, top: 52, width: 58, height: 28 }, 170),
  onboardingChatStartChat: bubble(talk, { scale: 60, top: 48, width: 60, height: 27 }, 150),
  onboardingChatOneToOneDirectMessage: bubble(talk, { scale: 100, top: 55, width: 53, height: 24 }, 170),
  onboardingChatOneToOneCompletedTasks: bubble(done, { scale: 70, top: 40, width: 34, height: 22 }, 150),
  onboardingMindMapIntro: bubble(branches),
  onboardingMindMapAddCategories: bubble(branches, { scale: 90, top: 48, left: 30, width: 48, height: 37 }, 210),
  onboardingMindMapSelectBranches: bubble(branches, { scale: 70, top: 48, width: 60, height: 32 }, 170),
  onboardingMindMapMultiSelectBar: bubble(list, { scale: 65, top: 49, width: 52, height: 25 }, 190),
  onboardingMindMapCollapse: bubble(branches, { scale: 90, top: 38, width: 41, height: 33 }, 190),
  onboardingMindMapAutohide: bubble(branches, { scale: 80, top: 36, width: 45, height: 37 }, 210),
  onboardingMindMapTaskCreated: bubble(list, { scale: 80, top: 33, width: 80, height: 52 }, 190),
  onboardingMindMapStyleChange: bubble(circles, { scale: 80, top: 42, width: 73, height: 36 }, 190),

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
