import { isUtf8 } from 'node:buffer';
import type { IncomingMessage } from 'node:http';
import { invalid, Refusal } from '../core/refusal';

/** The largest request: a batch of a hundred messages with whole documents in them. */
const maxBodyBytes = 16 * 1024 * 1024;
/** How many single values a body may hold. Texts, names and what has members take longer to read, and count for more. */
const maxValues = 2_000_000;

const quote = 0x22;
const backslash = 0x5c;
/** By the sign with which something begins, or ends. */
const weights = new Uint8Array(256);
for (const [sign, weight] of Object.entries({ ',': 1, '"': 2, ':': 5, '[': 10, '{': 10 })) {
  weights[sign.charCodeAt(0)] = weight;
}

const tooLarge = (): Refusal => new Refusal(413, 'REQUEST_TOO_LARGE');

export async function readBody(request: IncomingMessage, limit = maxBodyBytes): Promise<Buffer> {
  const announced = Number(request.headers['content-length'] ?? 0);
  if (announced > limit) throw tooLarge();
  const chunks: Buffer[] = [];
  let size = 0;
  // What is too large is still read to its end, or the client would lose the connection in the middle of it.
  const pieces: AsyncIterable<Buffer> = request.iterator({ destroyOnReturn: false });
  for await (const chunk of pieces) {
    size += chunk.length;
    if (size > limit) throw tooLarge();
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

export function parseJson(body: Buffer): unknown {
  if (body.length === 0) return {};
  if (countValues(body) > maxValues) throw tooLarge();
  if (!isUtf8(body)) throw invalid('JSON');
  try {
    return JSON.parse(body.toString());
  } catch {
    throw invalid('JSON');
  }
}

function countValues(body: Buffer): number {
  let count = 0;
  let isText = false;
  for (let place = 0; place < body.length; place++) {
    const sign = body[place] ?? 0;
    if (isText) {
      if (sign === backslash) place++;
      else if (sign === quote) isText = false;
    } else {
      count += weights[sign] ?? 0;
      isText = sign === quote;
    }
  }
  return count;
}
