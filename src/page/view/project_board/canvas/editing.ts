import { updatePatch } from '../../../../shared/derive/change';
import { partOfTyped } from '../../../../shared/derive/list_position';
import { isEqual } from '../../../../shared/json';
import { mergedText } from '../../../../shared/merged_text';
import type { RichTextDocument } from '../../../../shared/protocol/fields/paper_item';
import type { Patch } from '../../../../shared/protocol/patch';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { Events } from '../../../base/halvoran/events';
import { isRichText, type StyledRun, styledRuns } from '../../../../shared/rich_text';
import { View } from '../../../base/halvoran/view';
import { debounce } from '../../../base/timing/debounce';
import type { User } from '../../../model/user';
import type { UndoRecord } from '../../../sync/undo_manager';
import { tellGoneWhileWriting } from '../../common/lost_words';
import { LabelEditor } from '../../editor/label_editor';
import { Writers } from '../../entity/writers';
import { isCollection, type Item, kindOf, plainTextOf, takesMore, traitsOf } from '../elements';
import type { Canvas } from './canvas';

interface Session {
  item: Item;
  editor: LabelEditor;
  /** A new row is nobody's business until it has words. */
  isDraft: boolean;
  /** The text without what was written here, once something has been: an undo goes back to it. */
  before?: Words;
  /** The undo step that has made the element: its first words belong to it. */
  creation?: UndoRecord[] | undefined;
  /** Ends with the session, and with it the mark on the element. None while nobody else knows of it. */
  presence?: View;
  writers?: Writers;
  /** The stored text that the editor shows, but for what was typed since. */
  known: Words;
}

/** The text of an element; plain in older records. */
interface Words {
  text: RichTextDocument | string;
  plainText: string;
}

const pauseMs = 1000;
const writtenIn = (item: Item): Words => {
  const [text, plainText] = [item.get('text'), plainTextOf(item)];
  return { text: isRichText(text) ? text : plainText, plainText };
};

/** What is seen of it, line by line. */
const linesOf = ({ text, plainText }: Words): (readonly StyledRun[])[] =>
  isRichText(text)
    ? text.blocks.map((block) => styledRuns(block.text, block.inlineStyleRanges ?? []))
    : plainText.split('\n').map((line) => styledRuns(line, []));

/** `words` in place of those that `base` had, whatever others have written since. */
const rewriting = (words: Words, base: Words): Patch[] =>
  new PatchBuilder()
    .rewrite('text', words.text, base.text)
    .rewrite('plainText', words.plainText, base.plainText)
    .getPatches();

/** Writing in an element, in its place. Others see the words at every pause; all of it is one undo step. */
export class Editing {
  #session: Session | undefined;
  readonly #saveSoon = debounce(() => this.#session && !this.#session.isDraft && this.#save(this.#session), pauseMs);

  constructor(private readonly canvas: Canvas) {}

  get item(): Item | undefined {
    return this.#session?.item;
  }

  get editor(): LabelEditor | undefined {
    return this.#session?.editor;
  }

