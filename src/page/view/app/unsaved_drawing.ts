import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import type { App } from './app';

const questions = {
  sketch: () =>
    i18n.getSingular("You haven't saved your sketch and it will be lost. Are you sure you want to do this?"),
  flowchart: () =>
    i18n.getSingular("You haven't saved your flowchart and it will be lost. Are you sure you want to do this?"),
};

/** A whiteboard keeps the sketches in its elements by itself. */
const isKeptByWhiteboard = (): boolean => document.querySelector('.whiteboard.from-projectboard') !== null;

export function askBeforeLoss(
  { header }: Pick<App, 'header'>,
  kind: 'sketch' | 'flowchart',
  answer: (shouldGoOn: boolean) => void,
): void {
  if (kind === 'sketch' && isKeptByWhiteboard()) return answer(true);
  const goOn = (shouldGoOn: boolean): void => {
    // The editor had taken the place of the tools.
    if (shouldGoOn) header.showSubHeaderView();
    answer(shouldGoOn);
  };
  Alert.confirm(questions[kind](), goOn, { isRisky: true });
}
