/*
 * Builds the menu entries for new elements and the handlers behind them. A handler first gathers
 * what it needs from a file chooser, picker or dialog, if anything, and then passes it on with the
 * spot to the canvas's `insertion`. The smaller builders can be used alone, and
 * `getCreateEntityOptions` joins them into one menu. Rights and abilities are looked up while the
 * entries are built, so a menu shows them as they were at that moment.
 */
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { emojiAddress } from '../../base/emoji/catalogue';
import { toShort } from '../../base/emoji/convert';
import { openDialog } from '../../base/overlay/dialog';
import { type Anchor, pointAnchor } from '../../base/overlay/float';
import { chooseFiles } from '../../kit/drop_zone';
import { chooseAttachments, linkDraft } from '../attachment/sources';
import type { ContextMenuItem, ContextMenuItems } from '../component_kit/context_menu';
import { askForLink } from '../editor/link_prompt';
import { openEmojiPicker } from '../emoji/emoji_picker';
import type { Canvas } from './canvas/canvas';
import type { Spot } from './canvas/insertion';
import { CreateAttachmentEntity } from './create_attachment_entity';
import { CreateReferencedEntity } from './create_referenced_entity';
import { CreateUnsplashEntity } from './create_unsplash_entity';
import { contentOfFile, entryOf, prepareEmojiItem, prepareUnsplashItem } from './elements';

// The ways to a new element, for the toolbar and for the menu of the board. Without a spot it goes to the middle of the window.

export const shapes = (): { label: string; boxShape: string; width: number; height: number }[] => [
  { label: i18n.getSingular('Rectangle'), boxShape: 'rectangle', width: 200, height: 110 },
  { label: i18n.getSingular('Rounded'), boxShape: 'rounded', width: 200, height: 80 },
  { label: i18n.getSingular('Circle'), boxShape: 'ellipse', width: 156, height: 156 },
  { label: i18n.getSingular('Diamond'), boxShape: 'diamond', width: 200, height: 156 },
];

/**
 * `rightLabel` is only text to show, such as the N of a new note; no key is bound here.
 */
export const entry = (icon: string, label: string, onClick: () => unknown, rightLabel = ''): ContextMenuItem => ({
  icon,
  label,
  onClick,
  rightLabel,
});

/**
 * Turns a point of the board into window coordinates. As a default argument it runs when its
 * function is called: for `pictureEntries` that is while the menu is built, for `addLink` when the
 * link is asked for.
 */
function anchorAt({ scroller, middle }: Canvas, spot: Spot | undefined): Anchor {
  const { x, y } = scroller.toClient(spot?.point ?? middle);
  return pointAnchor(x, y);
}

/**
 * Both callbacks hold on to the spot, so what is chosen much later still goes where the menu was
 * asked for.
 */
function choose(canvas: Canvas, source: 'sketch' | 'dropbox' | 'google', spot: Spot | undefined): void {
  const { insertion, entityManager } = canvas;
  chooseAttachments(source, canvas, entityManager, {
    addFiles: (files, type, onEnd, signal) => insertion.addFiles(files, spot, type, onEnd, signal),
    addDrafts: (drafts) => insertion.addDrafts(drafts, spot),
  });
}

async function addPhoto(canvas: Canvas, spot: Spot | undefined): Promise<void> {
  const { entityManager, insertion } = canvas;
  const result = await openDialog(canvas.replaceView('add-unsplash', new CreateUnsplashEntity({ entityManager })));
  // The user is read after the dialog has closed. The entry needs their id, so without a user
  // nothing is added.
  if (!result || !entityManager.user) return;
  insertion.add(contentOfFile(entryOf(prepareUnsplashItem(result.photo), entityManager.user.id), result.photo), spot);
}

export function pictureEntries(canvas: Canvas, spot?: Spot, anchor = anchorAt(canvas, spot)): ContextMenuItems {
  const { insertion, edits } = canvas;
  const mayUpload = edits.may('update/attachments/add');
  const upload = async (): Promise<void> => insertion.addFiles(await chooseFiles({ accept: 'image/*' }), spot);
  const addEmoji = (emoji: string): void =>
    insertion.addDrafts([prepareEmojiItem({ name: toShort(emoji), url: emojiAddress(emoji) })], spot);
  // Files and sketches need the right to add attachments, and the photo search its ability. What
  // is refused stays in the list as `false`. Emoji have no condition, so there is at least one
  // entry.
  return [
    mayUpload && entry('computer', i18n.getSingular('From your computer'), upload),
    mayUpload && entry('draw', i18n.getSingular('Sketch'), () => choose(canvas, 'sketch', spot)),
    hasAbility('PHOTO_SEARCH') && entry('search', i18n.getSingular('Search images'), () => addPhoto(canvas, spot)),
    entry('smile', i18n.getSingular('Emoji'), () => openEmojiPicker(anchor, addEmoji)),
  ];
}

