/*
 * Plays one seeded run and gathers what went wrong as texts. `play` builds clock, service and
 * network, then `Run` disturbs its machines at random, lets everything come to rest and compares.
 * Simulated time moves only while `scheduler.run` is awaited, and the choices made here draw on
 * its seeded numbers, so a failing seed can be played again. The shared list `faults` also steers:
 * once it holds anything, later stages are left out.
 */
import type { BuiltEngine } from './evaluate';
import { Machine } from './machine';
import { differences } from './compare';
import { lostWords, repeatedEdits, unkeptPromises } from './edits_once';
import { outOfSight } from './in_sight';
import { Network } from './network';
import { Scheduler } from './scheduler';
import { SimulatedService } from './service';
import { textOf, type Trace } from './text';
import { fillWorld } from './world';

const settledWithinMs = 90 * 60_000;

export interface Outcome {
  faults: string[];
  edits: number;
}

export interface RunOptions {
  seed: number;
  engine: BuiltEngine;
  /** How much happens before everything comes to rest. */
  steps?: number;
  /** Hears of everything that happens. */
  trace?: Trace;
}

/** Plays one run: whatever goes wrong on the way, all end with the same. */
export async function play({ seed, engine, steps = 70, trace }: RunOptions): Promise<Outcome> {
  const scheduler = new Scheduler(seed);
  // Stays undefined without a trace, so the texts behind `note?.` are not even built. Otherwise
  // the simulated time comes first, as in 08:00:01.250.
  const note: Trace | undefined =
    trace && ((text) => trace(`${new Date(scheduler.now).toISOString().slice(11, 23)} ${text}`));
  const service = new SimulatedService(scheduler, note);
  const network = new Network(scheduler, service);
  const run = new Run(scheduler, network, engine, note);
  // This listens to the whole process, so runs in it must follow one another: a second would
  // remove the listeners of the first.
  const stop = catchUnexpected((error) => run.faults.push(`unexpected: ${textOf(error)}`));
  try {
    await run.disturb(steps);
    await run.settle();
  } finally {
    stop();
  }
  for (const fault of run.faults) note?.(`FAULT ${fault}`);
  return { faults: run.faults, edits: run.edits };
}

class Run {
  readonly faults: string[] = [];
  edits = 0;
  readonly #machines: Machine[];
  readonly #service: SimulatedService;

