import { i18n } from '../../../../shared/i18n/current';
import type { RichTextDocument } from '../../../../shared/protocol/fields/paper_item';
import { Events } from '../../../base/halvoran/events';
import { noteAwaited } from '../../../base/lazy';
import { isLight } from '../../../base/luminance/util';
import { addLayer, contains } from '../../../base/overlay/layers';
import { oncePerFrame } from '../../../base/timing/throttle';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import { takeFirstLetters } from '../../../kit/first_letters';
import type { PaperItem } from '../../../model/paper_item';
import { tellGoneWhileWriting } from '../../common/lost_words';
import { showUpdatePaperItemAlert } from '../../common/permission_alerts';
import { PaperItemInput } from '../../input/paper_item_input';
import type { EditOptions } from '../contracts';
import type { PaperView } from '../paper';
import { isUntitled } from '../naming';
import { isOnControl } from '../presses';
import { cancelAddedNode, doAddPermissionCheck, isDraft, keepAddedNode } from './adding';
import { inOneStep, type ItemValues } from './step';

export interface LabelPlace {
  /** In map units. */
  rect: Rect;
  /** "box" wraps the text in the rectangle. The others are a small sheet that grows with the text, and say where to. */
  fit: 'box' | 'rightwards' | 'leftwards' | 'centred';
  /** Of text in a box. */
  colour?: string;
}

/** What those who draw labels tell the editor. */
export interface LabelHost {
  /** It counts in map units, and is moved and zoomed with the map. */
  container: HTMLElement;
  /** Its items can do without a text. */
  mayBeEmpty?: boolean;
  /** None for an item that this host does not show. */
  placeOf(item: PaperItem): LabelPlace | undefined;
  /** Calls whenever places may have changed; answers how to stop. */
  follow(update: () => void): () => void;
  /** The item's own label gives way meanwhile. */
  showEditing(item: PaperItem, isEditing: boolean): void;
  /** The item may take the room of what is being typed. */
  preview?(item: PaperItem, document: RichTextDocument): void;
  /** What changes together with the text. */
  valuesWith?(item: PaperItem, text: string): ItemValues;
}

const permissionName = 'paperItem/update/richText';
/** From further away the editor stays at this size. */
const leastZoom = 0.7;
/** Somebody who types on needs no tools over the map. */
const toolsPauseMs = 900;

export const plainTextOf = ({ blocks }: RichTextDocument): string =>
  blocks
    .map(({ text }) => text)
    .join(' ')
    .replaceAll('\u200B', '')
    .trim();

function startEditingPermissionCheck(map: PaperView, item: PaperItem): boolean {
  if (isDraft(item)) return doAddPermissionCheck(map);
  const isAllowed = map.mayChange(item, permissionName);
  if (!isAllowed) showUpdatePaperItemAlert({ paper: map.model, permissionName });
  return isAllowed;
}

let isRehearsed = false;

/** The first editor of a page takes several times as long as all others: nobody should wait for that one. */
function rehearseWhenIdle(map: PaperView): void {
  if (isRehearsed || !map.may('paperItem/create')) return;
  const request = requestIdleCallback(() => {
    const model = map.getCentralIdea();
    if (!model) return;
    isRehearsed = true;
    new PaperItemInput({ model, entityManager: map.entityManager, onSubmit: () => undefined }).remove();
  });
  map.own(() => cancelIdleCallback(request));
}

/** What becomes of the words when the editor closes. A new item without any goes, unless it is handed on to another editor. */
type Ending = 'kept' | 'handedOn' | 'dropped';

interface Session {
  /** Whether anything was typed. */
  isChanged(): boolean;
  end(ending: Ending): void;
  /** There is no place for the words any more. */
  giveBack(): void;
}

