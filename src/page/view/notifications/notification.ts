import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { updatePatch } from '../../../shared/derive/change';
import { textOfHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { isKnownGone, noteIfGone } from '../../base/cache/gone';
import { getFormattedDateShort } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { drawHtml } from '../../base/text/draw_html';
import { getHTMLFromHalvoranXML } from '../../base/text/entity_html';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { ModelOf } from '../../collection/entities';
import type { EntityKind } from '../../../shared/protocol/kinds';
import { Notification } from '../../model/notification';
import { getNotificationText } from '../../model/notification_text';
import type { Task } from '../../model/task';
import type { ShellEntityManager } from '../app/contracts';
import { anyLink, followLink } from '../common/entity_links';
import { drawSpinner } from '../common/states';
import { drawTool } from '../common/tool_button';
import { setLook } from '../list/task_look';
import { TaskContext } from '../task/context';
import { iconOf } from './icons';

export interface NotificationOptions {
  entityManager: ShellEntityManager;
  model: Notification;
}

export interface NotificationViewEvents {
  /** Both ask the panel to close. */
  'event:hide': [];
  'event:viewContactInvite': [];
  /** The entry is to go, and comes back with its news. */
  'event:putAside': [];
}

/** What a notification is about: the first of these that it names. */
const linked = [
  ['taskId', 'TASK', 'Task'],
  ['projectBoardId', 'PROJECT_BOARD', 'Whiteboard'],
  ['projectId', 'PROJECT', 'Task Board'],
  ['paperId', 'PAPER', 'Mind Map'],
  ['paperItemId', 'PAPER_ITEM', 'branch'],
  ['discussionId', 'DISCUSSION', 'chat'],
  ['userGroupId', 'USER_GROUP', 'group'],
] as const;

/** What answers a click by itself. */
const controls = 'a, button, input, textarea, video, audio, [contenteditable], [role="button"]';

type Convert = typeof getHTMLFromHalvoranXML;

/** One entry of the feed: a sentence, its time and a way to dismiss it. The kinds add details and an action. */
export class ViewNotification extends View<NotificationViewEvents> {
  /** As it was when it was listed. What has come since then would push the others away under the pointer: the panel announces it. */
  readonly model: Notification;
  readonly #present: Notification;
  protected readonly entityManager: ShellEntityManager;
  /** Of the task that it is about, once that is there. */
  protected context: TaskContext | undefined;
  protected state: { kind: 'loading' | 'shown' | 'unreachable' } | { kind: 'gone'; label: string } = {
    kind: 'loading',
  };
  readonly #converted = new Map<string, string | undefined>();

  constructor({ entityManager, model }: NotificationOptions) {
    super(document.createElement('li'));
    this.entityManager = entityManager;
    this.model = new Notification(model.attributes);
    this.#present = model;
    this.el.className = model.isDismissed() ? 'notification' : 'notification undismissed';
    this.el.dataset['type'] = model.get('type');
    this.listenToDom(
      this.el,
      'click',
      ({ target, detail }) => target instanceof Element && this.#open(target, detail === 0),
    );
    this.listenTo(Events, 'day:changed', () => {
      this.#converted.clear();
      this.requestRender();
    });
    this.listenTo(
      Events,
      'app:network',
      (state) => state === 'online' && this.state.kind === 'unreachable' && this.#look(),
    );
  }

  /** The whole entry leads where its link does, which the keys and screen readers use. Whoever has marked words wants those. */
  #open(target: Element, isByKey: boolean): void {
    if (target.closest(controls) || getSelection()?.isCollapsed === false) return;
    const link = this.#linkIn(target.closest('.dependant-task') ?? this.el);
    if (!link) return;
    followLink(link, isByKey, target.closest('.chat-comment-content') ? 'comment' : undefined);
    this.trigger('event:hide');
  }

  override render(): this {
    super.render();
    this.el.classList.toggle('opens', this.#linkIn(this.el) !== undefined);
    return this;
  }

  /** The way to what is told of: an action that leads there, or its name in the sentence, beside those of people. */
  #linkIn(entry: Element): HTMLElement | undefined {
    if (this.state.kind === 'gone') return undefined;
    const links = [...entry.querySelectorAll<HTMLElement>(`.action :is(${anyLink}), .sentence :is(${anyLink})`)];
    return links.findLast((link) => !link.matches('.user-link')) ?? links[0];
  }

  get hasNews(): boolean {
    return this.#present.get('timestamp') !== this.model.get('timestamp');
  }

  start(): this {
    this.#look();
    return this.render();
  }

  dismiss(): void {
    if (this.#present.isDismissed()) return;
    // Nobody dismisses what they have not seen.
    if (this.hasNews) return void this.trigger('event:putAside');
    sendWebEvent('Notifications', 'Dismissed');
    this.entityManager.updateEntity({ entity: this.#present, patches: [updatePatch('dismissed', true)] });
  }

  #look(): void {
    this.state = { kind: 'loading' };
    void this.load().then(() => {
      if (this.state.kind === 'loading') this.state = { kind: 'shown' };
      this.requestRender();
    });
  }

  /** Gets what the entry shows besides its sentence. */
  protected async load(): Promise<void> {
    const data = this.model.get('data');
    const [key, type, label] = linked.find(([name]) => data[name]) ?? [];
    if (key && type !== 'TASK') await this.retrieve(type, data[key], label);
    else if (key) this.#follow(await this.retrieve(type, data[key], label));
  }

  #follow(task: Task | undefined): void {
    if (!task || this.context || this.isRemoved) return;
    this.context = TaskContext.of(this.entityManager, task);
    this.context.follow(this, () => this.requestRender());
  }

  /** When it can't be had the entry says so, calling it by the label. */
  protected retrieve<K extends EntityKind>(
    type: K,
    id: string | undefined,
    label: string,
  ): Promise<ModelOf<K> | undefined> {
    const { entityManager, model } = this;
    const userId = entityManager.user?.id;
    // A later notification about the same thing asks anew: it may have been restored or shared again.
    const key = `${model.id}/${id}`;
    const findHeld = (): ModelOf<K> | undefined => entityManager.getCollection(type).get(id) as ModelOf<K> | undefined;
    return new Promise((resolve) => {
      const fail = (isGone: boolean): void => {
        const held = isGone ? undefined : findHeld();
        if (!held) this.state = isGone ? { kind: 'gone', label } : { kind: 'unreachable' };
        resolve(held);
      };
      if (!id || this.isRemoved || (!findHeld() && isKnownGone(userId, key))) return fail(true);
      const error = ({ status }: { status: number }): void => fail(noteIfGone(userId, key, status));
      entityManager.retrieveEntity({ type, id, skipDefaultErrorHandling: true, success: resolve, error });
    });
  }

  /** Entity markup. */
  protected getText(): string {
    return getNotificationText(this.entityManager, this.model);
  }

  protected drawDetails(): unknown {
    return nothing;
  }

  protected drawAction(): unknown {
    return nothing;
  }

  protected drawTime(time = this.model.get('timestamp')): unknown {
    return html`<time datetime=${time}>${getFormattedDateShort(time)}</time>`;
  }

  /** While present names are being fetched it reads as it was written. */
  protected drawMarkup(markup: string, convert: Convert = getHTMLFromHalvoranXML): unknown {
    if (!this.#converted.has(markup)) {
      let isLate = false;
      this.#converted.set(markup, undefined);
      convert(markup, this.entityManager, (converted) => {
        this.#converted.set(markup, converted);
        if (isLate) this.requestRender();
      });
      isLate = true;
    }
    const converted = this.#converted.get(markup);
    return converted === undefined ? textOfHtml(markup) : drawHtml(converted);
  }

  protected override template(): TemplateResult {
    const { model, state, context } = this;
    const icon = iconOf(model);
    setLook(this.el, context ? `${context.hue} ${context.theme}` : 'hue-10');
    const dismiss = drawTool('close', i18n.getSingular('Dismiss notification'), () => this.dismiss(), {
      className: 'small dismiss',
      removes: 'notification',
    });
    return html`<span class="kind" style=${styleMap({ color: icon.color })}><i class="icon-${icon.name}"></i></span>
      <div class="content">
        <p class="sentence" dir="auto">${this.drawMarkup(this.getText(), this.#convertSentence)}</p>
        ${state.kind === 'gone' ? nothing : this.drawDetails()}
        <footer>
          ${state.kind === 'gone' ? drawNotAvailable(state.label) : this.drawTime()}
          ${state.kind === 'loading' ? drawSpinner('small') : nothing}
          <div class="action">${this.drawAction()}</div>
        </footer>
      </div>
      ${model.isDismissed() ? nothing : dismiss}`;
  }

  /** A mention opens its task at the comments, a congratulation at the facts. */
  readonly #convertSentence: Convert = (markup, entityManager, done) => {
    const tab = (this.model.isTypeMention() && 'comment') || (this.model.isTypeCongrats() && 'info');
    getHTMLFromHalvoranXML(markup, entityManager, (converted) =>
      done(tab ? converted.replaceAll('<a class="task-link"', `$& data-editor-tab-id="${tab}"`) : converted),
    );
  };
}

const drawNotAvailable = (label: string): TemplateResult =>
  html`<span class="not-available"
    ><i class="icon-lock"></i
    >${i18n.getSingular('You no longer have access to this {{entityLabel}}', { entityLabel: i18n.getSingular(label) })}</span
  >`;
