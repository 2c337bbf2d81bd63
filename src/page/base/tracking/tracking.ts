import { conf } from '../conf';

export type Properties = Readonly<Record<string, unknown>>;

/** The product-analytics service, which also keeps a profile with counters for each user. */
export interface ProfileClient {
  identify(userId: string): void;
  setProfile(properties: Properties): void;
  track(name: string, properties: Properties): void;
  increment(counter: string, amount: number): void;
}

/** A second service, which receives the same user and events. */
export type EventClient = Pick<ProfileClient, 'identify' | 'track'>;

let profileClient: ProfileClient | undefined;
let eventClient: EventClient | undefined;
let isOn = false;
let isIdentitySent = false;

/** Both may be missing: what is meant for them is dropped then. */
export function setClients(clients: { profileClient?: ProfileClient; eventClient?: EventClient }): void {
  ({ profileClient, eventClient } = clients);
}

/** Turns tracking on for users who came after the time from which users are tracked, and names them once. */
export function identify(user: { id: string; get(key: 'createdAt'): string }): void {
  const from = new Date(`${conf.tracking.mixpanelTrackFrom.replace(' ', 'T')}Z`);
  if (from.getTime() >= Date.parse(user.get('createdAt'))) return;
  isOn = true;
  if (isIdentitySent) return;
  isIdentitySent = true;
  profileClient?.identify(user.id);
  profileClient?.setProfile({ name: user.id, $created: user.get('createdAt'), platform: conf.platform });
  eventClient?.identify(user.id);
}

export function track(name: string, properties: Properties = {}): void {
  if (!isOn) return;
  profileClient?.track(name, properties);
  eventClient?.track(name, properties);
}

export function increment(counter: string, amount = 1): void {
  if (isOn) profileClient?.increment(counter, amount);
}
