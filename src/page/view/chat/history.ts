import type { PagedAnswer } from '../../../shared/protocol/routes';
import { conf } from '../../base/conf';
import type { Settled } from '../../base/halvoran/collection';
import { Events } from '../../base/halvoran/events';
import { Listener } from '../../base/halvoran/listener';
import { containsSubString } from '../../base/text/util';
import type { Discussion } from '../../model/discussion';
import type { DiscussionMessage } from '../../model/discussion_message';
import type { RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';
import type { ContextControl } from './messages/chat_message';

/** What lies before the oldest message that is shown. */
export type Older = 'more' | 'loading' | 'offline' | 'failed' | 'none';

interface HistoryEvents {
  change: [];
  /** It begins anew, with other messages. */
  reset: [];
  /** Messages that have just been written, here or elsewhere. */
  arrived: [messages: readonly DiscussionMessage[]];
}

const pageSize = 50;
/** More than these would keep the page busy for longer than anybody waits. */
const mostAtOnce = 1000;
/** As the mark from which a chat's messages are held: all of them are. */
const beginning = new Date(0).toISOString();

/** Which messages of a chat are shown: pages of those held here, then pages of the service, or the hits of a search. */
export class ChatHistory extends Listener<HistoryEvents> {
  search = '';
  older: Older = 'loading';
  /** The first page is there, or has failed to come. */
  isReady = false;
  /** Messages are shown from this time on; in a search, the time of the oldest hit. */
  #from: string | undefined;
  /** Shown whatever their time: live ones, hits, and what stands around these. */
  readonly #extra = new Set<string>();
  readonly #controls = new Map<string, ContextControl[]>();
  #request: RequestHandle | undefined;
  /** Counts the beginnings: an answer to an earlier one is not shown. */
  #run = 0;

  constructor(
    private readonly store: ShellEntityManager,
    private readonly discussion: Discussion,
  ) {
    super();
    this.listenTo(store.getCollection('DISCUSSION_MESSAGE'), 'settled', (news) => this.#onNews(news));
    this.listenTo(discussion, 'event:reInit', () => this.start(this.search));
    // The other person may have begun the same chat.
    this.listenTo(discussion, 'change:persisted', () => this.search || this.#mark || this.#ask());
    this.listenTo(Events, 'app:network', (state) => state === 'online' && this.older === 'offline' && this.loadOlder());
  }

  /** The oldest first. */
  get shown(): DiscussionMessage[] {
    return this.#since(this.search ? undefined : this.#from);
  }

  /** Also those that are held without a gap, but not shown yet. */
  get known(): DiscussionMessage[] {
    return this.#since(this.search ? undefined : (this.#mark ?? this.#from));
  }

  controlsOf(messageId: string): readonly ContextControl[] {
    return this.#controls.get(messageId) ?? [];
  }

  start(search = ''): void {
    this.#cancel();
    this.search = search;
    this.isReady = false;
    this.#from = undefined;
    this.#extra.clear();
    this.#controls.clear();
    if (!search) this.#addSlippedIn();
    this.trigger('reset');
    this.loadOlder();
  }

  loadOlder(): void {
    if (this.#request) return;
    const from = this.#from;
    const held =
      this.search || !this.#mark ? [] : this.known.filter((message) => !from || message.getCreatedAt() < from);
    const isComplete = !this.search && this.#mark === beginning;
    const oldest = held.at(-pageSize) ?? held[0];
    if (oldest) {
      this.#from = oldest.getCreatedAt();
      return this.#show(isComplete && oldest === held[0] ? 'none' : 'more');
    }
    if (!isComplete && this.discussion.isPersisted()) return this.#ask();
    // A chat that the service has not heard of has only what was written here.
    if (this.search) this.#takeHits(this.#all.filter((message) => this.#matches(message)));
    else this.#from = beginning;
    this.#show('none');
  }

  /** Shows what is held from a message on, or as much more on the way there as can be drawn at once. */
  reach(messageId: string | undefined): void {
    const { known } = this;
    const at = known.findIndex(({ id }) => id === messageId);
    const time = known[Math.max(at, known.length - this.shown.length - mostAtOnce)]?.getCreatedAt();
    if (at < 0 || !time || !this.#from || time >= this.#from) return;
    this.#from = time;
    this.trigger('change');
  }

  /** Shows what was written around a message among the hits. */
  async extend(message: DiscussionMessage, control: ContextControl): Promise<void> {
    const run = this.#run;
    const limit = control === 'initial' ? 3 : 10;
    let hasFailed = false;
    this.#setControl(message.id, control, false);
    for (const side of ['lt', 'gt'] as const) {
      if (control !== 'initial' && control !== side) continue;
      const answer = await new Promise<Partial<PagedAnswer> | undefined>((done) => {
        const request = { discussionId: this.discussion.id, [side]: message.getCreatedAt(), limit };
        this.store
          .getAPI()
          .getDiscussionMessages(request, ({ status, body }) => done((status === 200 && body) || undefined));
      });
      if (run !== this.#run) return;
      hasFailed ||= !answer;
      const around = answer ? this.#load(answer) : [];
      const edge = side === 'lt' ? around[0] : around.at(-1);
      if (edge && answer?.more) this.#setControl(edge.id, side, true);
      for (const { id } of around) this.#extra.add(id);
    }
    // So that it can be tried again.
    if (hasFailed) this.#setControl(message.id, control, true);
    this.trigger('change');
  }

  destroy(): void {
    this.#cancel();
    this.stopListening();
  }

  get #all(): readonly DiscussionMessage[] {
    return this.store.getCollection('DISCUSSION_MESSAGE').inTimeOrder(this.discussion.id);
  }

  get #mark(): string | undefined {
    return this.discussion.lastDiscussionMessageCreatedAt;
  }

  #since(time: string | undefined): DiscussionMessage[] {
    return this.#all.filter(
      (message) => (time !== undefined && message.getCreatedAt() >= time) || this.#extra.has(message.id),
    );
  }

  /** What others wrote long ago and sent only now may stand far above the newest page. */
  #addSlippedIn(): void {
    const { user } = this.store;
    const seenAt = user?.getLastSeenDiscussionMessageCreatedAt(this.discussion.id) ?? '';
    const isHidden = (message: DiscussionMessage): boolean =>
      message.getCreatedAt() <= seenAt && message.isNewTo(user?.id, seenAt);
    for (const message of this.#all) if (isHidden(message)) this.#extra.add(message.id);
  }

  #matches(message: DiscussionMessage): boolean {
    return message.isTypeUser() && containsSubString(message.getCleanText(this.store), this.search);
  }

  #show(older: Older): void {
    this.older = older;
    this.isReady ||= older !== 'loading';
    this.trigger('change');
  }

  #cancel(): void {
    this.#run++;
    this.#request?.abort();
    this.#request = undefined;
  }

  #ask(): void {
    this.#cancel();
    const { search } = this;
    const run = this.#run;
    const lt = search ? this.#from : this.#mark;
    const request = { discussionId: this.discussion.id, limit: pageSize, ...(lt && { lt }), ...(search && { search }) };
    this.#show('loading');
    this.#request = this.store.getAPI().getDiscussionMessages(request, ({ status, body }) => {
      if (run !== this.#run) return;
      this.#request = undefined;
      if (status === 200 && body) return this.#takePage(body, lt);
      if (status) console.error('API Error: unable to load discussion messages');
      // What is held here is better than nothing, above all what was written here and still waits.
      if (!search && !this.#mark) this.#from = beginning;
      this.#show(status ? 'failed' : 'offline');
    });
  }

  #takePage(answer: Partial<PagedAnswer>, lt: string | undefined): void {
    const page = this.#load(answer);
    const oldest = page[0]?.getCreatedAt();
    // Asking again would bring the same page for ever.
    if (answer.more && (!oldest || (lt && oldest >= lt))) return this.#show('failed');
    this.#from = answer.more && oldest ? oldest : beginning;
    if (this.search) this.#takeHits(page.filter((message) => message.isTypeUser()));
    else this.store.setDiscussionLoaded(this.discussion, this.#from, conf.supportOffline);
    this.#show(answer.more ? 'more' : 'none');
  }

  #takeHits(hits: readonly DiscussionMessage[]): void {
    for (const { id } of hits) {
      if (!this.#extra.has(id) && this.discussion.isPersisted()) this.#controls.set(id, ['initial']);
      this.#extra.add(id);
    }
  }

  /** Answers its messages, the oldest first. */
  #load(answer: Partial<PagedAnswer>): DiscussionMessage[] {
    this.store.loadEntities({ data: answer });
    const ids = new Set(answer.discussionMessages?.map(({ _id }) => _id));
    return this.#all.filter(({ id }) => ids.has(id));
  }

  #setControl(id: string, control: ContextControl, isOn: boolean): void {
    const others = this.controlsOf(id).filter((held) => held !== control);
    this.#controls.set(id, isOn ? [...others, control] : others);
    this.trigger('change');
  }

  #onNews({ added, changed, removed, origin }: Settled<DiscussionMessage>): void {
    const isHere = (message: DiscussionMessage): boolean => message.get('discussionId') === this.discussion.id;
    if (![added, changed, removed].some((list) => list.some(isHere))) return;
    // After a deletion the service also names the message that is the newest now: that one is no news.
    const isLive = origin !== 'load' && !removed.some(isHere);
    const arrived = isLive
      ? added.filter((message) => isHere(message) && (!this.search || this.#matches(message)))
      : [];
    for (const { id } of arrived) this.#extra.add(id);
    if (arrived.length) this.trigger('arrived', arrived);
    this.trigger('change');
  }
}
