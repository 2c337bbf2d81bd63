/*
 * Lists the files and links of an item or a chat and lets people search, sort, add and delete them
 * and choose the cover. Uploads and deletions go through the EntityFiles of the model, whose
 * events bring the panel up to date, while covers go through a Picker or straight into a patch.
 * Two kinds of redraw are kept apart: #refreshList for a change of the rows, which also loads
 * thumbnails and triggers an event, and a plain requestRender for the rest. Rights are asked
 * twice, silently when drawing and with a reason given when someone acts.
 */
import { containsSubString } from '../../base/text/util';
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import type { AttachmentEntry } from '../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { drawAnimation } from '../../base/animation_data/animation_data';
import { Events } from '../../base/halvoran/events';
import { sortedByKey, sortedByName } from '../../base/halvoran/sorting';
import { View } from '../../base/halvoran/view';
import { webAddressOf } from '../../base/text/web_address';
import { debounce } from '../../base/timing/debounce';
import type { EntityStore } from '../../collection/entities';
import { makeDropZone } from '../../kit/drop_zone';
import { openMenu } from '../../kit/menu';
import { Discussion } from '../../model/discussion';
import { PaperItem } from '../../model/paper_item';
import { Task } from '../../model/task';
import { makeAttachmentsDraggable } from '../attachment/attachment_drag';
import { hearsWhyNot, mayChangeFiles, mayUpload } from '../attachment/rights';
import { type AttachmentStore, chooseAttachments, linkDraft } from '../attachment/sources';
import { followPeople } from '../avatar/face_template';
import { drawSearchField, searchAfterPause } from '../common/search_field';
import { drawTool } from '../common/tool_button';
import { followChat } from '../discussion/rights';
import { attachEntries, type AttachmentKind } from '../input/attach_menu';
import { drawProgress } from '../input/pending_rows';
import { Picker, type PickerOptions } from './cover_image/picker';
import { EntityFiles } from './attachments/files';
import { drawAttachment } from './attachments/list_item';
import { Thumbnails } from './attachments/thumbnails';
import { outdateCoverUpload } from './cover_image/upload';
import { editItem, followItem, followRights, type Holder, isItem, labelOf, reportTaskEdit } from './item';

export interface AttachmentsOptions {
  entityManager: AttachmentStore & PickerOptions['entityManager'];
  model: Holder;
  /** When not given, everywhere but in a chat. */
  showAttachLink?: boolean;
  /**
   * Shown unless set to false, and even then only while there are files or a search text.
   */
  showSearchAndSort?: boolean;
  /** The files of a chat can be dragged onto other entities. */
  isDraggable?: () => boolean;
}

export type SortBy = 'recent' | 'alphabetical';

const searchPauseMs = 300;

/** Entries with equal keys keep their stored order. */
export function findAttachments(
  entries: readonly AttachmentEntry[],
  searchText: string,
  sortBy: SortBy,
): AttachmentEntry[] {
  // Only the name is searched, not the address of a link. An empty text keeps all entries.
  const found = entries.filter((entry) => containsSubString(entry.filename, searchText));
  // The last argument turns the order round, so the newest comes first.
  return sortBy === 'recent'
    ? sortedByKey(found, ({ addedAt }) => Date.parse(addedAt), true)
    : sortedByName(found, ({ filename }) => filename);
}

/** The name of the tab that holds them. */
export function filesLabel(store: EntityStore, model: Holder): string {
  // The count wins over the rights. Without files, "Attach" goes to those who may add some or
  // would be told why not, and "Files" to the rest.
  const count = model.getAttachmentsCount();
  if (count) return i18n.getPlural('1 item', '{{count}} items', { count });
  return mayChangeFiles(store, model, 'attachments/add') || hearsWhyNot(store, model)
    ? i18n.getSingular('Attach')
    : i18n.getSingular('Files');
}

