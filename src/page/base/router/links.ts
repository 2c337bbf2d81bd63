import { isUuid } from '../../../shared/ids';
import { conf } from '../conf';
import { addressOf } from './content_address';
import type { ContentId } from './content_id';
import type { ContentTexts } from './content_options';

/** The link to content that people copy and hand on. It opens in every browser that reaches the service, and in the window at a click. */
export const linkTo = (contentId: ContentId, ids: ContentTexts): string =>
  `${conf.shareHostname}/${addressOf(contentId, ids) ?? ''}`;

/** A service without an address of its own listens on one machine alone: from others its links lead there only through a tunnel. */
export const leadsHereOnly = (link: string): boolean =>
  ['127.0.0.1', 'localhost', '[::1]'].includes(parse(link)?.hostname ?? '');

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
  /** Where the links of today begin. */
  share: string;
  /** Links copied earlier begin with a name that only the window knows. */
  webapp: string;
  account: string;
}

const contentPaths = /^\/(tasks\/|projects\/|mindmaps\/|branches\/|folders\/|whiteboards|whiteboard-elements)/;
const outsideProtocols: readonly string[] = ['http:', 'https:', 'mailto:'];

export function findLinkTarget(link: string, { page, share, webapp, account }: LinkBases): LinkTarget {
  const url = parse(link);
  if (!url) return { kind: 'none' };
  const accountPath = pathBelow(url, account);
  if (accountPath !== undefined) return { kind: 'account', path: accountPath };
  const ownPath = url.protocol === 'file:' ? url.pathname + url.search + url.hash : pathBelow(url, page);
  const path = pathBelow(url, share) ?? pathBelow(url, webapp) ?? pathAtFormerPlace(url, share) ?? ownPath;
  if (path !== undefined && contentPaths.test(path)) {
    return url.protocol === 'file:' ? { kind: 'outside', url: share + path } : { kind: 'internal', path };
  }
  if (ownPath !== undefined) return { kind: 'outside', url: share + ownPath };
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

/**
 * A service on this machine moves when another program has its port, and one behind a tunnel may have got an address since. Ids tell its
 * links from those of other programs.
 */
function pathAtFormerPlace(url: URL, share: string): string | undefined {
  const path = url.hostname === '127.0.0.1' ? pathBelow(url, url.origin + new URL(share).pathname) : undefined;
  return isUuid(path?.split(/[/?#]/)[2] ?? '') ? path : undefined;
}

/** An address may have been written with either scheme. */
const isSameHost = (a: URL, b: URL): boolean => a.host === b.host && /^https?:$/.test(a.protocol);

const parse = (address: string): URL | undefined => (URL.canParse(address) ? new URL(address) : undefined);
