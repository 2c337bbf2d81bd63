import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { makeDropTarget } from '../../../kit/drag/drop_target';
import { makeDropZone } from '../../../kit/drop_zone';
import { readAttachmentSource } from '../../../sync/upload/duplicate_target';
import { contentOfFile, entryOf, isCollection, type Item, noteOf } from '../elements';
import type { Canvas } from './canvas';
import type { Point } from './geometry';
import type { Spot } from './insertion';

/** Takes files from the computer, and notes and files that are dragged here from elsewhere in the program. */
export function takeDrops(canvas: Canvas): void {
  const { scene, scroller, edits, insertion } = canvas;
  /** A row is no place of its own: its list takes in what comes. */
  const itemAt = (hit: EventTarget | null): Item | undefined => {
    const item = scene.itemAt(hit);
    return item && !isCollection(item) ? (scene.collectionOf(item) ?? item) : item;
  };
  const spotAt = (client: Point, hit: EventTarget | null): Spot => ({
    point: canvas.calculateDropPositionOnProjectBoard(client),
    isCorner: true,
    on: itemAt(hit),
  });
  let marked: Item | undefined;
  const mark = (item?: Item): void => {
    if (item === marked) return;
    if (marked) scene.elOf(marked)?.classList.remove('is-target');
    marked = item && !item.get('locked') ? item : undefined;
    if (marked) scene.elOf(marked)?.classList.add('is-target');
  };
  const mayDrop = (): boolean => edits.may('create');

  let dropped: Spot | undefined;
  canvas.listenToDom(scroller.el, 'dragover', ({ target }) => mark(mayDrop() ? itemAt(target) : undefined));
  canvas.listenToDom(scroller.el, 'dragleave', () => mark());
  canvas.listenToDom(scroller.el, 'drop', ({ clientX: x, clientY: y, target }) => {
    mark();
    dropped = spotAt({ x, y }, target);
  });
  canvas.own(makeDropZone(canvas.el, { mayDrop, onFiles: (files) => insertion.addFiles(files, dropped) }));

  canvas.own(
    makeDropTarget(scroller.el, {
      accept: '.create-projectboard-note, .attachment-draggable',
      canDrop: mayDrop,
      onMove: ({ hit }) => mark(itemAt(hit)),
      onOut: () => mark(),
      onDrop: ({ item, point, hit }) => handleDrop(canvas, item, spotAt(point, hit)),
    }),
  );
}

function handleDrop(
  { insertion, entityManager, edits }: Canvas,
  { dataset, classList }: HTMLElement,
  spot: Spot,
): void {
  if (classList.contains('create-projectboard-note')) {
    if (dataset['text']) insertion.add({ ...noteOf(dataset['text']), fill: insertion.paper }, spot);
    else insertion.addNote(spot);
    return;
  }
  const source = readAttachmentSource(dataset);
  const userId = entityManager.user?.id;
  if (!source || !userId || !edits.check('update/attachments/add')) return;
  const { attachment, id: entityId, type: entityType } = source;
  const { filename = '', filesize = null, type = 'UPLOAD', thumbnailUrl = null } = attachment;
  const { mediumUrl, mediumWidth = 0, mediumHeight = 0 } = attachment;
  const add = (url: string): void => {
    const entry = entryOf({ filename, filesize, type, url, thumbnailUrl, ...(mediumUrl && { mediumUrl }) }, userId);
    insertion.addLate(contentOfFile(entry, { width: mediumWidth, height: mediumHeight }), spot);
  };
  // What lies at another service has no copy here.
  if (attachment.url && ['LINK', 'DROPBOX', 'GOOGLE_DRIVE'].includes(type)) return add(attachment.url);
  entityManager.getAPI().duplicateAttachment({ attachmentId: attachment._id, entityId, entityType }, ({ body }) => {
    if (body?.newUrl) add(body.newUrl);
    else Alert.error(i18n.getSingular('The file could not be copied. Please check you are online and try again.'));
  });
}
