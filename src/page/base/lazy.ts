import { reportFailure } from './error_reporting/error_reporting';

const known = new Set<Lazy<unknown>>();
const awaited = new Set<Promise<unknown>>();

/** Whether something that was asked for waits for its code. */
export const isCodeAwaited = (): boolean => awaited.size > 0;

/** For what comes as late as if its code were on its way. */
export function noteAwaited(coming: Promise<unknown>): void {
  awaited.add(coming);
  // In a turn of its own: whoever waits may first show something with it.
  const end = (): unknown => setTimeout(() => awaited.delete(coming));
  coming.then(end, end);
}

/** Code that the start does not wait for. It is loaded on first use, or before that when the page has nothing to do. */
export class Lazy<M> {
  #module: M | undefined;
  #loading: Promise<M> | undefined;

  constructor(private readonly fetchModule: () => Promise<M>) {
    known.add(this);
  }

  get isLoaded(): boolean {
    return this.#module !== undefined;
  }

  /** For those who have waited for it. */
  get now(): M {
    if (this.#module === undefined) throw new Error('This code is not loaded');
    return this.#module;
  }

  load(): Promise<M> {
    const coming = this.fetch();
    if (this.#module === undefined && !awaited.has(coming)) noteAwaited(coming);
    return coming;
  }

  /** For later: nobody waits for it yet. */
  fetch(): Promise<M> {
    this.#loading ??= this.fetchModule().then(
      (module) => (this.#module = module),
      (error: unknown) => {
        this.#loading = undefined;
        throw error;
      },
    );
    return this.#loading;
  }

  /** Runs in this turn when the code is there, else as soon as it is. Whoever waited asks whether they still matter. */
  use(run: (module: M) => void): void {
    if (this.#module !== undefined) run(this.#module);
    else void this.load().then(run);
  }
}

export const lazy = <M>(fetchModule: () => Promise<M>): Lazy<M> => new Lazy(fetchModule);

/** Runs once the code is there, or has failed to come: then `now` throws, and the failure is shown as any other. */
export function whenLoaded(code: Lazy<unknown> | undefined, run: () => void): void {
  if (!code || code.isLoaded) run();
  else void code.load().catch(reportLoadFailure).then(run);
}

/** One after another, each in a pause of the page; also those that the loaded ones bring along. Then comes what is to be rehearsed. */
export async function loadLazyCodeWhenIdle(): Promise<void> {
  for (const code of known) {
    await pause();
    await code.fetch().catch(reportLoadFailure);
  }
  let idle = await pause();
  for (let round = 0; round < rehearsalRounds; round++) {
    for (const run of rehearsals) {
      while (idle.timeRemaining() < rehearsalMs) idle = await pause();
      run();
    }
  }
}

const pause = (): Promise<IdleDeadline> => new Promise((resolve) => requestIdleCallback(resolve));

const rehearsals = new Set<() => void>();
/** After so many rounds it runs ten times as fast as in the first one. */
const rehearsalRounds = 128;
/**
 * A pause of a page at rest has 50, so that some 10 are used of each, which nobody notices who clicks or types just then. While
 * anything moves there is no such pause.
 */
const rehearsalMs = 40;

/**
 * A browser runs new code slowly until it has translated what is called most. So what a screen reckons for thousands of things when it
 * first opens is run on a small sample before. It must leave nothing behind.
 */
export const rehearse = (run: () => void): void => void rehearsals.add(run);

const reportLoadFailure = (error: unknown): void => reportFailure('A part of the program could not be loaded', error);
