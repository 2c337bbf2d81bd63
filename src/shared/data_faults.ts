/** What can keep a program from its data. Each has a remedy of its own. */
export type DataFaultKind =
  | 'damaged'
  /** The file of data that were there is gone. */
  | 'missing'
  /** Written by a later version of the program. */
  | 'newer'
  | 'inUse'
  | 'full'
  | 'readOnly'
  /** All else; the log has more. */
  | 'unknown';

export interface DataFault {
  kind: DataFaultKind;
  /** The file or folder that it is about. */
  path: string;
}

export class DataFaultError extends Error implements DataFault {
  constructor(
    readonly kind: DataFaultKind,
    readonly path: string,
    message: string,
  ) {
    super(message);
  }
}

/**
 * As the database library and the system put it; the library says the same of a full disk and a broken one. Node.js calls a folder
 * missing that it can't make on a disk mounted read-only.
 */
const signs: readonly (readonly [DataFaultKind, RegExp])[] = [
  ['damaged', /file is not a database|disk image is malformed/],
  ['full', /disk is full|disk I\/O error|ENOSPC|EDQUOT/],
  ['readOnly', /readonly database|EROFS|EACCES|EPERM|ENOENT.* mkdir/],
];

export function faultOf(error: unknown, path: string): DataFault {
  if (error instanceof DataFaultError) return { kind: error.kind, path: error.path };
  const text = error instanceof Error ? error.message : String(error);
  return { kind: signs.find(([, sign]) => sign.test(text))?.[0] ?? 'unknown', path };
}

export const isDamage = (error: unknown): boolean => faultOf(error, '').kind === 'damaged';
