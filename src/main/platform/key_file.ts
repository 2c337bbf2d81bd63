import { randomBytes } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';

const keyPattern = /^[0-9a-f]{64}$/;

/** A key of 32 random bytes in a file that only the user can read; made when it is first asked for. */
export async function readKeyFile(path: string): Promise<Buffer> {
  try {
    await writeFile(path, randomBytes(32).toString('hex'), { flag: 'wx', mode: 0o600, flush: true });
  } catch (error) {
    if (!(error instanceof Error && 'code' in error && error.code === 'EEXIST')) throw error;
  }
  const text = await readFile(path, 'utf8');
  if (keyPattern.test(text)) return Buffer.from(text, 'hex');
  // Cut short by a full disk or a crash; nothing can have been protected with it.
  await writeFile(path, randomBytes(32).toString('hex'), { mode: 0o600, flush: true });
  return Buffer.from(await readFile(path, 'utf8'), 'hex');
}
