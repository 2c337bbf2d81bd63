import type { AnswerOf } from '../../shared/protocol/routes';
import { conf } from '../base/conf';
import { Events } from '../base/halvoran/events';
import { readClockSetting, storeLocalServerTimeDifference } from '../base/server_time/server_time';
import { answerTo } from '../sync/answer';
import type { ApiResult, RequestHandle } from '../sync/service_types';
import { PubnubClient } from '../sync/pubnub_client';
import type { Session } from './session';

/** What takes a moment only must still be seen. */
export const indicatorDelayMs = 1000;
const firstStatusWaitMs = 1000;
const longestStatusWaitMs = 30_000;
/** So many connections a browser keeps to one service. */
const mostConnections = 6;
const deadAfterMs = 1500;

/** Each change is an object of its own: what waits for the end of one sees that it is over, even if the same came again. */
interface State {
  readonly kind: 'starting' | 'online' | 'offline';
  readonly since: number;
}
const stateOf = (kind: State['kind']): State => ({ kind, since: Date.now() });

/** Holds sending and receiving in step with the connection to the service. */
export class Network {
  #state = stateOf('starting');
  #statusWaitMs = firstStatusWaitMs;
  #isOpen = false;
  #polling: { cancelWait?: () => void } | undefined;
  #stream: PubnubClient | undefined;
  #needsNews = true;
  #isRenewing = false;

