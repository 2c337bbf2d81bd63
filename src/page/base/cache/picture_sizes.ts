/*
 * Remembers the width and height of pictures by URL, for one user at a time, so that a place can
 * be given its proportions before the picture loads. Both exported functions get their map from
 * sizesOf, which reads the stored draft when the user differs from the one held.
 */
import { debounce } from '../timing/debounce';
import { readDraft, writeDraft } from './drafts';

// Nobody knows the proportions of a picture before it has loaded, and what stands beside it would jump then, each time anew.

export type PictureSize = readonly [width: number, height: number];

const name = 'picture sizes';
const mostKept = 500;
const pauseMs = 1000;

let held: { userId: string | undefined; sizes: Map<string, PictureSize> } | undefined;

function sizesOf(userId: string | undefined): Map<string, PictureSize> {
  if (held && held.userId === userId) return held.sizes;
  const lines = 'localStorage' in globalThis ? readDraft(userId, name).split('\n') : [];
  const sizes = lines.map((line): [string, PictureSize] => {
    // An empty draft still splits into one empty line, which becomes the key '' with [0, 0];
    // knownPictureSize never looks that key up.
    const [width = '', height = '', url = ''] = line.split(' ');
    return [url, [Number(width), Number(height)]];
  });
  held = { userId, sizes: new Map(sizes) };
  return held.sizes;
}

const keep = debounce(() => {
  if (!held) return;
  // Entries noted first are dropped first. A line reads like "640 480 url", the order in which
  // sizesOf splits it.
  const lines = [...held.sizes].slice(-mostKept).map(([url, size]) => `${size.join(' ')} ${url}`);
  writeDraft(held.userId, name, lines.join('\n'));
}, pauseMs);

export const knownPictureSize = (userId: string | undefined, url: string): PictureSize | undefined =>
  url ? sizesOf(userId).get(url) : undefined;

export function notePictureSize(userId: string | undefined, url: string, size: PictureSize): void {
  const sizes = sizesOf(userId);
  if (sizes.get(url)?.join() === size.join()) return;
  sizes.set(url, size);
  keep();
}
