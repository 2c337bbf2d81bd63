/** One event of the service's own analytics, such as "OPEN_TASK". */
export interface AnalyticsEvent {
  type: string;
  data?: Readonly<Record<string, string | number>>;
}

/** A service client that takes such events. */
interface AnalyticsApi {
  createAnalyticsEvent(event: AnalyticsEvent): unknown;
}

let api: AnalyticsApi | undefined;
let isEnabled = true;

/** The main service client. One that takes no events is left alone. */
export function setApi(client: object): void {
  api = takesEvents(client) ? client : undefined;
}

/** Off for accounts that only draw boards. */
export function setEnabled(flag: boolean): void {
  isEnabled = flag;
}

export function createEvent(event: AnalyticsEvent): void {
  if (isEnabled) api?.createAnalyticsEvent(event);
}

const takesEvents = (client: object): client is AnalyticsApi =>
  'createAnalyticsEvent' in client && typeof client.createAnalyticsEvent === 'function';