  constructor(private readonly session: Session) {
    Events.on('setAppOnline', () => this.setAppOnline(), this);
    // What came while no stream was open would else be missed until the next poll.
    Events.on('pubnub_client/connect', () => void session.inbound.catchUp(), this);
    Events.on('clock:set', () => this.isOnline && void this.syncWithServerTime(), this);
    Events.on('outbound_message_manager/sync:start', () => session.window.updateSyncIndicator(true), this);
    Events.on(
      'outbound_message_manager/sync:end',
      () => session.after(indicatorDelayMs, () => session.window.updateSyncIndicator()),
      this,
    );
    Events.on('pubnub_client/lost', () => this.setAppOffline(), this);
    Events.on('pubnub_client/silent', () => void this.#renew(), this);
    Events.on('computer:woke', () => void this.#renew(), this);
    session.own(() => {
      Events.off(undefined, undefined, this);
      this.stopPolling();
      this.closeStream();
    });
  }

  get isOnline(): boolean {
    return this.#state.kind === 'online';
  }

  /** For calls whose answer tells of the connection: changes with every gain and loss of it. */
  get state(): object {
    return this.#state;
  }

  /** No answer at all means that there is no connection. */
  noteAnswer({ status, aborted }: ApiResult): void {
    if (status === 0 && !aborted) this.setAppOffline();
  }

  /** From here on the connection counts: before, there is nothing to send or to take. */
  open(isOnline: boolean): void {
    this.#isOpen = true;
    if (isOnline) this.setAppOnline();
    else this.setAppOffline();
  }

  setAppOffline(): void {
    if (!this.#isOpen || this.session.hasEnded || this.#state.kind === 'offline') return;
    console.log('CTRL: setAppOffline');
    // A connection that breaks again at once is asked for less and less.
    if (Date.now() - this.#state.since > longestStatusWaitMs) this.#statusWaitMs = firstStatusWaitMs;
    const offline = stateOf('offline');
    this.#state = offline;
    this.stopPolling();
    this.session.outboundMessageManager.stop();
    this.session.window.updateSyncIndicator();
    Events.trigger('app:network', 'offline');
    void this.#askUntilAvailable(offline);
  }

  /** The one way to become online: sends what waits, and fetches what was missed. */
  setAppOnline(): void {
    if (!this.#isOpen || this.session.hasEnded) return;
    console.log('CTRL: setAppOnline');
    if (this.#state.kind === 'offline') {
      Events.trigger('network:renewed');
      // By itself the live channel would try again only after a while.
      if (this.#needsNews) this.#stream?.connect();
      void this.syncWithServerTime();
    }
    // Told again, it has not been online for any less long.
    const online = this.isOnline ? { ...this.#state } : stateOf('online');
    this.#state = online;
    this.session.window.updateSyncIndicator();
    Events.trigger('app:network', 'online');
    // Whoever hears of it sees the new state before anything happens.
    this.session.after(0, () => void this.#synchronise(online));
  }

  /** Finds out whether the service answers at all, and waits until it does. */
  async whenAnswering(): Promise<void> {
    this.noteAnswer(await this.session.ask((done) => this.session.service.api.status(done)));
    if (this.isOnline) return;
    await new Promise<void>((resolve) => {
      const waiting = {};
      const end = this.session.own(() => Events.off('app:network', undefined, waiting));
      Events.on(
        'app:network',
        (state) => {
          if (state !== 'online') return;
          end();
          resolve();
        },
        waiting,
      );
    });
  }

  /** Fetches missed messages now and then, in case the stream has lost some. */
  startPolling(): void {
    if (!conf.sync.usePolling || conf.device || this.#polling) return;
    console.log('CTRL: setupInboundMessagePolling');
    const polling = {};
    this.#polling = polling;
    void this.#poll(polling);
  }

  stopPolling(): void {
    if (!this.#polling) return;
    console.log('CTRL: stopInboundMessagePolling');
    this.#polling.cancelWait?.();
    this.#polling = undefined;
  }

  /** Opens the live channel of this client in place of a former one. */
  openStream(channelId: string): void {
    this.closeStream();
    const { subscribeKey } = conf.pubnub;
    if (!conf.sync.usePubnub || conf.device || !subscribeKey) return;
    this.#stream = new PubnubClient({ channelId, subscribeKey });
    if (this.#needsNews) this.#stream.connect();
  }

  /** Whether the live channel is worth its connection. What was missed without it is fetched as it opens again. */
  set needsNews(needsNews: boolean) {
    if (needsNews === this.#needsNews) return;
    this.#needsNews = needsNews;
    if (needsNews) this.#stream?.connect();
    else this.#stream?.disconnect();
  }

  closeStream(): void {
    this.#stream?.disconnect();
    this.#stream = undefined;
  }

  /** Measures how far this clock is from the service's; stamps are taken from that one. */
  async syncWithServerTime(): Promise<void> {
    const askedAt = performance.now();
    const setting = readClockSetting();
    const { status, body } = await this.session.ask<AnswerOf<'getServerTime'>>((done) =>
      this.session.service.api.getServerTime(done),
    );
    const serverTime = Date.parse(body?.serverTime ?? '');
    if (status !== 200 || Number.isNaN(serverTime)) return;
    const estimate = serverTime + Math.floor((performance.now() - askedAt) / 2);
    console.log('CTRL: server time', new Date(estimate).toISOString());
    storeLocalServerTimeDifference(Date.now() - estimate, setting);
  }

  /** Whatever is open may have died without being closed: then it is silent for ever, and what waits for it begins anew. */
  async #renew(): Promise<void> {
    const { kind } = this.#state;
    if (!this.#isOpen || this.#isRenewing) return;
    console.log('CTRL: renewing connections');
    this.#isRenewing = true;
    // Where all are dead, the first round makes room for new ones.
    const isAnswered =
      (await this.session.during(this.#isAnsweredWithin(deadAfterMs))) ||
      (await this.session.during(this.#isAnsweredWithin(longestStatusWaitMs)));
    this.#isRenewing = false;
    if (this.#state.kind !== kind) return;
    if (!isAnswered) {
      this.setAppOffline();
      return;
    }
    if (this.isOnline) {
      Events.trigger('network:renewed');
      this.session.outboundMessageManager.stop();
      if (this.#needsNews) this.#stream?.connect();
    }
    this.setAppOnline();
  }

  /**
   * A browser would try its dead connections one after another, each for as long as a request may take. Asked over all at once, they end
   * with their questions.
   */
  async #isAnsweredWithin(ms: number): Promise<boolean> {
    const { api } = this.session.service;
    const open = new Set<RequestHandle>();
    const endAll = (): void => {
      for (const question of open) question.abort();
    };
    const questions = Array.from({ length: mostConnections }, () => answerTo((done) => api.status(done), open));
    const cancel = this.session.after(ms, endAll);
    const { status } = await Promise.race(questions);
    cancel();
    endAll();
    return status !== 0;
  }

  /** Not before all is here that was stored: what is sent and taken follows from it. */
  async #synchronise(online: State): Promise<void> {
    const { session } = this;
    await session.during(session.entityManager.whenWhole());
    if (this.#state !== online) return;
    void session.inbound.catchUp();
    this.startPolling();
    if (!session.isResting) session.outboundMessageManager.start();
  }

  async #poll(polling: { cancelWait?: () => void }): Promise<void> {
    while (this.#polling === polling) {
      await new Promise<void>((resolve) => {
        polling.cancelWait = this.session.after(conf.sync.pollingFrequency, resolve);
      });
      if (this.#polling === polling) await this.session.inbound.getAndQueueMessages();
    }
  }

  async #askUntilAvailable(offline: State): Promise<void> {
    while (this.#state === offline) {
      await this.session.wait(this.#statusWaitMs);
      this.#statusWaitMs = Math.min(this.#statusWaitMs * 2, longestStatusWaitMs);
      if (this.#state !== offline) return;
      const { body } = await this.session.ask<AnswerOf<'status'>>((done) => this.session.service.api.status(done));
      if (this.#state === offline && body?.status === 'AVAILABLE') this.setAppOnline();
    }
  }
}
