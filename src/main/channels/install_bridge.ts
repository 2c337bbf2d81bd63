/*
 * Gives the page an object of functions and links it to the main process by one WebSocket. A call
 * that takes a completion gets a number, is kept in `pending` and goes out as a frame; the answer
 * with the same number finds the completion again. Frames that name a channel go to that channel's
 * listener, or wait until there is one. A long list comes as an address and a count of parts,
 * which are fetched over HTTP. When the socket closes, the pending requests fail and a new
 * connection is tried.
 */
import type { Commands, Notifications, Requests } from '../../shared/bridge/channels';
import type { StoreDocument, StorePart } from '../../shared/bridge/values';
import type { HostFrame, ListFrame, NotificationFrame, PageFrame } from '../../shared/bridge/frames';

export interface BridgeData {
  address: string;
  desktopConf: unknown;
  /** The operations of the bridge: their names, each with its value or its channel. */
  getters: [name: string, value: unknown][];
  commands: [name: string, channel: keyof Commands][];
  requests: [name: string, channel: keyof Requests][];
  notifications: [name: string, channel: keyof Notifications][];
}

/** The few things of the page that the bridge needs; this program has no types of the browser. */
interface PageSocket {
  readyState: number;
  send(text: string): void;
  onopen: () => void;
  onmessage: (event: { data: string }) => void;
  onclose: () => void;
}
interface PageRequest {
  readonly status: number;
  readonly responseText: string;
  open(method: string, address: string, isAsync: boolean): void;
  send(): void;
}
interface PageScope {
  WebSocket: new (address: string) => PageSocket;
  fetch: (address: string) => Promise<Response>;
  XMLHttpRequest: new () => PageRequest;
  hostBridge: unknown;
  desktopConf: unknown;
}

interface PendingRequest {
  channel: keyof Requests;
  done: (...values: unknown[]) => void;
}

