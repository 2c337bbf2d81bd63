interface Press {
  readonly key: string;
  /** What the browser goes by for its own shortcuts. */
  readonly keyCode?: number;
}

/**
 * The letter or digit that a key stands for in a shortcut, or its name, in lower case. Keyboards for other alphabets write others,
 * and so does Option on a Mac. French ones write their digits with Shift only.
 */
export function letterOf({ key, keyCode = 0 }: Press): string {
  const sign = String.fromCharCode(keyCode);
  const isSign = /[A-Z]/.test(sign) || (/\d/.test(sign) && !/^[ -~]$/.test(key));
  return (isSign ? sign : key).toLowerCase();
}
