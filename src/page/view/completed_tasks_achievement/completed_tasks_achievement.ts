/*
 * Shows a popup for a reached number of completed tasks, with links to share it, and saves on the
 * user how it was left. The first draw settles a share token, either one the user already holds
 * for this count or a new one, and the share links are built from it. Once open, the popup reveals
 * its second step after a pause; if somebody else completed the task, it asks for that user and
 * that task and draws again as they arrive. Closing saves the dismissed count and the state of the
 * checkbox.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { achievementPictureUrl } from '../../../shared/achievement_picture';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { create as bindCopying } from '../../base/clipboard/clipboard';
import { conf } from '../../base/conf';
import { singularMarkup } from '../../base/i18n/markup';
import { clipPlain } from '../../base/text/clip';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { ShellEntityManager } from '../app/contracts';
import { isChecked } from '../common/dialog_parts';
import { signedInUser } from '../common/signed_in';
import { Popup } from '../widgets/popups/popup';

export interface AchievementOptions {
  /** The threshold that was reached. */
  count: number;
  /** Who completed which task last. */
  changeUserId?: string | null | undefined;
  changeTaskId?: string | null | undefined;
}

const secondStepAfterMs = 1500;
const maxNameLength = 30;

/** Praises a round number of completed tasks, once, and offers a link to share it. */
export class CompletedTasksAchievement extends Popup {
  #token = '';
  #isNotAgain: boolean;

  constructor(private readonly options: AchievementOptions & { entityManager: ShellEntityManager }) {
    super({ isStatic: true, focus: '.modal' });
    this.el.id = 'completed-tasks-achievement';
    this.#isNotAgain = !signedInUser(options.entityManager).get('completedTasksAchievementShow');
    this.on('view:closing', () => this.#finish());
  }

  override render(): this {
    // The token must be there before the template runs, as the share links contain it. Later draws
    // keep it, so the address that onOpen bound for copying stays the one in the links.
    this.#token ||= this.#getShareToken();
    return super.render();
  }

  protected override onOpen(): void {
    const { entityManager, changeUserId, changeTaskId } = this.options;
    this.after(secondStepAfterMs, () => this.el.classList.add('shows-step-2'));
    // Looked up once: later draws keep the same element, since lit-html updates an unchanged
    // template in place, and so the binding holds.
    const copy = this.el.querySelector('.copy-link');
    const copying = copy && bindCopying(copy, { text: this.#shareUrl, container: this.el });
    this.own(() => copying?.destroy());
    if (!this.#isByOther) return;
    // Either answer may come first; each draws again, and #drawSharedTask words the sentence by
    // the names it then finds.
    const success = (): void => this.requestRender();
    if (changeUserId) entityManager.retrieveEntity({ type: 'USER', id: changeUserId, success });
    if (changeTaskId) entityManager.retrieveEntity({ type: 'TASK', id: changeTaskId, success });
  }

  get #isByOther(): boolean {
    const { changeUserId, entityManager } = this.options;
    return Boolean(changeUserId) && changeUserId !== entityManager.user?.id;
  }

  get #shareUrl(): string {
    return `${conf.achievementsHostname}/achievements/${this.#token}`;
  }

  /**
   * A token belongs to one count: a user who holds one for 100 gets the same again at 100, and a
   * fresh one at 200.
   */
  #getShareToken(): string {
    const { entityManager, count } = this.options;
    const held = signedInUser(entityManager).get('completedTasksAchievementShareTokens');
    const known = held?.find((entry) => entry.count === count);
    if (known) return known.token;
    const entry = { token: crypto.randomUUID(), count };
    this.#write(new PatchBuilder().add('completedTasksAchievementShareTokens', entry));
    return entry.token;
  }

  /** The box counts however it is closed: it starts ticked when the popups are off. */
  #finish(): void {
    const { entityManager, count } = this.options;
    const dismissed = entityManager.user?.get('completedTasksAchievementDismissedCount') ?? 0;
    // The larger number wins, so a late popup can't lower it: with 200 dismissed, closing one for
    // 100 leaves 200. With none stored, the count itself is taken.
    const builder = new PatchBuilder().update('completedTasksAchievementDismissedCount', Math.max(count, dismissed));
    // The field says show while the box says don't, hence the negation here and in the
    // constructor.
    this.#write(builder.update('completedTasksAchievementShow', !this.#isNotAgain));
  }