  constructor(
    private readonly scheduler: Scheduler,
    private readonly network: Network,
    private readonly engine: BuiltEngine,
    private readonly note: Trace | undefined,
  ) {
    this.#service = network.service;
    const people = fillWorld(network.service);
    // The index goes from 0 to 3 but there are two names: a quarter of the runs adds ann2, a
    // quarter cleo1, and half have no third machine.
    const third = ['ann2', 'cleo1'][Math.floor(scheduler.between(0, 4))];
    const names = ['ann1', 'bob1', ...(third ? [third] : [])];
    // Without its last digit the name is the person, so ann1 and ann2 are two machines with one
    // user id.
    this.#machines = names.map(
      (name) =>
        new Machine({
          name,
          userId: people[name.slice(0, -1) as keyof typeof people],
          engine,
          scheduler,
          network,
          trace: note,
          onError: (error) => isExpected(error) || this.faults.push(`${name}: ${textOf(error)}`),
        }),
    );
  }
  async disturb(steps: number): Promise<void> {
    const { scheduler } = this;
    for (const machine of this.#machines) machine.start();
    await scheduler.run(scheduler.between(0, 2000));
    for (let step = 0; step < steps; step++) {
      const machine = this.#machines[Math.floor(scheduler.random() * this.#machines.length)];
      if (machine) scheduler.after(0, () => this.#disturb(machine));
      await scheduler.run(this.#pause());
      if (this.faults.length) return;
    }
  }

  async settle(): Promise<void> {
    const { scheduler, network, faults } = this;
    if (faults.length) return;
    this.note?.('SETTLE');
    // Network, service, connections and disks are mended before the wait. Clocks that are off stay
    // off, so the comparison must hold with them too.
    network.isBad = false;
    this.#service.restart();
    for (const machine of this.#machines) {
      machine.isConnected = true;
      machine.disk.isBad = false;
    }
    const end = scheduler.now + settledWithinMs;
    // Nothing may wait after 20 seconds, nor one second later; otherwise another round begins,
    // until the time is up.
    while (scheduler.now < end && !faults.length) {
      // One that was still being closed has ended only now.
      for (const machine of this.#machines) if (!machine.client) machine.start();
      await scheduler.run(20_000);
      if (this.#waiting().length) continue;
      // Whoever is in step stays so.
      await scheduler.run(1000);
      if (this.#waiting().length) continue;
      this.#compare();
      if (!faults.length) await this.#emptyCategory(end);
      if (!faults.length) await this.#editDuringLoad(end);
      return;
    }
    faults.push(...this.#waiting().map((what) => `still waits: ${what}`));
  }

  /** Only at rest is it certain that nobody else has taken anything away. */
  async #emptyCategory(end: number): Promise<void> {
    const { scheduler, faults } = this;
    const [machine] = this.#machines;
    const ids = machine?.client?.emptyCategory() ?? [];
    // The wait comes before the first look, so the call has 5 seconds to take effect even if
    // nothing waits yet.
    do await scheduler.run(5000);
    while (this.#waiting().length && scheduler.now < end);
    const held = new Set(machine?.client?.held().map(({ record }) => record['_id']));
    const missing = ids.filter((id) => !held.has(id));
    if (missing.length) faults.push(`after the undo of a deletion ${missing.join(', ')} did not come back`);
    this.#compare();
  }

  /** The answer to an edit comes only when everything has been loaded anew, and its result has been thrown away. */
  async #editDuringLoad(end: number): Promise<void> {
    const { scheduler, network, faults } = this;
    const [machine] = this.#machines;
    if (!machine) return;
    let isLoading = false;
    // The first init that has not yet arrived sets the flag for good and makes five edits, once.
    // From then on each sync gets 5000 and other paths 0, and each arrived request for messages
    // makes the service drop its old ones.
    network.onRequest = (path, hasArrived) => {
      if (path.endsWith('/v2/init') && !hasArrived && !isLoading) {
        isLoading = true;
        for (let count = 0; count < 5; count++) this.#edit(machine);
      }
      if (isLoading && hasArrived && path.endsWith('/v2/messages')) this.#service.forgetMessages();
      return isLoading && path.endsWith('/v2/sync') ? 5000 : 0;
    };
    // The hook above must be in place by now, since forgetting the clients is what leads to the
    // load it looks for.
    this.#service.forgetClients();
    for (let count = 0; count < 5; count++) this.#edit(machine);
    await scheduler.run(60_000);
    network.onRequest = undefined;
    while (this.#waiting().length && scheduler.now < end) await scheduler.run(20_000);
    faults.push(...this.#waiting().map((what) => `still waits after a load: ${what}`));
    if (!faults.length) this.#compare();
  }

  #disturb(machine: Machine): void {
    const { scheduler } = this;
    // One throw decides: 80 % edit, 6 % stop the machine, 5 % switch its connection, 4 % move its
    // clock, 1 % make the service forget and 4 % kill it, which does nothing while it is down.
    const dice = scheduler.random();
    if (dice < 0.8) this.#edit(machine);
    else if (dice < 0.86) this.#stop(machine);
    else if (dice < 0.91) {
      machine.isConnected = !machine.isConnected;
      this.note?.(`${machine.name} is ${machine.isConnected ? '' : 'not '}connected`);
    } else if (dice < 0.95) {
      // The exponent is random, so small shifts are as likely as huge ones, from 10 ms to almost 3
      // hours. With an exponent of 3 the clock moves by up to a second either way, added to what
      // it was off before.
      const size = 10 ** scheduler.between(1, 7);
      machine.clockAheadMs = scheduler.chance(0.3) ? 0 : machine.clockAheadMs + scheduler.between(-size, size);
      this.note?.(`${machine.name} has its clock ${Math.round(machine.clockAheadMs)} ms ahead`);
    } else if (dice < 0.96) {
      const isOfClients = this.#service.forget();
      this.note?.(`the service ${isOfClients ? 'forgets its clients' : 'throws old messages away'}`);
    } else if (this.#service.isUp) {
      this.note?.('the service is killed');
      this.#service.kill();
      // This may come after `settle` has restarted the service; then the second restart does
      // nothing.
      scheduler.after(scheduler.between(0, 20_000), () => {
        this.note?.('the service is back');
        this.#service.restart();
      });
    }
  }

  #edit(machine: Machine): void {
    // One time in ten, twelve edits come at the same instant. A turn that yields undefined is used
    // up but not counted.
    for (let count = this.scheduler.chance(0.1) ? 12 : 1; count > 0; count--) {
      try {
        const edit = machine.client?.edit();
        if (edit === undefined) continue;
        this.edits++;
        this.note?.(`${machine.name} EDIT ${edit}`);
      } catch (error) {
        this.faults.push(`${machine.name} could not edit: ${textOf(error)}`);
      }
    }
  }

  #stop(machine: Machine): void {
    const { scheduler } = this;
    if (!machine.client) return;
    // Of 100 stops about 15 sign in again, 21 close and 64 kill.
    if (scheduler.chance(0.15)) {
      machine.signInAgain();
      return;
    }
    if (scheduler.chance(0.25)) void machine.close();
    else machine.kill();
    // A machine that is still closing when this runs has its client yet and is left alone; the
    // loop in `settle` starts it later.
    const restart = (): void => {
      if (!machine.client) machine.start();
    };
    scheduler.after(scheduler.between(0, 6000), restart);
  }

  #pause(): number {
    const { scheduler } = this;
    // Most pauses stay under 0.4 seconds, so that actions overlap. About one in seven lasts 1 to
    // 15 seconds, one in a hundred 1 to 10 minutes.
    if (scheduler.chance(0.01)) return scheduler.between(60_000, 600_000);
    return scheduler.chance(0.15) ? scheduler.between(1000, 15_000) : scheduler.between(0, 400);
  }

  #waiting(): string[] {
    // Read anew on each call, because a restart replaces the core.
    const { core } = this.#service;
    return this.#machines.flatMap(({ name, userId, client, disk }) => {
      if (!client) return [`${name} is not running`];
      // If the last number for this user is 42 and the disk has taken 40, this lists `2 messages`.
      const missed = core.lastNumber(userId) - disk.takenUpTo;
      return [...client.waiting(), ...(missed ? [`${missed} messages`] : [])].map((what) => `${name}: ${what}`);
    });
  }

  #compare(): void {
    const { faults } = this;
    faults.push(...this.#service.faults);
    for (const machine of this.#machines) faults.push(...differences(machine, this.#service, this.engine.idle));
    for (const machine of this.#machines) faults.push(...unkeptPromises(machine, this.#service));
    faults.push(...repeatedEdits(this.#service), ...lostWords(this.#service));
    // The set keeps Ann from being checked twice when she has two machines.
    faults.push(...outOfSight(this.#service, [...new Set(this.#machines.map(({ userId }) => userId))]));
  }
}

/** Thrown because nothing answers or the disk is full, and logged where that is dealt with. */
const isExpected = ({ message }: Error): boolean =>
  message.startsWith('Unable to reload') || message === 'The disk is full';

/** Errors that nobody handles would only be logged by the page; here they are faults. */
function catchUnexpected(hear: (error: unknown) => void): () => void {
  const events = ['unhandledRejection', 'uncaughtException'] as const;
  // Kept so that the returned function can put them back in their order; without it, whoever
  // listened before the run would hear nothing afterwards.
  const former = events.map((event) => process.listeners(event as 'uncaughtException'));
  for (const event of events) process.removeAllListeners(event).on(event, hear);
  return () => {
    for (const [index, event] of events.entries()) {
      process.removeAllListeners(event);
      for (const listener of former[index] ?? []) process.on(event, listener);
    }
  };
}