export async function showCreateAttachmentItemView(canvas: Canvas, spot?: Spot): Promise<void> {
  const { entityManager, edits, insertion } = canvas;
  // Unlike `may`, `check` tells the person why something is refused. The first refusal ends it, so
  // no more than one alert appears.
  if (!edits.check('create') || !edits.check('update/attachments/add')) return;
  const dialog = new CreateAttachmentEntity({ entityManager });
  const result = await openDialog(canvas.replaceView('project-board-create-attachment-entity', dialog));
  if (result) insertion.add({ type: 'attachment', attachments: [result.entry] }, spot);
}

/** Files that stay at another service. */
export const cloudEntries = (canvas: Canvas, spot?: Spot): ContextMenuItem[] => [
  ...(hasAbility('DROPBOX')
    ? [entry('cloud', i18n.getSingular('Dropbox'), () => choose(canvas, 'dropbox', spot))]
    : []),
  ...(hasAbility('GOOGLE_DRIVE')
    ? [entry('cloud', i18n.getSingular('Google Drive'), () => choose(canvas, 'google', spot))]
    : []),
];

export function addLink(canvas: Canvas, spot?: Spot, anchor = anchorAt(canvas, spot)): void {
  askForLink(anchor, { onLink: (link) => canvas.insertion.addDrafts([linkDraft(link)], spot) });
}

/**
 * From the kind of board to the type of the element: a mind map is PAPER in the store and 'paper'
 * on the whiteboard. A new kind needs its line here.
 */
const referenceTypes = { PROJECT: 'project', PAPER: 'paper', PROJECT_BOARD: 'project_board' } as const;

/**
 * The open board goes along as `model`, which keeps it out of the list. The new element stores
 * just the id of the board that was picked.
 */
async function showCreateProjectBoardItemView(canvas: Canvas, type: BoardKind, spot: Spot | undefined): Promise<void> {
  const dialog = new CreateReferencedEntity({ model: canvas.board, entityManager: canvas.entityManager, type });
  const result = await openDialog(canvas.replaceView('project-board-create-entity', dialog));
  if (result) canvas.insertion.add({ type: referenceTypes[type], referencedEntityId: result.boardId }, spot);
}

export function boardEntries(canvas: Canvas, spot?: Spot): ContextMenuItems {
  // Returns the handler without running it: the dialog is made, and the boards looked up, only at
  // the click.
  const show = (type: BoardKind) => () => showCreateProjectBoardItemView(canvas, type, spot);
  return [
    entry('task-board', i18n.getSingular('Add Task Board'), show('PROJECT')),
    entry('mind-map', i18n.getSingular('Add Mind Map'), show('PAPER')),
    entry('whiteboard', i18n.getSingular('Add Whiteboard'), show('PROJECT_BOARD')),
  ];
}

export const shapeEntries = ({ insertion }: Canvas, spot?: Spot): ContextMenuItems =>
  shapes().map(({ label, ...shape }) => ({
    label,
    // All fields but the label are written as they stand in `shapes`: Circle gives a flowchart
    // element with `boxShape` 'ellipse', 156 by 156. A new `boxShape` also needs an outline in
    // shape_text.ts, or its text gets the fixed margins of a rectangle.
    onClick: () => insertion.write({ type: 'flowchart', ...shape, textProperties: { align: 'center' } }, spot),
  }));

/** Every kind in one menu. */
export function getCreateEntityOptions(canvas: Canvas, spot?: Spot): ContextMenuItems {
  // The spot reaches every entry that inserts something. The pen has no use for it, as its entry
  // only changes the tool.
  const { insertion, edits } = canvas;
  return [
    entry('note', i18n.getSingular('New Note'), () => insertion.addNote(spot), 'N'),
    { icon: 'image', label: i18n.getSingular('New Image'), items: pictureEntries(canvas, spot) },
    edits.may('update/attachments/add') &&
      entry('attach', i18n.getSingular('New Attachment'), () => showCreateAttachmentItemView(canvas, spot)),
    ...cloudEntries(canvas, spot),
    entry('link', i18n.getSingular('New Link'), () => addLink(canvas, spot)),
    entry('list', i18n.getSingular('New List'), () => insertion.write({ type: 'list' }, spot), 'L'),
    entry('pen', i18n.getSingular('New Annotation'), () => canvas.setTool('pen'), 'P'),
    { icon: 'shapes', label: i18n.getSingular('New Shape'), items: shapeEntries(canvas, spot) },
    entry('category', i18n.getSingular('New Group'), () => insertion.write({ type: 'group' }, spot)),
    entry('template', i18n.getSingular('New Section'), () => insertion.write({ type: 'section' }, spot), 'S'),
    'divider',
    ...boardEntries(canvas, spot),
  ];
}