  /**
   * Without a user the change is dropped silently, so closing still works when nobody is signed in
   * any more.
   */
  #write(builder: PatchBuilder): void {
    const { entityManager } = this.options;
    const { user } = entityManager;
    if (user) entityManager.updateEntity({ entity: user, patches: builder.getPatches(), undoable: false });
  }

  protected override template(): TemplateResult {
    const { count } = this.options;
    // It comes while somebody works: the box takes the focus, so that a key that is on its way presses nothing.
    return html`<div class="modal alert notice-popup achievement" tabindex="-1">
      <button type="button" class="btn btn-quiet btn-icon close close-now" aria-label=${i18n.getSingular('Close')}>
        <i class="icon-close"></i>
      </button>
      <img src=${achievementPictureUrl(count)} alt="" />
      <h2>${i18n.getPlural('1 task completed', '{{count}} tasks completed', { count })}</h2>
      ${this.#isByOther ? html`<p class="shared-task">${this.#drawSharedTask()}</p>` : nothing}
      <div class="step-2">
        <p class="muted">${i18n.getSingular('Well done. Let others know:')}</p>
        <div class="share-buttons">${this.#drawShareLinks()}</div>
      </div>
      <label class="choice small">
        <input
          type="checkbox"
          class="check"
          id="achievements-dont-show-again"
          ?checked=${this.#isNotAgain}
          @change=${(event: Event) => (this.#isNotAgain = isChecked(event))}
        />${i18n.getSingular("Don't show these again")}
      </label>
    </div>`;
  }

  #drawSharedTask(): unknown {
    const { entityManager: store, changeUserId, changeTaskId } = this.options;
    const fullname = store.getCollection('USER').get(changeUserId)?.get('fullname');
    // Only the part before the first space or comma is used: "Jane Doe" gives Jane, "Doe, Jane"
    // gives Doe. Trimming comes first, as a leading space would otherwise make that part empty.
    const userName = drawName(fullname?.trim().split(/[\s,]/, 1)[0]);
    const taskName = drawName(store.getCollection('TASK').get(changeTaskId)?.getName());
    // A missing or empty name is undefined here, so the sentence falls back to one that leaves it
    // out.
    if (userName && taskName) {
      return singularMarkup('{{userName}} just completed your shared task, {{taskName}}.', { userName, taskName });
    }
    if (userName) return singularMarkup('{{userName}} just completed a shared task.', { userName });
    if (taskName) return singularMarkup('Someone just completed your shared task, {{taskName}}.', { taskName });
    return i18n.getSingular('Someone just completed a shared task.');
  }

  #drawShareLinks(): TemplateResult {
    const url = this.#shareUrl;
    const text = i18n.getPlural(
      "I'm on a productivity streak! I just completed 1 task in @Zuvo",
      "I'm on a productivity streak! I just completed {{count}} tasks in @Zuvo",
      { count: this.options.count },
    );
    const tags = ['Zuvo', i18n.getSingular('productivity'), i18n.getSingular('success'), i18n.getSingular('goals')];
    // Encodes the values, so that an ampersand or a hash sign in the text or the address can't end
    // a parameter early.
    const query = (values: Record<string, string>): string => new URLSearchParams(values).toString();
    const count = (service: string) => (): void =>
      sendWebEvent('Marketing', `Share achievement - ${service} - Clicked`);
    const link = (service: string, href: string, label: unknown = service): TemplateResult =>
      html`<a
        class="btn small share-link"
        data-service=${service}
        href=${href}
        target="_blank"
        rel="noopener"
        @click=${count(service)}
        >${label}</a
      >`;
    // This button has two listeners: the one here counts the click, and the one that onOpen binds
    // through the class copy-link does the copying.
    return html`<button type="button" class="btn btn-primary small share-link copy-link" @click=${count('Link')}>
        <i class="icon-link"></i>${i18n.getSingular('Copy link')}
      </button>
      ${link('Page', url, html`<i class="icon-external"></i>${i18n.getSingular('Open page')}`)}
      ${link('Facebook', `https://www.facebook.com/sharer/sharer.php?${query({ u: url })}`)}
      ${link('X', `https://x.com/intent/post?${query({ text, url, hashtags: tags.join() })}`)}`;
  }
}

function drawName(name: string | undefined): TemplateResult | undefined {
  if (!name) return undefined;
  const shown = clipPlain(name, maxNameLength);
  // The full name goes into the title only if it was clipped. The bdi element keeps a name in a
  // right-to-left script from reordering the words around it.
  return html`<strong title=${shown === name ? nothing : name}><bdi>${shown}</bdi></strong>`;
}