  /** The others who write in an element. */
  writersIn(item: Item): readonly User[] {
    const { entityManager } = this.canvas;
    if (this.#session?.writers && this.item === item) return this.#session.writers.others;
    const writer = entityManager.getCollection('USER').get(item.get('userIdEditing'));
    return writer && writer !== entityManager.user ? [writer] : [];
  }

  start(): void {
    const { canvas } = this;
    canvas.listenTo(Events, 'app:closing', () => this.finish());
    // A window that was ended in the middle of writing has left its mark.
    const me = canvas.entityManager.user?.id;
    for (const item of canvas.scene.items) if (me && item.get('userIdEditing') === me) this.#mark(item, null);
  }

  mayEdit(item: Item): boolean {
    return !!traitsOf(item.attributes).hasText && !item.get('locked') && this.canvas.edits.may('update/text', item);
  }

  /** `typed` is the key that began it. */
  begin(item: Item, typed = ''): void {
    if (this.item === item || !traitsOf(item.attributes).hasText || item.get('locked')) return;
    if (this.canvas.edits.check('update/text', [item])) this.#open(item, false, typed);
  }

  /** In what has just been put on the board. */
  beginNew(item: Item): void {
    const creation = this.canvas.entityManager.undoManager.undoStack.at(-1);
    this.begin(item);
    if (this.#session?.item === item) this.#session.creation = creation;
  }

  /** At the end of the list, or behind one of its rows. */
  addRow(list: Item, after?: Item): void {
    const { edits, entityManager } = this.canvas;
    this.finish();
    if (!takesMore(list) || !edits.check('create')) return;
    const rows = edits.rowsOf(list);
    const index = after ? rows.indexOf(after) + 1 : rows.length;
    // The others keep their order: without the new row there is nothing to take back.
    const [listPosition = null] = edits.makeRoom(rows, index, 1, partOfTyped(), { undoable: false });
    const type = kindOf(list.attributes) === 'group' ? 'note' : 'list_item';
    const attributes = edits.getProjectBoardItemAttributes({ type, parentId: list.id, listPosition });
    this.#open(entityManager.addDraft({ entityType: 'PROJECT_BOARD_ITEM', attributes }), true);
  }

  finish(): void {
    const session = this.#session;
    if (!session) return;
    const { canvas } = this;
    const { entityManager, scene } = canvas;
    const { item, editor, isDraft } = session;
    const { hasFocus, isEmpty } = editor;
    const { user } = entityManager.getOutboundMessageManager();
    const typed = editor.isChanged || session.before ? editor.getText() : '';
    const isGone = this.#isGone(session);
    this.#saveSoon.cancel();
    this.#session = undefined;
    session.presence?.remove();
    if (isDraft && user && (isGone || isEmpty)) entityManager.dropDraft(item);
    else if (!isGone && user) {
      this.#save(session);
      if (isDraft) entityManager.keepDraft(item);
      else this.#conclude(session);
    }
    if (hasFocus) canvas.focus();
    scene.redraw([item]);
    editor.destroy();
    canvas.overlay.refresh();
    if (isGone && user) tellGoneWhileWriting(entityManager, canvas.board, typed, item);
  }

  /** The elements have changed. What others write comes in beside what is being typed. */
  follow(): void {
    const session = this.#session;
    if (!session) return;
    const { item, editor } = session;
    if (this.#isGone(session)) return this.finish();
    // An element that has gone into another keeps the focus, but the browser leaves the caret behind.
    if (editor.hasFocus && !editor.el.contains(document.getSelection()?.anchorNode ?? null)) editor.focus();
    if (isEqual(writtenIn(item), session.known) || editor.isComposing) return;
    this.#save(session);
    const { known, before } = session;
    const now = writtenIn(item);
    if (before) {
      const text = mergedText(known.text, before.text, now.text) as Words['text'];
      session.before = { text, plainText: String(mergedText(known.plainText, before.plainText, now.plainText)) };
    }
    session.known = now;
    editor.setContent(now.text);
  }

  /** A list that goes takes its rows along, also the one that nobody else knows of. */
  #isGone({ item, isDraft }: Session): boolean {
    const { edits, scene } = this.canvas;
    return !edits.holds(item) || (isDraft && !scene.parentOf(item));
  }

  #open(item: Item, isDraft: boolean, typed = ''): void {
    const { canvas } = this;
    this.finish();
    canvas.select([item]);
    const editor = new LabelEditor({
      content: writtenIn(item).text,
      label: item.getFriendlyTypeName(),
      maxLength: item.getMaxTextLength(),
      onChange: () => {
        this.#saveSoon();
        // How wide its text is set hangs on the words.
        if (kindOf(item.attributes) === 'shape') canvas.scene.redraw([item]);
      },
      onSelect: () => canvas.overlay.requestRender(),
      onBlur: () => canvas.after(0, () => this.#afterBlur(editor)),
      onKeyDown: (event) => this.#onKey(event, item),
    });
    this.#session = { item, editor, isDraft, known: writtenIn(item) };
    canvas.scene.redraw([item]);
    canvas.overlay.refresh();
    editor.focus(this.#isTitle(item) && !typed ? 'all' : 'end');
    if (typed) editor.insertText(typed);
    if (!isDraft) this.#tellOthers(this.#session);
    canvas.reveal();
  }

  /** Another window, or a menu of the tools, leaves it open. */
  #afterBlur(editor: LabelEditor): void {
    const at = document.activeElement;
    if (editor !== this.editor || at === editor.el || at?.closest('.selection-tools, .whiteboard-menu')) return;
    this.finish();
  }

  #isTitle(item: Item): boolean {
    return isCollection(item) || kindOf(item.attributes) === 'section';
  }

  #onKey({ key, shiftKey, ctrlKey, metaKey, isComposing }: KeyboardEvent, item: Item): boolean {
    const { scene, insertion, edits } = this.canvas;
    const list = scene.collectionOf(item);
    const isLine = this.#isTitle(item) || kindOf(item.attributes) === 'row';
    const isEnd =
      key === 'Escape' || key === 'Tab' || (key === 'Enter' && (ctrlKey || metaKey || (isLine && !shiftKey)));
    if (isComposing || !isEnd) return false;
    const goesOn =
      key !== 'Escape' && !ctrlKey && !metaKey && !shiftKey && !this.editor?.isEmpty && edits.may('create');
    this.finish();
    if (!edits.holds(item)) this.canvas.select(list ? [list] : []);
    if (!goesOn) return true;
    if (list) this.addRow(list, item);
    else if (isCollection(item) && !edits.rowsOf(item).length) this.addRow(item);
    else if (kindOf(item.attributes) === 'note') insertion.addNoteBeside(item);
    return true;
  }

  #save(session: Session): void {
    const { item, editor } = session;
    if (!editor.isChanged) return;
    const { known } = session;
    const words = { text: editor.getDocument(), plainText: editor.getText() };
    editor.noteSaved();
    session.before ??= known;
    session.known = words;
    this.canvas.entityManager.updateEntity({ entity: item, patches: rewriting(words, known), undoable: false });
  }

  #conclude({ item, before, creation }: Session): void {
    const { entityManager } = this.canvas;
    const { undoManager } = entityManager;
    const now = writtenIn(item);
    if (!before || isEqual(linesOf(before), linesOf(now))) return;
    const record: UndoRecord = {
      id: item.id,
      type: 'PROJECT_BOARD_ITEM',
      boardId: this.canvas.board.id,
      before: rewriting(before, now),
      after: rewriting(now, before),
    };
    if (creation && undoManager.undoStack.includes(creation)) creation.push(record);
    else entityManager.compound(() => undoManager.currentEdit?.push(record));
  }

  #tellOthers(session: Session): void {
    const { entityManager, scene } = this.canvas;
    const { item: model } = session;
    session.presence = new View();
    const onChange = (): void => scene.redraw([model]);
    session.writers = new Writers(session.presence, { entityManager, model, attribute: 'userIdEditing', onChange });
    session.writers.begin();
  }

  #mark(item: Item, userIdEditing: string | null): void {
    if (!this.canvas.edits.may('update/userIdEditing', item)) return;
    this.canvas.entityManager.updateEntity({
      entity: item,
      patches: [updatePatch('userIdEditing', userIdEditing)],
      undoable: false,
    });
  }
}
