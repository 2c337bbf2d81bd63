import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import type { App } from './app';

export function askBeforeLoss({ header }: Pick<App, 'header'>, answer: (shouldGoOn: boolean) => void): void {
  const goOn = (shouldGoOn: boolean): void => {
    // The editor had taken the place of the tools.
    if (shouldGoOn) header.showSubHeaderView();
    answer(shouldGoOn);
  };
  const question = i18n.getSingular(
    "You haven't saved your sketch and it will be lost. Are you sure you want to do this?",
  );
  Alert.confirm(question, goOn, { isRisky: true });
}
