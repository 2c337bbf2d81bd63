/** Whether a stored address may be opened. Behind any other kind may stand a script or a program. */
export const isOpenableAddress = (address: string): boolean => /^(?:https?:\/\/|mailto:)/i.test(address.trim());

export const isWebAddress = (address: string): boolean => /^https?:/i.test(address);

/** A typed web address written out in full; nothing for words that are none. Its scheme may be left out. */
export function webAddressOf(typed: string): string | undefined {
  const text = typed.trim();
  const hasScheme = /^https?:\/\//i.test(text);
  const address = hasScheme ? text : `http://${text}`;
  if (/\s/.test(text) || !URL.canParse(address)) return undefined;
  const { hostname, username } = new URL(address);
  // Without a scheme, "ann@example.org" is an e-mail address and "javascript:x@example.org" a script.
  if (username && !hasScheme) return undefined;
  return /^(?:(?:[^.]+\.)+(?:[a-z]{2,}|xn--[\w-]+)|(?:\d+\.){3}\d+)$/.test(hostname) && text.includes('.')
    ? address
    : undefined;
}
