import { readFileSync, statSync } from 'node:fs';
import { headOf, mostPoints } from '../files/picture_size';

export interface Size {
  width: number;
  height: number;
}

/** A picture as it was uploaded: nothing is decoded, however many points it has. */
export interface Picture extends Size {
  /** The same for all places at which it stands. */
  name: string;
  content: Buffer;
  /** Quarter turns to the right that it still needs: cameras only note how they were held. */
  turns: number;
}

/** All of them lie in memory some times while the file is packed. */
const mostBytes = 200 * 1024 * 1024;

/** The pictures of one document. */
export class Pictures {
  readonly #found = new Map<string, Picture | undefined>();
  /** The paths of those that were asked for, and that office programs don't know. */
  readonly unknown = new Set<string>();
  #bytes = 0;
  #count = 0;

  /** Takes the paths of files by their ids. */
  constructor(private readonly paths: ReadonlyMap<string, string> = new Map()) {}

  find(address: string): Picture | undefined {
    const path = this.paths.get(/(?<=\/)[\da-f-]{36}(?=\/|$)/.exec(address)?.[0] ?? '');
    if (path === undefined) return undefined;
    if (!this.#found.has(path)) {
      this.#found.set(path, undefined);
      this.#read(path);
    }
    return this.#found.get(path);
  }

  /** From now on it stands for the file. */
  add(path: string, type: string, content: Buffer, size: Size, turns = 0): void {
    if (this.#bytes + content.length > mostBytes) return;
    this.#bytes += content.length;
    this.#found.set(path, { name: `picture${this.#count++}.${type}`, content, ...size, turns });
  }

  #read(path: string): void {
    try {
      const { type, width = 0, height = 0 } = headOf(path) ?? {};
      const points = width * height;
      if (!type || !(points > 0 && points <= mostPoints) || this.#bytes + statSync(path).size > mostBytes) return;
      if (type === 'webp') {
        this.unknown.add(path);
        return;
      }
      const content = readFileSync(path);
      this.add(path, type, content, { width, height }, type === 'jpg' ? turnsOf(content) : 0);
    } catch {
      // A file that is gone or cut short: the rest of the map is still wanted.
    }
  }
}

/** A camera notes in a list of numbered entries how it was held. Browsers heed it, office programs do not. */
function turnsOf(content: Buffer): number {
  const start = content.subarray(0, 65_536).indexOf('Exif\0\0') + 6;
  if (start < 6) return 0;
  const isLittle = content.toString('latin1', start, start + 2) === 'II';
  const number = (at: number): number => {
    // An entry may say anything.
    if (at + 2 > content.length) return 0;
    return isLittle ? content.readUInt16LE(at) : content.readUInt16BE(at);
  };
  const list = start + (isLittle ? content.readUInt32LE(start + 4) : content.readUInt32BE(start + 4));
  const entries = Array.from({ length: number(list) }, (_, index) => list + 2 + index * 12);
  const entry = entries.find((at) => number(at) === 0x112);
  return entry === undefined ? 0 : ({ 3: 2, 6: 1, 8: 3 }[number(entry + 8)] ?? 0);
}

export const drawing = 'http://schemas.openxmlformats.org/drawingml/2006/main';

/** As large as there is room, but no larger than on a screen. Lengths are in English metric units, 9525 to the point. */
export function fitted({ width, height, turns }: Picture, room: Size): Size {
  const [across, down] = turns % 2 ? [height, width] : [width, height];
  const scale = Math.min(9525, room.width / across, room.height / down);
  return { width: Math.ceil(width * scale), height: Math.ceil(height * scale) };
}

/** All office programs describe a picture alike, each with names of its own. It is turned about its middle. */
export const pictureXml = (prefix: 'p' | 'pic', { name, turns }: Picture, size: Size, x = 0, y = 0): string =>
  `<${prefix}:pic><${prefix}:nvPicPr><${prefix}:cNvPr id="1000" name="Picture"/><${prefix}:cNvPicPr/>` +
  `${prefix === 'p' ? '<p:nvPr/>' : ''}</${prefix}:nvPicPr>` +
  `<${prefix}:blipFill><a:blip r:embed="${name}"/><a:stretch><a:fillRect/></a:stretch></${prefix}:blipFill>` +
  `<${prefix}:spPr><a:xfrm rot="${turns * 5_400_000}"><a:off x="${x}" y="${y}"/><a:ext cx="${size.width}" cy="${size.height}"/></a:xfrm>` +
  `<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></${prefix}:spPr></${prefix}:pic>`;