/** The files and links of a task, a branch, a whiteboard element or a chat: listed, searched, added, deleted and made the cover. */
export class Attachments extends View<{ 'event:attachmentsRendered': []; 'event:sketchRendered': [] }> {
  readonly #options: AttachmentsOptions;
  readonly #files: EntityFiles;
  readonly #thumbnails: Thumbnails;
  readonly #searchSoon = debounce((text: string) => this.#search(text), searchPauseMs);
  #sortBy: SortBy = 'recent';
  #searchText = '';
  /**
   * Undefined while no cover is being uploaded. 0 is a real value and shows an empty bar, so test
   * for undefined and not for truth.
   */
  #coverProgress: number | undefined;
  #hasLinkError = false;
  /**
   * True when the rows may have changed since they were last drawn. It starts true, so the first
   * render loads the thumbnails and triggers the event.
   */
  #isListStale = true;

  constructor(options: AttachmentsOptions) {
    super();
    const { entityManager, model } = options;
    if (!entityManager) throw new Error('entityManager is required');
    this.#options = options;
    // Asked for by model and not constructed here, because uploads outlast the panel: one that
    // opens later shows the progress of those begun in an earlier one.
    this.#files = EntityFiles.of(entityManager, model);
    this.#thumbnails = new Thumbnails(this, entityManager, model);
    this.el.className = 'attachments-panel';
    // The cover counts as a change of the list, since rows offer to set or remove it.
    followItem(this, model, ['attachments', 'coverImage'], () => this.#refreshList());
    // Items and chats get their rights from different places, so each has its own way to follow
    // them.
    if (isItem(model)) followRights(this, entityManager, model, () => this.requestRender());
    else followChat(this, entityManager, model, () => this.requestRender());
    // The last function narrows this to people who added one of the files, so news of others draws
    // nothing.
    followPeople(
      this,
      entityManager,
      () => this.requestRender(),
      (id) => model.attributes.attachments.some(({ addedBy }) => addedBy === id),
    );
    this.listenTo(this.#files, 'progress', () => this.requestRender());
    this.listenTo(Events, 'day:changed', () => this.requestRender());
    this.listenTo(this.#files, 'stored', () => this.#refreshList());
    this.own(
      makeDropZone(this.el, { onFiles: (files) => this.#files.addFiles(files), mayDrop: () => this.#mayAddFiles }),
    );
    if (options.isDraggable) this.own(makeAttachmentsDraggable(this.el));
    // A search still waiting would otherwise run on a removed panel.
    this.own(() => this.#searchSoon.cancel());
  }

  override render(): this {
    super.render();
    if (!this.#isListStale) return this;
    // Cleared before the event, so that a listener which renders again does not come back here
    // without end.
    this.#isListStale = false;
    this.#thumbnails.load(this.getFilteredAttachments());
    this.trigger('event:attachmentsRendered');
    return this;
  }

  getFilteredAttachments(): AttachmentEntry[] {
    const { model } = this.#options;
    return model.getAttachmentsCount()
      ? findAttachments(model.attributes.attachments, this.#searchText, this.#sortBy)
      : [];
  }

  protected override template(): TemplateResult {
    // In a chat the link field is off unless the option asks for it.
    const { model, showSearchAndSort = true, showAttachLink = !(model instanceof Discussion) } = this.#options;
    const mayAddFiles = this.#mayAddFiles;
    // Counts the stored files, not those found, and so tells "No attachments found" from "No
    // attachments added". The search field also stays while a text stands in it, or nobody could
    // clear it after the last file went.
    const hasAny = model.getAttachmentsCount() > 0;
    // The rows below are keyed by _id, so a new order moves them instead of filling old rows with
    // other files.
    const entries = this.getFilteredAttachments();
    // Attachments come before the cover when both are being uploaded. The operator must be ??, as
    // a progress of 0 would otherwise be passed over.
    const progress = this.#files.progress ?? this.#coverProgress;
    const dropText = i18n.getSingular('Drop files here to attach them to this {{entityLabel}}', {
      entityLabel: labelOf(model),
    });
    return html`<div class="attachments-tools">
        ${showSearchAndSort && (hasAny || this.#searchText) ? this.#drawSearchAndSort() : nothing}
        ${mayAddFiles || hearsWhyNot(this.#options.entityManager, model) ? this.#drawAddButton() : nothing}
      </div>
      ${progress === undefined ? nothing : drawProgress(progress)}
      <div class="attachments-list">
        ${repeat(
          entries,
          ({ _id }) => _id,
          (entry) => this.#drawRow(entry),
        )}
        ${
          entries.length
            ? nothing
            : html`<div class="empty">
                ${model instanceof Discussion ? nothing : drawAnimation('sidebarAttachmentsPlaceholder')}
                <h3>${hasAny ? i18n.getSingular('No attachments found') : i18n.getSingular('No attachments added')}</h3>
                ${mayAddFiles && !hasAny ? this.#drawInvitation() : nothing}
              </div>`
        }
      </div>
      ${showAttachLink && this.#mayAdd(false) ? this.#drawLinkField() : nothing}
      <p class="drop-hint">${dropText}</p>`;
  }

  #drawAddButton(): TemplateResult {
    // Also drawn for those who may not add but can hear why; the click gives the answer.
    return html`<button
      type="button"
      class="btn add-attachment"
      aria-haspopup="menu"
      @click=${(event: Event) => this.#openAddMenu(event)}
    >
      <i class="icon-plus"></i>${i18n.getSingular('Attach')}
    </button>`;
  }

  #drawInvitation(): TemplateResult {
    const choose = (): void => chooseAttachments('computer', this, this.#options.entityManager, this.#files);
    return html`<button type="button" class="link" @click=${choose}>
      ${i18n.getSingular('Drag files here or click to select from computer')}
    </button>`;
  }

  #drawSearchAndSort(): TemplateResult {
    const labels = { recent: i18n.getSingular('Most recent'), alphabetical: i18n.getSingular('Alphabetical') };
    const sortBy = (by: SortBy): void => {
      this.#sortBy = by;
      this.#refreshList();
    };
    const entries = (['recent', 'alphabetical'] as const).map((by) => ({
      label: labels[by],
      isActive: by === this.#sortBy,
      // Choosing the order that is already active does nothing, which spares a refresh.
      run: () => by === this.#sortBy || sortBy(by),
    }));
    const search = i18n.getSingular('Search');
    const sort = i18n.getSingular('Sort: {{order}}', { order: labels[this.#sortBy] });
    return html`${drawSearchField(search, searchAfterPause(this.#searchSoon), { type: 'search' })}
    ${drawTool('sort', sort, (button) => openMenu(button, entries, { placement: 'bottom-end' }), { className: 'sort-attachments' })}`;
  }

  #drawRow(attachment: AttachmentEntry): TemplateResult {
    const { entityManager, model, isDraggable } = this.#options;
    return drawAttachment({
      entityManager,
      model,
      attachment,
      isDraggable: isDraggable?.(),
      thumbnailUrl: this.#thumbnails.get(attachment._id),
      searchText: this.#searchText,
      canEdit: mayChangeFiles(entityManager, model, 'coverImage'),
      onDelete: () => this.#files.remove(attachment),
      setCoverImage: () => this.#setCover(attachment),
      removeCoverImage: () => {
        // Asked again on the click, since the right may have gone after the row was drawn.
        if (!mayChangeFiles(entityManager, model, 'coverImage', true)) return;
        // Needed only for the two kinds of model whose cover can be set through #setCover.
        if (model instanceof Task || model instanceof PaperItem) outdateCoverUpload(model);
        editItem(entityManager, model, new PatchBuilder().update('coverImage', null));
        this.#report('Remove Cover Image');
      },
    });
  }

  #drawLinkField(): TemplateResult {
    const label = i18n.getSingular('Paste a link');
    // Wrong words stay in the field to be corrected; without an error the form is emptied. The
    // template does not hold the value, so the form itself has to be reset. It draws at once, not
    // with the next requested render.
    const end = (hasError: boolean): void => {
      if (!hasError) this.el.querySelector('form')?.reset();
      this.#hasLinkError = hasError;
      this.render();
    };
    const add = (event: SubmitEvent): void => {
      event.preventDefault();
      if (!this.#mayAdd(true)) return;
      const name = this.el.querySelector<HTMLInputElement>('.attach-link input')?.value ?? '';
      const url = webAddressOf(name);
      if (url) this.#files.addDrafts([linkDraft({ name, url })]);
      end(!url);
    };
    const onKeyDown = (event: KeyboardEvent): void => {
      const isFilled = event.target instanceof HTMLInputElement && event.target.value !== '';
      // Escape is taken only while there is something to clear. In an empty field without an error
      // it passes on to whatever surrounds the panel.
      if (event.key !== 'Escape' || !(isFilled || this.#hasLinkError)) return;
      event.preventDefault();
      event.stopPropagation();
      end(false);
    };
    return html`<form class="attach-link ${this.#hasLinkError ? 'has-error' : ''}" @submit=${add}>
      <label class="search-field">
        <i class="icon-link"></i>
        <input
          class="input"
          autocomplete="off"
          placeholder=${label}
          aria-label=${label}
          aria-invalid=${this.#hasLinkError}
          @keydown=${onKeyDown}
        />
      </label>
      <button class="btn">${i18n.getSingular('Add')}</button>
      ${this.#hasLinkError ? html`<p class="error" role="alert">${i18n.getSingular('This is not a web address.')}</p>` : nothing}
    </form>`;
  }

  /**
   * Pass true only in answer to an act of the user. The template passes false, or drawing alone
   * would give reasons nobody asked for.
   */
  #mayAdd(tellsWhy: boolean): boolean {
    return mayChangeFiles(this.#options.entityManager, this.#options.model, 'attachments/add', tellsWhy);
  }

  /**
   * Files need the right to upload as well; a link needs only #mayAdd.
   */
  get #mayAddFiles(): boolean {
    return mayUpload(this.#options.entityManager) && this.#mayAdd(false);
  }

  #report(action: string, label?: string): void {
    const { entityManager, model } = this.#options;
    // Edits of other models are not reported.
    if (model instanceof Task) reportTaskEdit(model.getProject(model.get('projectId'), entityManager), action, label);
  }

  #refreshList(): void {
    this.#isListStale = true;
    this.requestRender();
  }

  #search(text: string): void {
    // The text may be back where it was when the pause ends, and then the list need not be
    // rebuilt.
    if (text === this.#searchText) return;
    this.#searchText = text;
    this.#refreshList();
  }

  /**
   * currentTarget is taken out of the event at once, as the browser clears it when the event has
   * been handled.
   */
  #openAddMenu({ currentTarget }: Event): void {
    if (!(currentTarget instanceof Element) || !this.#mayAdd(true)) return;
    const choose = (kind: AttachmentKind): void => {
      if (kind !== 'link') chooseAttachments(kind, this, this.#options.entityManager, this.#files);
      // Heard by whoever listens to the panel; other kinds trigger nothing here.
      if (kind === 'sketch') this.trigger('event:sketchRendered');
    };
    // Links are left out of the menu, which is why the choice above passes over that kind.
    openMenu(currentTarget, attachEntries(this.#options.entityManager, choose, { without: ['link'] }), {
      placement: 'bottom-end',
    });
  }

  /**
   * Tasks and branches can have a cover, other models are turned away. Most pictures go through
   * the picker and report their progress to this panel.
   */
  #setCover({ _id: attachmentId, type, url, thumbnailUrl }: AttachmentEntry): void {
    const { entityManager, model } = this.#options;
    if (
      !(model instanceof Task || model instanceof PaperItem) ||
      !mayChangeFiles(entityManager, model, 'coverImage', true)
    )
      return;
    // On a branch such a picture is set directly, without picker or upload. A missing thumbnail is
    // stored as null.
    if (model instanceof PaperItem && type === 'UNSPLASH') {
      return model.setCoverImage(entityManager, {
        largeUrl: url,
        smallUrl: thumbnailUrl ?? null,
        attachmentId,
        hideText: false,
      });
    }
    // Called without a number it takes the bar away, after success as after failure.
    const show = (progress?: number): void => {
      this.#coverProgress = progress;
      this.requestRender();
    };
    const picker = new Picker({
      entityManager,
      model,
      attachmentId,
      hideBackButton: true,
      onUploadStarted: () => show(0),
      onUploadProgress: ({ progress }) => show(progress),
      onUploadFinished: (croppedId) => {
        show();
        // An id comes with a picture made from an attachment; a picture uploaded afresh brings
        // none.
        this.#report('Set Cover Image', croppedId ? 'From Image Attachment' : 'From Image Upload');
      },
      onUploadError: () => show(),
    });
    // Held under a fixed name, so choosing another cover replaces a picker that is still there.
    // The picker is removed on closing while its upload may go on, which is why the progress is
    // kept in the panel.
    this.replaceView('cover-picker', picker)
      .render()
      .on('view:closed', () => picker.remove());
  }
}
