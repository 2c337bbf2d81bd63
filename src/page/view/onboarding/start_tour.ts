import type { View } from '../../base/halvoran/view';
import { Onboarding, type OnboardingOptions } from './onboarding';

/** Starts a tour that ends with its host, in place of one that the host shows. One that was seen shows only as a replay. */
export function startTour(
  host: Pick<View, 'addView' | 'removeView'>,
  options: OnboardingOptions & { seenInfoMessageKey: string },
): Onboarding | undefined {
  host.removeView('onboarding');
  const { user } = options.entityManager;
  if (
    !user ||
    user.isAnonUser() ||
    user.isRenderer() ||
    (user.hasSeenInfoMessage(options.seenInfoMessageKey) && !options.replaying)
  )
    return undefined;
  const tour = host.addView('onboarding', new Onboarding(options));
  document.body.append(tour.el);
  return tour.render();
}
