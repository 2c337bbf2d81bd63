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
let identifiedUserId: string | undefined;

/** Both may be missing: what is meant for them is dropped then. */
export function setClients(clients: { profileClient?: ProfileClient; eventClient?: EventClient }): void {
  ({ profileClient, eventClient } = clients);
}

/** Tracks users who came after the time from which users are tracked, and names each once. Somebody else may sign in later. */
export function identify(user: { id: string; get(key: 'createdAt'): string }): void {
  const from = new Date(`${conf.tracking.mixpanelTrackFrom.replace(' ', 'T')}Z`);
  isOn = from.getTime() < Date.parse(user.get('createdAt'));
  if (!isOn || identifiedUserId === user.id) return;
  identifiedUserId = user.id;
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
