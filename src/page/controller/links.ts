/** Where a link that opens a new window leads. */
export type LinkTarget =
  /** A page of the account site, behind a one-time sign-in. */
  | { kind: 'account'; path: string }
  /** Content of this program, by its address. */
  | { kind: 'internal'; path: string }
  | { kind: 'outside'; url: string }
  /** Nothing that may be opened outside. */
  | { kind: 'none' };

export interface LinkBases {
  /** The page's own origin: links to it were written for the web application. */
  page: string;
  webapp: string;
  account: string;
}

const contentPaths = /^\/(tasks\/|projects\/|mindmaps\/|branches\/|folders\/|whiteboards|whiteboard-elements)/;
const outsideProtocols: readonly string[] = ['http:', 'https:', 'mailto:'];

export function findLinkTarget(link: string, { page, webapp, account }: LinkBases): LinkTarget {
  const url = parse(link);
  if (!url) return { kind: 'none' };
  const accountPath = pathBelow(url, account);
  if (accountPath !== undefined) return { kind: 'account', path: accountPath };
  const ownPath = url.protocol === 'file:' ? url.pathname + url.search + url.hash : pathBelow(url, page);
  const path = pathBelow(url, webapp) ?? ownPath;
  if (path !== undefined && contentPaths.test(path)) {
    return url.protocol === 'file:' ? { kind: 'outside', url: webapp + path } : { kind: 'internal', path };
  }
  if (ownPath !== undefined) return { kind: 'outside', url: webapp + ownPath };
  return outsideProtocols.includes(url.protocol) ? { kind: 'outside', url: url.href } : { kind: 'none' };
}

/** What follows the base, if the address stands below it. A look-alike elsewhere in the address does not count. */
function pathBelow(url: URL, base: string): string | undefined {
  const root = parse(base);
  if (!root || !isSameHost(url, root)) return undefined;
  const prefix = root.pathname.replace(/\/$/, '');
  if (url.pathname !== prefix && !url.pathname.startsWith(`${prefix}/`)) return undefined;
  return url.pathname.slice(prefix.length) + url.search + url.hash;
}

/** An address may have been written with either scheme. */
const isSameHost = (a: URL, b: URL): boolean => a.host === b.host && /^https?:$/.test(a.protocol);

const parse = (address: string): URL | undefined => (URL.canParse(address) ? new URL(address) : undefined);