/** Runs in the page as text: it may use nothing from outside its own braces. */
export function installBridge(data: BridgeData): void {
  const page = globalThis as unknown as PageScope;
  const pending = new Map<number, PendingRequest>();
  const listeners = new Map<string, (...payload: unknown[]) => void>();
  /** Notifications that arrived before their listener, and frames that wait for the connection. */
  const early: NotificationFrame[] = [];
  let waiting: string[] = [];
  let socket: PageSocket;
  let lastId = 0;

  function connect(): void {
    socket = new page.WebSocket(data.address);
    socket.onopen = () => {
      // The queue is swapped for an empty one before its frames go out in the order they were
      // pushed, so none is sent again on a later connection.
      const frames = waiting;
      waiting = [];
      for (const frame of frames) socket.send(frame);
    };
    socket.onmessage = (event) => receive(JSON.parse(event.data));
    socket.onclose = () => {
      // Whether the main process has carried them out is unknown, so they are not sent again.
      const lost = [...pending.values()];
      // Map and queue are emptied before the completions run, because a completion may ask again
      // at once. Its new request then waits for the next connection and doesn't fail with the lost
      // ones.
      pending.clear();
      waiting = [];
      setTimeout(connect, 500);
      for (const request of lost) finish(request, 'The connection to the main process was lost');
    };
  }

  function send(frame: PageFrame): void {
    // Made into text at the call, so a frame that has to wait keeps its values even if the page
    // changes the objects afterwards.
    const text = JSON.stringify(frame);
    if (socket.readyState === 1) socket.send(text);
    else waiting.push(text);
  }

  function receive(frame: HostFrame): void {
    if ('channel' in frame) {
      const listener = listeners.get(frame.channel);
      if (listener === undefined) early.push(frame);
      else listener(...frame.payload);
      return;
    }
    const request = pending.get(frame.id);
    // Happens when the connection was lost while `readList` still fetched: the request has failed
    // by then, and its late result is dropped.
    if (request === undefined) return;
    if ('list' in frame && request.channel === 'store-read') {
      pending.delete(frame.id);
      finish(request, undefined, partsOf(frame));
      return;
    }
    // The request stays pending while its parts are fetched. Then `receive` runs again with a
    // frame made here, which has no `list` and so settles the request below.
    if ('list' in frame) {
      const { id } = frame;
      readList(frame).then(
        (result) => receive({ id, result }),
        (error: unknown) => receive({ id, failure: String(error) }),
      );
      return;
    }
    pending.delete(frame.id);
    // A short answer to 'store-read' is wrapped as a single part, so its completion gets an array
    // of parts either way.
    if ('failure' in frame) finish(request, frame.failure);
    else if (request.channel === 'store-read') finish(request, undefined, [partOf(frame.result)]);
    else finish(request, undefined, frame.result);
  }

  const partOf = (documents: unknown): StorePart => ({
    arrived: () => Promise.resolve(),
    read: () => documents as StoreDocument[],
  });

  // A `partCount` of 3 gives the addresses `list/0` to `list/2`. Nothing is fetched until
  // `arrived` or `read` is called, and a `read` before the text is there fetches it synchronously.
  function partsOf({ list, partCount }: ListFrame): StorePart[] {
    return Array.from({ length: partCount }, (_value, number) => {
      const address = `${list}/${number}`;
      let text: string | undefined;
      return {
        arrived: async () => {
          const response = await page.fetch(address);
          if (!response.ok) throw new Error(`${address}: ${response.status}`);
          text = await response.text();
        },
        read: () => JSON.parse(text ?? fetchNow(address)),
      };
    });
  }

  /** The one request that holds up the page: somebody needs the answer before anything else may happen. */
  function fetchNow(address: string): string {
    const request = new page.XMLHttpRequest();
    request.open('GET', address, false);
    request.send();
    if (request.status !== 200) throw new Error(`${address}: ${request.status}`);
    return request.responseText;
  }

  async function readList(frame: ListFrame): Promise<unknown[]> {
    const lists: unknown[][] = [];
    // One after the other, so the last part is asked for last: that request starts the time after
    // which the server forgets the list.
    for (const part of partsOf(frame)) {
      await part.arrived();
      lists.push(part.read());
    }
    return lists.flat();
  }

  // The completion of 'do-social-authentication' takes one value, which is undefined after a
  // failure. The others get an Error, or null and the result, or no argument when there is no
  // result.
  function finish(request: PendingRequest, failure: string | undefined, result?: unknown): void {
    if (request.channel === 'do-social-authentication') request.done(result);
    else if (failure !== undefined) request.done(new Error(failure));
    else if (result === undefined) request.done();
    else request.done(null, result);
  }

  const bridge: Record<string, unknown> = {};
  for (const [name, value] of data.getters) bridge[name] = () => value;
  for (const [name, channel] of data.commands) bridge[name] = (...payload: unknown[]) => send({ channel, payload });
  for (const [name, channel] of data.requests) {
    bridge[name] = (...values: unknown[]) => {
      // The completion is always the last argument and can't travel in a frame.
      // `storeRemove('TASK', {}, done)` sends the payload `['TASK', {}]`.
      const done = values.pop();
      if (typeof done !== 'function') throw new TypeError(`${name} needs a completion`);
      const id = ++lastId;
      pending.set(id, { channel, done: (...results) => done(...results) });
      send({ channel, payload: values, id });
    };
  }
  for (const [name, channel] of data.notifications) {
    bridge[name] = (listener: (...payload: unknown[]) => void) => {
      listeners.set(channel, listener);
      const missed = early.filter((notification) => notification.channel === channel);
      for (const notification of missed) {
        // Taken out before the listener runs, so one that throws doesn't get the same notification
        // again.
        early.splice(early.indexOf(notification), 1);
        listener(...notification.payload);
      }
    };
  }
  page.hostBridge = Object.freeze(bridge);
  page.desktopConf = data.desktopConf;
  connect();
}
