import { closeSync, openSync, readSync } from 'node:fs';

/** More than any camera makes. A browser takes four bytes for each point, however small the file is. */
export const mostPoints = 200_000_000;

export interface PictureHead {
  type: 'png' | 'gif' | 'bmp' | 'webp' | 'jpg';
  width: number;
  height: number;
}

/** What a picture says of itself; nothing for what is none, or of a type that browsers bound themselves. */
export function headOf(path: string): PictureHead | undefined {
  const file = openSync(path, 'r');
  try {
    const read = (place: number, length: number): Buffer => {
      const bytes = Buffer.alloc(length);
      readSync(file, bytes, 0, length, place);
      return bytes;
    };
    const head = read(0, 32);
    const begins = (mark: string, place = 0): boolean => head.toString('latin1', place, place + mark.length) === mark;
    if (begins('\x89PNG')) return { type: 'png', width: head.readUInt32BE(16), height: head.readUInt32BE(20) };
    if (begins('GIF8')) return { type: 'gif', width: head.readUInt16LE(6), height: head.readUInt16LE(8) };
    if (begins('BM'))
      return { type: 'bmp', width: Math.abs(head.readInt32LE(18)), height: Math.abs(head.readInt32LE(22)) };
    if (begins('RIFF') && begins('WEBP', 8)) return { type: 'webp', ...sizeOfWebp(head) };
    const size = begins('\xff\xd8') ? sizeOfJpeg(read) : undefined;
    return size && { type: 'jpg', ...size };
  } finally {
    closeSync(file);
  }
}

type Size = Pick<PictureHead, 'width' | 'height'>;

function sizeOfWebp(head: Buffer): Size {
  const kind = head.toString('latin1', 12, 16);
  if (kind === 'VP8X') return { width: head.readUIntLE(24, 3) + 1, height: head.readUIntLE(27, 3) + 1 };
  if (kind === 'VP8 ') return { width: head.readUInt16LE(26) & 0x3fff, height: head.readUInt16LE(28) & 0x3fff };
  const sizes = head.readUInt32LE(21);
  return { width: (sizes & 0x3fff) + 1, height: ((sizes >>> 14) & 0x3fff) + 1 };
}

/** The size stands behind segments of any length, such as a small copy of the picture or its colours. */
function sizeOfJpeg(read: (place: number, length: number) => Buffer): Size | undefined {
  let place = 2;
  for (let segments = 0; segments < 10_000; segments++) {
    const segment = read(place, 9);
    const kind = segment.readUInt8(1);
    if (segment.readUInt8(0) !== 0xff) return undefined;
    // Any number of these may fill the room before a segment.
    if (kind === 0xff) place++;
    else if (kind >= 0xc0 && kind <= 0xc2) return { width: segment.readUInt16BE(7), height: segment.readUInt16BE(5) };
    else place += 2 + segment.readUInt16BE(2);
  }
  return { width: Infinity, height: Infinity };
}
