import { crc32, deflateRawSync } from 'node:zlib';

/** Midnight of 1 January 1980: the same content gives the same file. */
const noTime = { time: 0, date: 0x21 };

/** Packs files by name, as the formats of office programs want it. Pictures, which are no text, are packed by themselves already. */
export function zip(files: Readonly<Record<string, string | Buffer>>): Buffer {
  const parts: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [name, given] of Object.entries(files)) {
    const content = typeof given === 'string' ? Buffer.from(given) : given;
    // Copied: what comes back keeps 16 KB for itself, and there may be tens of thousands.
    const packed = typeof given === 'string' ? Buffer.from(deflateRawSync(content)) : content;
    const title = Buffer.from(name);
    // What a file's own header and its line in the directory have in common.
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0);
    common.writeUInt16LE(0x800, 2);
    common.writeUInt16LE(typeof given === 'string' ? 8 : 0, 4);
    common.writeUInt16LE(noTime.time, 6);
    common.writeUInt16LE(noTime.date, 8);
    common.writeUInt32LE(crc32(content), 10);
    common.writeUInt32LE(packed.length, 14);
    common.writeUInt32LE(content.length, 18);
    common.writeUInt16LE(title.length, 22);
    parts.push(Buffer.from('PK\x03\x04', 'latin1'), common, title, packed);

    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    directory.push(Buffer.from('PK\x01\x02\x14\x00', 'latin1'), common, place, title);
    offset += 4 + common.length + title.length + packed.length;
  }
  const lines = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06', 'latin1');
  const count = Object.keys(files).length;
  end.writeUInt16LE(count, 8);
  end.writeUInt16LE(count, 10);
  end.writeUInt32LE(lines.length, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...parts, lines, end]);
}