/** Edits labels where they stand, one at a time. The editor has the focus before the key that opened it is done. */
export function editLabels(map: PaperView): void {
  let session: Session | undefined;
  const stopEditing = (): void => session?.end('kept');
  const edit = (item: PaperItem, options: EditOptions = {}): void => {
    stopEditing();
    if (item.getType() === 'category') return map.commands.editCategory?.(item, undefined, options.text);
    const isPicture = item.getType() === 'floatingidea' && item.hasCoverImage() && !item.hasText();
    const host = map.labelHosts.find((each) => each.placeOf(item));
    if (host && !isPicture && startEditingPermissionCheck(map, item)) {
      session = startEditing(map, host, item, options, () => (session = undefined));
    } else if (isDraft(item)) cancelAddedNode(map, item);
  };
  const handOnEditing = () => {
    const item = map.edited;
    if (!item || !session) return undefined;
    const options = { dontSelect: session.isChanged() };
    session.end('handedOn');
    return (next: PaperView): void => goOnEditing(next, item, options);
  };
  map.provide({ edit, stopEditing, handOnEditing });
  rehearseWhenIdle(map);
  // A guest's page goes with the map, before the service could refuse the words.
  map.listenTo(map.entityManager.getCollection('PAPER'), 'remove', (gone) => {
    if (gone === map.model && map.entityManager.user?.isAnonUser()) session?.giveBack();
  });
  for (const event of ['paperDisplayOptions:shown', 'paperBoardOptions:shown', 'app:closing'] as const) {
    map.listenTo(Events, event, stopEditing);
  }
}

/** Letters begin to write in the selected item. */
export function editByTyping(map: PaperView): void {
  const attach = takeFirstLetters(map, {
    el: map.focusEl,
    findItem: () => map.typedItem,
    rectOf: (item) => map.getClientRect(item),
    beginEdit: (item, text) => map.commands.edit?.(item, { text }),
  });
  map.on('selectionChanged', attach);
}

/** What is still being typed is for this item, or else for none. */
function goOnEditing(map: PaperView, item: PaperItem, options: EditOptions): void {
  const open = (): void => {
    map.selectionHandler.selectModel(item, { pan: false });
    map.commands.edit?.(item, options);
    if (map.edited !== item) map.deselectAllModels();
  };
  if (map.modelLoaded) return open();
  map.once('paperViewLoaded', open);
  // What is typed meanwhile waits for the editor.
  noteAwaited(
    new Promise<void>((resolve) => {
      map.once('paperViewLoaded', resolve);
      map.own(resolve);
    }),
  );
  map.own(() => map.modelLoaded || !isDraft(item) || cancelAddedNode(map, item));
}

