import { i18n } from '../../../../shared/i18n/current';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { Alert } from '../../../base/alert/alert';
import { pastedFiles } from '../../../base/clipboard/util';
import { prettyJoin } from '../../../base/text/util';
import type { Size } from '../../../canvas/scroller/engine';
import { tellFull } from '../../../kit/text_limits';
import { PaperClipboard } from '../../../tvl/view/utils/paper_clipboard';
import { uploadCovers } from '../../entity/cover_image/upload';
import { showUpload } from '../details/picture_actions';
import { createFloatingEntity, doAddPermissionCheck, insertFloatingEntity } from '../edit/adding';
import { pastedOn } from '../edit/clipboard';
import type { MindMap } from '../mindmap';

const longestText = 249;
const pictureSize = 250;
const gap = 20;
const blinkMs = 400;

/** Where the map was last pressed, or so near to it that something of this size around it lies in the window. */
function findSpot(map: MindMap, { width, height }: Size): Point {
  const { scroller, lastPress } = map;
  const room = scroller.el.getBoundingClientRect();
  const find = (pressed: number | undefined, start: number, length: number, size: number): number => {
    const least = Math.min(length, (size + 2 * gap) * scroller.zoom) / 2;
    return Math.min(Math.max(pressed ?? start + length / 2, start + least), start + length - least);
  };
  return {
    x: find(lastPress?.clientX, room.x, room.width, width),
    y: find(lastPress?.clientY, room.y, room.height, height),
  };
}

/** With nothing selected a short text becomes a floating idea. Copied branches need one to hang on. */
function pasteText(map: MindMap, event: ClipboardEvent): void {
  const data = pastedOn(map, event);
  if (!data || pastedFiles(data).length || map.getSelectedModel() || !map.may('paperItem/create')) return;
  const text = data.getData('text/plain');
  if (!text.trim() || PaperClipboard.find(text, map.entityManager)) return;
  if (text.length > longestText) return tellFull(longestText);
  const size = { width: 300, height: 150 };
  insertFloatingEntity(map, { at: findSpot(map, size), ...size, text: text.trim() });
}

/** A single picture can be cropped. Several stand side by side, each as it is. */
function addPictures(map: MindMap, files: readonly File[]): readonly File[] {
  if (!doAddPermissionCheck(map)) return [];
  const pictures = files.filter(({ type }) => type.startsWith('image/'));
  const columns = Math.ceil(Math.sqrt(pictures.length));
  const rows = Math.ceil(pictures.length / columns);
  const step = pictureSize + gap;
  const spot = findSpot(map, { width: columns * step - gap, height: rows * step - gap });
  // They stand around the spot.
  const aside = (at: number, count: number): number => (at - (count - 1) / 2) * step * map.scroller.zoom;
  const covers = pictures.map((file, index) => {
    const at = { x: spot.x + aside(index % columns, columns), y: spot.y + aside(Math.floor(index / columns), rows) };
    return { file, model: createFloatingEntity(map, { at, width: pictureSize, height: pictureSize }) };
  });
  const [cover, another] = covers;
  if (another) void addAll(map, covers);
  else if (cover) map.commands.showCoverImagePicker?.(cover.model, cover.file);
  return files.filter((file) => !pictures.includes(file));
}

async function addAll(map: MindMap, covers: Parameters<typeof uploadCovers>[1]): Promise<void> {
  const failed = await uploadCovers(map.entityManager, covers, (percent) => showUpload(map, percent));
  const names = prettyJoin(failed.map(({ name }) => name));
  if (names) Alert.error(i18n.getSingular('{{names}} could not be uploaded.', { names }));
}

export function followClipboards(map: MindMap): void {
  const { layout, scene } = map;
  if (!map.model.isCaptureTheme()) {
    map.provide({ addPictures: (files) => addPictures(map, files) });
    map.listenToDom(document, 'paste', (event) => pasteText(map, event));
  }
  map.on('clipboardChanged', (roots, change) => {
    if (change === 'marked') return scene.repaint();
    const nodes = roots.flatMap(({ id }) => layout.lookupNode(id) ?? []).flatMap((node) => layout.flattenTree(node));
    for (const { id } of nodes) {
      for (const el of [scene.getView(id)?.el, document.getElementById(`edge-svg-${id}`)]) {
        el?.animate({ opacity: 0.4, offset: 0 }, blinkMs);
      }
    }
  });
}
