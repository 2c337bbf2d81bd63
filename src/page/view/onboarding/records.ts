import type { TemplateResult } from 'lit-html';
import type { AnimationKey } from '../../base/animation_data/animation_data';
import type { Emitter } from '../../base/halvoran/emitter';

/** A value, or a function that answers it when it can. */
export type Later<T> = T | ((answer: (value: T) => void) => void);

/** Pixels, or a length such as "5%". */
export type Offset = number | string;

/** Measured from the named edge of the window. */
export interface OnboardingPosition {
  x?: { align: 'left' | 'right' | 'center'; offset?: Offset };
  y?: { align: 'top' | 'bottom' | 'center'; offset?: Offset };
}

export type TourColour = 'blue' | 'light-blue' | 'orange' | 'red';

/** Written text as HTML; own markup with classes and listeners as a template. */
export type TourText = Later<string | TemplateResult>;

export interface TourButton {
  text: string;
  onClick?: (event: Event) => void;
  className?: string;
}

export interface TourLink {
  text: string;
  onClick?: (event: Event) => void;
  class?: string;
  href?: string;
  target?: string;
}

export interface OnboardingBubble {
  /** The picture; one of these two is required. */
  animationDataKey?: AnimationKey;
  svgName?: string;
  colour?: TourColour;
  title?: string;
  text?: TourText;
  actionButtons?: readonly (TourButton | ((answer: (button?: TourButton) => void) => void))[];
  /** Both words leave the guide. */
  actionLinks?: readonly ('quit' | 'dismiss' | TourLink)[];
  position?: Later<OnboardingPosition>;
  /** The words' share of the picture; without `left` they are centred. */
  contentPercent: { top: number; left?: number; width: number; height: number };
  zIndex?: number;
  /** The share of the picture's natural size from which it grows until the words fit. */
  baseResizePercent?: number;
  onRender?: (el: HTMLElement) => void;
  /** It tells of keys that belong to the screen. */
  leavesFocus?: boolean;
  class?: string;
  showDismissBtn?: boolean;
  onDismiss?: (() => void) | undefined;
}

export interface OnboardingHero {
  colour?: TourColour;
  title?: string;
  text?: TourText;
  position?: OnboardingPosition;
  zIndex?: number;
}

/** What is selected on a map. */
export interface TourSelection extends Emitter<{ selectionChanged: unknown[] }> {
  getSelectedCount(): number;
  getSelectedModel(): unknown;
}

export interface OnboardingArrow {
  /** What it points at: an element, or a selector. */
  attachTo?: Later<Element | string>;
  animationDataKey: AnimationKey;
  /** From the element's right or bottom edge when so aligned, else from its left and top edges; in pixels. */
  position?: { x?: { align?: string; offset?: number }; y?: { align?: string; offset?: number } };
  zIndex?: number;
  /** A canvas that moves what the arrow points at. */
  scroller?: Emitter<{ 'scroll-changed': unknown[] }>;
  /** The arrow shows only while what was selected at first is the one selected thing. */
  selection?: TourSelection;
}

export interface OnboardingStep {
  /** Milliseconds between asking for the step and seeing it. */
  delay?: number;
  preRender?: () => void;
  onRender?: () => void;
  hero?: OnboardingHero;
  bubbles?: readonly OnboardingBubble[];
  arrows?: readonly OnboardingArrow[];
}
