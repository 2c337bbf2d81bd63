import type { CategoryOutlineRequest } from './category_outline';

const waiting = new Map<string, (outline: string | null) => void>();
const watchers: (() => void)[] = [];
let worker: Worker | undefined;

/** Who got an answer draws it first, and may ask again. */
function tellWatchers(): void {
  if (!watchers.length) return;
  setTimeout(() => {
    if (!waiting.size) for (const done of watchers.splice(0)) done();
  });
}

/** Ends when all outlines that were asked for are drawn. */
export function outlinesDrawn(): Promise<void> {
  return new Promise((done) => {
    watchers.push(done);
    tellWatchers();
  });
}

function start(): Worker {
  const started = new Worker(new URL('./category_outline_worker.ts', import.meta.url), { type: 'module' });
  started.addEventListener('message', ({ data: [id, outline] }: MessageEvent<[string, string | null]>) => {
    waiting.get(id)?.(outline);
    waiting.delete(id);
    tellWatchers();
  });
  // Nobody waits for ever, and the next request begins anew.
  started.addEventListener('error', () => {
    console.warn('PAPER: the outline of a category could not be worked out');
    started.terminate();
    worker = undefined;
    for (const answer of waiting.values()) answer(null);
    waiting.clear();
    tellWatchers();
  });
  return started;
}

/** One worker serves all categories of the page, in the order of their requests. */
export function requestOutline(request: CategoryOutlineRequest): Promise<string | null> {
  return new Promise((resolve) => {
    const id = crypto.randomUUID();
    waiting.set(id, resolve);
    (worker ??= start()).postMessage([id, request]);
  });
}
