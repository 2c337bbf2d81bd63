import { setEnabled } from '../base/analytics/analytics';
import { ConsoleWrapper } from '../base/console_wrapper/console_wrapper';
import { ErrorReporting } from '../base/error_reporting/error_reporting';
import { identify } from '../base/tracking/tracking';
import type { User } from '../model/user';

/** Tells the logs and the statistics who is signed in. */
export function introduceUser(user: User): void {
  ConsoleWrapper.setUser(user);
  setEnabled(!user.isRenderer());
  identify(user);
  const fullname = user.get('fullname');
  ErrorReporting.identify(`${fullname} [${user.id}]`);
  ErrorReporting.setMetadata('userId', user.id);
  ErrorReporting.setMetadata('userFullname', fullname);
}
