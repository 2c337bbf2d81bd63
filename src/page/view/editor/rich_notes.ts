/*
 * Shows the rich notes of an item in an editor with a toolbar and writes them back by itself. A
 * change marks the text as unsaved and sets timers going; these, a blur, the closing of the app
 * and the removal of the view lead to save, which hands the new text and the text it grew from to
 * #write. Changes to the model come back through #follow, which merges them with unsaved typing.
 * #shown is the base of both the patch and the merge, so it has to move along whenever either side
 * is brought up to date.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { escapeHtml, textOfHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { mergedText } from '../../../shared/merged_text';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { isFileImage } from '../../base/file/util';
import { Events } from '../../base/halvoran/events';
import { slot } from '../../base/halvoran/slot';
import { View } from '../../base/halvoran/view';
import { debounce } from '../../base/timing/debounce';
import { chooseFiles, makeDropZone } from '../../kit/drop_zone';
import { Task } from '../../model/task';
import { UploadAttachments, type UploadStore } from '../../sync/upload/attachments';
import { mayChangeFiles, mayUpload } from '../attachment/rights';
import { tellForbiddenWhileWriting } from '../common/lost_words';
import { drawTool } from '../common/tool_button';
import { openEmojiPicker } from '../emoji/emoji_picker';
import { editItem, followItem, followRights, type Item, mayUpdate } from '../entity/item';
import { drawWriters, Writers } from '../entity/writers';
import { mayOnTask } from '../list/task_rights';
import { askForLink } from './link_prompt';
import { tellLostPictures } from './notes_document';
import { type FillPlace, NotesEditor, type NotesTool } from './notes_editor';

export interface RichNotesOptions {
  entityManager: UploadStore;
  model: Item;
  /**
   * Seen by those who may edit; others read "No notes" in its place.
   */
  placeholder?: string | undefined;
}

/**
 * Each change starts this pause anew. With a key every 500 ms it would not run out, and the limit
 * below saves 4000 ms after the first unsaved change instead.
 */
const savePauseMs = 1000;
/** For those who never pause. */
const longestUnsavedMs = 4000;

/**
 * A function, so that the words are looked up when the toolbar is drawn and not when the module
 * loads.
 */
const toolLabels = (): Record<NotesTool, string> => ({
  bold: i18n.getSingular('Bold'),
  italic: i18n.getSingular('Italic'),
  underline: i18n.getSingular('Underline'),
  strike: i18n.getSingular('Strikethrough'),
  heading: i18n.getSingular('Heading'),
  bullets: i18n.getSingular('Bulleted list'),
  numbers: i18n.getSingular('Numbered list'),
  quote: i18n.getSingular('Quote'),
});
/**
 * A divider follows each group. A tool that is missing here gets no button, though the record
 * above still demands its label.
 */
const toolGroups: readonly (readonly NotesTool[])[] = [
  ['bold', 'italic', 'underline', 'strike'],
  ['heading', 'bullets', 'numbers', 'quote'],
];

/** The notes of a task, a branch or a whiteboard element with their tools. They save themselves after a pause and on leaving. */
export class RichNotes extends View {
  readonly editor: NotesEditor;
  readonly #options: RichNotesOptions;
  readonly #writers: Writers;
  readonly #saveSoon = debounce(() => this.save(), savePauseMs);
  /** The stored notes that the editor shows, but for what was typed since. */
  #shown: string;
  /**
   * Also tells the first change after a save from the later ones, which decides whether the long
   * timer starts.
   */
  #isUnsaved = false;