function startEditing(
  map: PaperView,
  host: LabelHost,
  item: PaperItem,
  { text = '', dontSelect = false, isNew = false }: EditOptions,
  onEnd: () => void,
): Session {
  const { entityManager, scroller, commands } = map;
  const first = host.placeOf(item);
  let isOpen = true;

  const end = (ending: Ending): void => {
    if (!isOpen) return;
    isOpen = false;
    onEnd();
    const { editor } = input;
    const richText = input.getRawContent();
    // An idea without a picture keeps its old text rather than none.
    const isWritten =
      ending !== 'dropped' && (!editor.isEmpty || ((host.mayBeEmpty || item.hasCoverImage()) && editor.isChanged));
    const isChanged = editor.isChanged;
    for (const stop of ends) stop();
    if (isOurs(document.activeElement)) map.focus();
    input.remove();
    host.showEditing(item, false);
    const plain = plainTextOf(richText);
    const values = isWritten ? { richText, text: plain, ...host.valuesWith?.(item, plain) } : undefined;
    if (!isDraft(item)) {
      if (values && isChanged) inOneStep(map, (step) => step.update(item, values), { undoable: !isNew });
    } else if (values) keepAddedNode(map, item, values);
    else if (ending !== 'handedOn') cancelAddedNode(map, item);
    map.edited = undefined;
    map.trigger('editingChanged', undefined);
  };

  const place = (): void => {
    const found = host.placeOf(item);
    if (found) return putAt(input.el, found, scroller.zoom);
    // What somebody else has folded away is written to its end where it stands.
    const top = map.paperItems.get(map.paperItems.getParentIds(item)[0] ?? item.id);
    if (map.paperItems.get(item.id) === item && top?.isNode() === false) return;
    giveBack();
  };

  const giveBack = (): void => {
    const typed = input.editor.isChanged ? plainTextOf(input.getRawContent()) : '';
    end('dropped');
    tellGoneWhileWriting(entityManager, map.model, typed, item);
    // The selection passes to another item, whose name would take what is still being typed.
    map.after(0, () => map.deselectAllModels());
  };

  const followText = oncePerFrame(() => {
    host.preview?.(item, input.getRawContent());
    const rect = (): Rect | undefined => (isOpen ? rectOnMap(map, input.el) : undefined);
    if (isOpen) scroller.bringIntoView(rect, true, { isLeast: true, isGrowing: true });
  });

  const { showDetails } = commands;
  const colour = first?.fit === 'box' ? first.colour : undefined;
  const input = new PaperItemInput({
    model: item,
    entityManager,
    textColour: colour,
    readableColours: colour && isLight(colour) ? 'black' : 'white',
    toolsDelayMs: isDraft(item) || text ? toolsPauseMs : 0,
    placeholder: item.isNode() ? undefined : i18n.getSingular('Type here'),
    onChange: followText,
    onEscape: () => end('dropped'),
    onSubmit: (_document, addChild, box) => {
      // A second Tab has nothing to add to yet.
      if (addChild && isDraft(item) && input.editor.isEmpty) return;
      end('kept');
      if (addChild) commands.insert?.({ parentId: item.id, box });
    },
    onTextAlignmentClicked: (align) => {
      item.setTextProperties(entityManager, { ...item.getTextProperties(), align });
    },
    onOpenSidebar:
      showDetails &&
      (() => {
        end('kept');
        if (map.paperItems.get(item.id)) showDetails(item);
      }),
  });
  const isOurs = (target: EventTarget | null): boolean => target instanceof Node && contains(input.el, target);
  const clickOffInput = (event: Event): void => {
    const { target } = event;
    // Beside the text the branch's own box is still a part of what is edited.
    if (
      event instanceof PointerEvent &&
      !isOurs(target) &&
      !isOnControl(event) &&
      map.getPaperItemForEvent(event) === item
    )
      return event.stopPropagation();
    // The second press of a double click on a button that adds a branch is not meant to take that away.
    if (!isOurs(target) && !(target instanceof Element && target.closest('.node-add-target'))) end('kept');
  };

  host.showEditing(item, true);
  host.container.append(input.el);
  const ends = [
    () => followText.cancel(),
    host.follow(place),
    map.listenToDom(document, 'pointerdown', clickOffInput, { capture: true }),
    map.listenToDom(document, 'focusin', clickOffInput),
    // Above the panel of the item: Escape ends the typing and no more.
    addLayer({ el: input.el, dismiss: () => end('dropped'), isOfField: true }),
  ];
  scroller.on('scroll-changed', place);
  ends.push(() => scroller.off('scroll-changed', place));
  place();
  // The first key takes the place of the text that stands in for a name.
  const replaces = item.getType() === 'mainidea' && isUntitled(item.getText());
  input.focus({ autoSelect: !dontSelect, text, replaces });
  followText();
  map.edited = item;
  map.trigger('editingChanged', item);
  return { isChanged: () => input.editor.isChanged, end, giveBack };
}

function putAt(el: HTMLElement, { rect, fit }: LabelPlace, zoom: number): void {
  const scale = Math.max(1, leastZoom / zoom);
  const share = fit === 'rightwards' ? 0 : fit === 'leftwards' ? 1 : 0.5;
  // A box that is too small to be read in is covered by a sheet.
  el.dataset['fit'] = fit === 'box' && scale > 1 ? 'centred' : fit;
  el.style.left = `${rect.x + share * rect.width}px`;
  el.style.top = `${rect.y + rect.height / 2}px`;
  el.style.setProperty('--label-width', `${rect.width}px`);
  el.style.setProperty('--label-scale', String(scale));
  el.style.setProperty('--label-anchor', `${share * 100}%`);
}

function rectOnMap({ scroller }: PaperView, el: HTMLElement): Rect {
  const { left, top, width, height } = el.getBoundingClientRect();
  return {
    ...scroller.toMap({ clientX: left, clientY: top }),
    width: width / scroller.zoom,
    height: height / scroller.zoom,
  };
}
