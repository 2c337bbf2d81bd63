import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import type { App } from './app';

const questions = {
  sketch: () =>
    i18n.getSingular("You haven't saved your sketch and it will be lost. Are you sure you want to do this?"),
  flowchart: () =>
    i18n.getSingular("You haven't saved your flowchart and it will be lost. Are you sure you want to do this?"),
};

export function askBeforeLoss(
  { header }: Pick<App, 'header'>,
  kind: 'sketch' | 'flowchart',
  answer: (shouldGoOn: boolean) => void,
): void {
  const goOn = (shouldGoOn: boolean): void => {
    // The editor had taken the place of the tools.
    if (shouldGoOn) header.showSubHeaderView();
    answer(shouldGoOn);
  };
  Alert.confirm(questions[kind](), goOn, { isRisky: true });
}