  constructor(options: RichNotesOptions) {
    super();
    const { entityManager, model } = options;
    this.#options = options;
    this.#shown = model.getRichNotes();
    this.el.className = 'rich-notes';
    // The callbacks use #writers, which is set further down, so they must not run while the editor
    // is being constructed.
    this.editor = new NotesEditor({
      html: this.#shown,
      label: i18n.getSingular('Notes'),
      onChange: () => {
        // Whoever merely has the caret here, as it is when they open, may be reading.
        this.#writers.begin();
        // Started by the first unsaved change alone. A save does not stop it: after changes at 0
        // and 3500 ms with a save at 1000 between them, it fires at 4000, which merely writes the
        // second change early.
        if (!this.#isUnsaved) this.after(longestUnsavedMs, () => this.save());
        this.#isUnsaved = true;
        this.#saveSoon();
        this.#storePasted();
      },
      // Whether a tool looks pressed depends on where the caret stands.
      onSelect: () => this.requestRender(),
      onFocus: () => Events.trigger('input:focus:change', true),
      onBlur: () => {
        this.save();
        this.#writers.end();
        Events.trigger('input:focus:change', false);
      },
      onPasteFiles: (files) => this.addPictures(files),
    });
    this.#writers = new Writers(this, {
      entityManager,
      model,
      attribute: 'userIdEditingRichNotes',
      onChange: () => this.requestRender(),
    });
    followItem(this, model, ['richNotes', 'notes', 'description'], () => this.#follow());
    followRights(this, entityManager, model, () => this.#applyRights());
    this.listenTo(Events, 'app:closing', () => this.save());
    this.own(makeDropZone(this.el, { onFiles: (files) => this.addPictures(files), mayDrop: () => this.#mayAttach }));
    // The order counts: save reads the text out of the editor and the focus is asked of it, so
    // both come before destroy.
    this.own(() => {
      this.save();
      if (this.editor.hasFocus) Events.trigger('input:focus:change', false);
      this.editor.destroy();
    });
    this.#applyRights();
  }

  /** To go on writing at their end. */
  focus(): void {
    this.focusSoon(
      () => this.editor.el,
      () => this.editor.focus('end'),
    );
  }

  /** Writes now what waits to be written. */
  save(): void {
    // A blur or the long timer may get here first; the waiting pause would then have nothing left
    // to do.
    this.#saveSoon.cancel();
    if (!this.#isUnsaved) return;
    this.#isUnsaved = false;
    const before = this.#shown;
    // Set before writing, so that #follow, when it hears of this very text, finds it equal and
    // leaves the editor and its caret alone.
    this.#shown = this.editor.getHtml();
    this.#write(this.#shown, before);
  }

  /** Each stands where the caret is now, once it has been stored. */
  addPictures(files: readonly File[]): void {
    const { entityManager, model } = this.#options;
    // Guests hear from the service why it keeps none of theirs.
    if (!this.#mayEdit || !mayChangeFiles(entityManager, model, 'attachments/add', true)) return;
    // Other files are left out with one warning, and the pictures still go on: of two photos and a
    // PDF, the photos are stored.
    const pictures = files.filter(isFileImage);
    if (pictures.length < files.length) Alert.warn(i18n.getSingular('Please select an image to continue'));
    // The places are held for all pictures before the first upload starts, so the caret may move
    // on meanwhile.
    this.#store(pictures.map((file) => ({ file, fill: this.editor.holdPlace() })));
  }

  /**
   * Uploads run on after the view is removed, so the callback has to serve both a living and a
   * removed editor. While it lives, fill is called in either case, with nothing if the upload
   * failed.
   */
  #store(pictures: readonly { file: File; fill: FillPlace }[]): void {
    const { entityManager, model: entity } = this.#options;
    const uploader = new UploadAttachments({ entityManager, entity, showProgress: () => {} });
    for (const { file, fill } of pictures) {
      uploader.upload({ file, attachmentType: 'RICH_NOTES', publicUpload: true }, (_error, stored) => {
        if (!this.isRemoved) fill(stored && { src: stored.url, alt: stored.filename });
        else if (stored) {
          // The editor is gone and its held place with it, so the picture goes to the end of the
          // notes. They are read now and not when the upload began, which keeps what was written
          // in between.
          const before = entity.getRichNotes();
          this.#write(`${before}<p><img src="${escapeHtml(stored.url)}"></p>`, before);
        }
      });
    }
  }

  /** Pictures within pasted text become files like those that are pasted alone. */
  #storePasted(): void {
    const pasted = this.editor.takePasted();
    if (!pasted.length) return;
    // The test here and the one in the last loop are opposites and must stay so: a pasted picture
    // is either stored or has its place answered with nothing.
    const kept = pasted.flatMap(({ file, fill }) => (file && this.#mayAttach ? [{ file, fill }] : []));
    this.#store(kept);
    if (kept.length === pasted.length) return;
    tellLostPictures();
    for (const { file, fill } of pasted) if (!file || !this.#mayAttach) fill();
  }

  protected override template(): TemplateResult {
    return html`${this.#mayEdit ? this.#drawTools() : nothing}${slot(this.editor.el)}${drawWriters(this.#writers)}`;
  }

  /**
   * Tasks have a right of their own for notes; other items are asked about the field.
   */
  get #mayEdit(): boolean {
    const { entityManager, model } = this.#options;
    return model instanceof Task
      ? mayOnTask(entityManager, model, 'task/update/notes')
      : mayUpdate(entityManager, model, 'richNotes');
  }

  /**
   * A picture in the notes needs three rights: to edit the notes, to upload and to add
   * attachments.
   */
  get #mayAttach(): boolean {
    const { entityManager, model } = this.#options;
    return this.#mayEdit && mayUpload(entityManager) && mayUpdate(entityManager, model, 'attachments/add');
  }

  #applyRights(): void {
    const { placeholder = i18n.getSingular('Add notes') } = this.#options;
    this.editor.setReadOnly(!this.#mayEdit);
    // The right was lost in the middle of writing. For a deleted item nothing is handed back.
    if (this.#isUnsaved && !this.#mayEdit && !this.#options.model.isDeleted()) this.#handBack();
    this.editor.setPlaceholder(this.#mayEdit ? placeholder : i18n.getSingular('No notes'));
    this.requestRender();
  }

  /** What was typed since the last time it was saved stands nowhere else. */
  #handBack(): void {
    this.#saveSoon.cancel();
    this.#isUnsaved = false;
    // Must come before setHtml below, which overwrites the typed text.
    tellForbiddenWhileWriting(textOfHtml(this.editor.getHtml()), this.#options.model);
    this.#shown = this.#options.model.getRichNotes();
    this.editor.setHtml(this.#shown);
  }

  /**
   * Takes the text that the change grew from along with the new one. The rights are asked again
   * here because a late upload arrives without having passed a check since it began.
   */
  #write(notes: string, before: string): void {
    const { entityManager, model } = this.#options;
    if (notes === model.getRichNotes() || model.isDeleted() || !this.#mayEdit) return;
    editItem(entityManager, model, new PatchBuilder().rewrite('richNotes', notes, before));
  }

  /** What others write comes in beside what is being typed. */
  #follow(): void {
    const notes = this.#options.model.getRichNotes();
    // Equal text is mostly the echo of an own save. During composition the editor must not be
    // refilled; #shown then stays as it was, so the next save still starts from the right base.
    if (notes === this.#shown || this.editor.isComposing) return;
    const merged = this.#isUnsaved ? mergedText(this.#shown, this.editor.getHtml(), notes) : notes;
    // The stored text and not the merged one: what was typed is still unsaved and must remain a
    // difference for the next save to write.
    this.#shown = notes;
    this.editor.setHtml(String(merged));
  }

  #drawTools(): TemplateResult {
    const { editor } = this;
    const labels = toolLabels();
    // The link prompt and the emoji picker can take the focus, so a change made through them ends
    // by giving it back to the text.
    const thenType = (change: () => void): void => {
      change();
      editor.focus();
    };
    const tool = (name: NotesTool): TemplateResult =>
      drawTool(name, labels[name], () => thenType(() => editor.use(name)), { isPressed: editor.isActive(name) });
    const editLink = (button: Element): unknown =>
      askForLink(button, {
        url: editor.getLink(),
        onLink: ({ url }) => thenType(() => editor.setLink(url)),
        onRemove: () => thenType(() => editor.setLink(undefined)),
      });
    // The view may have been removed while the file dialog was open.
    const choosePictures = (): void =>
      void chooseFiles({ accept: 'image/*' }).then((files) => this.isRemoved || this.addPictures(files));
    const chooseEmoji = (button: Element): unknown =>
      openEmojiPicker(button, (text) => thenType(() => editor.insertText(text)));
    return html`<div
      class="notes-tools"
      role="group"
      aria-label=${i18n.getSingular('Formatting')}
      @mousedown=${keepCaret}
    >
      ${toolGroups.map((group) => html`${group.map(tool)}<i class="divider"></i>`)}
      ${drawTool('link', i18n.getSingular('Link'), editLink)}
      ${this.#mayAttach ? drawTool('image', i18n.getSingular('Add Image'), choosePictures) : nothing}
      ${drawTool('smile', i18n.getSingular('Emoji'), chooseEmoji)}
    </div>`;
  }
}

/**
 * Without this a press on a tool would move the focus out of the text, and the blur would save and
 * end the writing. The click still arrives.
 */
const keepCaret = (event: Event): void => event.preventDefault();
