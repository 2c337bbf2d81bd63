import { randomBytes, randomUUID } from 'node:crypto';
import { link, readFile, rename, rm, writeFile } from 'node:fs/promises';

/** A key of 32 random bytes in a file that only the user can read. Whoever asks first makes it, and all get the same one. */
export async function readKeyFile(path: string): Promise<Buffer> {
  const known = await readKey(path);
  if (known) return known;
  const made = `${path}.${randomUUID()}`;
  await writeFile(made, randomBytes(32).toString('hex'), { mode: 0o600, flush: true });
  // A link never takes the place of a key that another start has made meanwhile.
  await link(made, path).catch(async () => {
    // There is a file that holds no key, or the disk knows no links.
    if (!(await readKey(path))) await rename(made, path);
  });
  await rm(made, { force: true });
  const key = await readKey(path);
  if (!key) throw new Error(`No key could be kept in ${path}`);
  return key;
}

async function readKey(path: string): Promise<Buffer | undefined> {
  try {
    const text = await readFile(path, 'utf8');
    return /^[0-9a-f]{64}$/.test(text) ? Buffer.from(text, 'hex') : undefined;
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return undefined;
    throw error;
  }
}
