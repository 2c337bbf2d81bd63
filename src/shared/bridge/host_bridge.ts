import type { commandChannels, Commands, getterChannels, Getters } from './channels';
import type { notificationChannels, Notifications, requestChannels, Requests } from './channels';

/** Called exactly once: with the failure alone, or with no failure and the result. */
export type Completion<Result> = (failure?: Error | null, result?: Result) => void;

type GetterOperations = {
  [Name in keyof typeof getterChannels]: () => Getters[(typeof getterChannels)[Name]];
};

type CommandOperations = {
  [Name in keyof typeof commandChannels]: (...payload: Commands[(typeof commandChannels)[Name]]) => void;
};

type RequestOperations = {
  [Name in Exclude<keyof typeof requestChannels, 'doSocialAuthentication'>]: (
    ...values: [
      ...payload: Requests[(typeof requestChannels)[Name]]['payload'],
      done: Completion<Requests[(typeof requestChannels)[Name]]['result']>,
    ]
  ) => void;
};

type NotificationOperations = {
  [Name in keyof typeof notificationChannels]: (
    listener: (...payload: Notifications[(typeof notificationChannels)[Name]]) => void,
  ) => void;
};

interface SignInOperation {
  /** Has no failure form: without a value the sign-in failed or was given up. */
  doSocialAuthentication(
    request: Requests['do-social-authentication']['payload'][0],
    done: (value?: string) => void,
  ): void;
}

/** The only way in which the page reaches the main process. Installed before the page's own scripts run. */
export type HostBridge = Readonly<
  GetterOperations & CommandOperations & RequestOperations & NotificationOperations & SignInOperation
>;
