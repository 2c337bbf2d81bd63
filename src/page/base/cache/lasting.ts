import type { LocalStore } from '../../sync/storage/local_store';
import { conf } from '../conf';
import { reportFailure } from '../error_reporting/error_reporting';
import { Events } from '../halvoran/events';

type Store = Pick<LocalStore, 'load' | 'find' | 'put' | 'remove'>;

const pauseMs = 1000;
const texts = new Map<string, string>();
/** Changed since they were written last. */
const waiting = new Set<string>();
let timer: ReturnType<typeof setTimeout> | undefined;
let write: (key: string, text: string | undefined) => void = () => undefined;

/**
 * Texts that a crash or a power cut must not take: words that were not sent yet, the last address, which board is being opened. What
 * the browser stores by itself reaches the disk up to minutes later.
 */
export const lasting = {
  get: (key: string): string | null => texts.get(key) ?? null,
  getKeys: (): string[] => [...texts.keys()],

  /** On its way to the disk when this returns: the page may hang right after. */
  set(key: string, text: string): void {
    texts.set(key, text);
    writeNow(key);
  },

  remove(key: string): void {
    if (texts.delete(key)) writeNow(key);
  },

  /** For what changes with each key that is pressed: written once a second. */
  setSoon(key: string, text: string): void {
    texts.set(key, text);
    waiting.add(key);
    timer ??= setTimeout(writeWaiting, pauseMs);
  },
};

/** Before anything asks for them. Without a store, as in an ordinary browser, they stand in the browser's own. */
export async function openLasting(store?: Store): Promise<void> {
  texts.clear();
  waiting.clear();
  write = writeInBrowser;
  try {
    // A file that was missing or damaged fails once, and begins anew.
    await store?.load().catch(() => store.load());
    for (const { _id, text } of (await store?.find()) ?? []) texts.set(String(_id), String(text));
    if (store) write = (key, text) => void writeIn(store, key, text);
  } catch (error) {
    reportFailure('The store of unsent words could not be opened', error);
  }
  if (texts.size) return;
  // Earlier versions had them here, too.
  for (const key of [localStorage, sessionStorage].flatMap((storage) => Object.keys(storage)).filter(isLasting)) {
    const text = storageOf(key).getItem(key);
    if (text !== null) lasting.set(key, text);
    if (write !== writeInBrowser) localStorage.removeItem(key);
  }
}

const isLasting = (key: string): boolean => /^(draft |unfinished-drawing\/|router_fragment$)/.test(key);

/** In an ordinary browser another tab may be drawing the same board: each has its own marks, which outlast its crash. */
const storageOf = (key: string): Storage =>
  conf.platform === 'web' && key.startsWith('unfinished-drawing/') ? sessionStorage : localStorage;

function writeNow(key: string): void {
  waiting.delete(key);
  write(key, texts.get(key));
}

function writeWaiting(): void {
  clearTimeout(timer);
  timer = undefined;
  waiting.forEach(writeNow);
}

// Behind what others save then.
Events.on('app:closing', () => queueMicrotask(writeWaiting));

// Neither a full disk nor a full storage may stop the typing.

async function writeIn(store: Store, key: string, text: string | undefined): Promise<void> {
  try {
    await (text === undefined ? store.remove({ _id: key }) : store.put({ _id: key }, { _id: key, text }));
  } catch (error) {
    console.error('HV: a text could not be kept', error);
    // With the next one, or when the program ends, there may be room.
    waiting.add(key);
  }
}

function writeInBrowser(key: string, text: string | undefined): void {
  try {
    if (text === undefined) storageOf(key).removeItem(key);
    else storageOf(key).setItem(key, text);
  } catch (error) {
    console.error('HV: a text could not be kept', error);
  }
}
