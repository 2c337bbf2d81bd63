import type { UpgradeState } from '../../shared/bridge/values';
import { i18n } from '../../shared/i18n/current';
import { appendToast } from '../base/overlay/toast';

const doneForMs = 5000;

let notice: HTMLElement | undefined;

/** Tells on every screen, also before anybody has signed in, why the service on this machine does not answer yet. */
export function showUpgrade(state: UpgradeState): void {
  if (state === 'running') {
    notice ??= appendToast(
      'upgrade-notice',
      i18n.getSingular('Zuvo is preparing your data for its new version. You work offline until it is done.'),
    );
    return;
  }
  if (!notice) return;
  notice.remove();
  notice = undefined;
  if (state === 'halted') return;
  const done = appendToast('upgrade-notice', i18n.getSingular('Your data is ready.'));
  setTimeout(() => done.remove(), doneForMs);
}
