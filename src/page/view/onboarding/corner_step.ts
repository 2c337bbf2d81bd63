import { i18n } from '../../../shared/i18n/current';
import type { AnimationKey } from '../../base/animation_data/animation_data';
import type { Onboarding } from './onboarding';
import type { OnboardingStep } from './records';

export interface CornerStepOptions {
  picture: AnimationKey;
  title: string;
  text: string;
  /** The tour counts as seen once it shows. */
  isLast: boolean;
  getTour: () => Onboarding | undefined;
}

/** A step that asks the person to do something: it stands in a corner, out of the way of that work. */
export const cornerStep = ({ picture, title, text, isLast, getTour }: CornerStepOptions): OnboardingStep => ({
  ...(isLast && { onRender: () => getTour()?.markAsSeen() }),
  bubbles: [
    {
      animationDataKey: picture,
      colour: 'blue',
      class: 'waits-for-details',
      title,
      text: `<p>${text}</p>`,
      actionButtons: [
        isLast
          ? { text: i18n.getSingular('Got it'), onClick: () => getTour()?.finish() }
          : { text: i18n.getSingular('Next'), onClick: () => getTour()?.renderNextStep() },
      ],
      actionLinks: isLast ? [] : ['quit'],
      position: { x: { align: 'right', offset: 24 }, y: { align: 'bottom', offset: 24 } },
      contentPercent: { top: 42, width: 62, height: 40 },
      baseResizePercent: 92,
    },
  ],
});
