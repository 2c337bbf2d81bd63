interface Press {
  readonly key: string;
  readonly code?: string;
  readonly altKey: boolean;
}

/** On keyboards for other alphabets, and with Alt on a Mac, the letter of a shortcut is known by the place of its key. */
export function letterOf({ key, code = '', altKey }: Press): string {
  const isWritten = /^[!-~]$/.test(key) || (!altKey && /\p{Script=Latin}/u.test(key));
  return (isWritten || !code.startsWith('Key') ? key : code.slice(3)).toLowerCase();
}
