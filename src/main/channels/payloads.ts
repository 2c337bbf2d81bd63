/*
 * Decides at run time whether the arguments that came in a frame have the types their handler
 * expects. Guards for single values are joined by `list` into a check by position, and two tables
 * hold one check for each command and request. PageChannels takes the check from them when a
 * handler is registered and runs it before each call. A channel added to the types doesn't compile
 * until it has its entry here.
 */
import type { Commands, Requests } from '../../shared/bridge/channels';
import type { MeetingRequest, SignInRequest, StoreUpdateOptions } from '../../shared/bridge/values';
import { isRecord } from '../../shared/json';

type Guard<T> = (value: unknown) => value is T;
type PayloadCheck<T extends unknown[]> = (payload: unknown[]) => payload is T;

/**
 * Goes through the guards and not the payload: `list(isNumber, isFlag)` refuses `[3]`, because the
 * second guard gets undefined.
 */
function list<T extends unknown[]>(...guards: { [I in keyof T]: Guard<T[I]> }): PayloadCheck<T> {
  return (payload): payload is T => guards.every((isValid, index) => isValid(payload[index]));
}

const isText: Guard<string> = (value) => typeof value === 'string';
const isNumber: Guard<number> = (value) => typeof value === 'number';
const isFlag: Guard<boolean> = (value) => typeof value === 'boolean';
const isObject: Guard<object> = isRecord;
/**
 * One document or an array of them; an empty array passes too, since `every` holds for it.
 */
const isDocuments: Guard<object | readonly object[]> = (value): value is object | readonly object[] =>
  isRecord(value) || (Array.isArray(value) && value.every(isRecord));

const isUpdateOptions: Guard<StoreUpdateOptions> = isRecord;

const isMeetingRequest: Guard<MeetingRequest> = (value): value is MeetingRequest =>
  isRecord(value) && isText(value['videoMeetingId']) && isText(value['url']) && isText(value['confirmCloseMessage']);

const isSignInRequest: Guard<SignInRequest> = (value): value is SignInRequest =>
  isRecord(value) && isText(value['type']) && isText(value['authUrl']);

/** What arrives from the page is judged here, once; handlers rely on it. */
export const commandChecks: { [C in keyof Commands]: PayloadCheck<Commands[C]> } = {
  log: list(isText),
  'show-window': list(),
  'keep-window': list(isFlag),
  'toggle-dev-tools': list(),
  'open-external-url': list(isText),
  'update-badge': list(isNumber, isFlag),
  'show-jitsi-meeting-window': list(isMeetingRequest),
  'close-jitsi-meeting-window': list(),
  'set-locale': list(isText),
};

/**
 * The guards stand in the order of the handler's parameters. The completion isn't among them, as
 * the bridge keeps it in the page.
 */
export const requestChecks: { [C in keyof Requests]: PayloadCheck<Requests[C]['payload']> } = {
  'store-load': list(isText),
  'store-read': list(isText),
  'store-find': list(isText, isObject),
  'store-find-one': list(isText, isObject),
  'store-update': list(isText, isObject, isObject, isUpdateOptions),
  'store-insert': list(isText, isDocuments),
  'store-remove': list(isText, isObject),
  'store-copy-aside': list(),
  'protect-text': list(isText),
  'unprotect-text': list(isText),
  'do-social-authentication': list(isSignInRequest),
};
