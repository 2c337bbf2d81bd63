import { splitHtml } from './html_runs';

interface FoundLink {
  readonly kind: 'web' | 'email' | 'phone';
  readonly text: string;
  readonly address: string;
}

/**
 * Endings that make a name without a scheme an address: general ones and the countries', without those that are rather the
 * extension of a file ("notes.md").
 */
const endings =
  'com|org|net|edu|gov|mil|int|info|biz|name|pro|mobi|travel|jobs|museum|aero|coop|app|dev|page|blog|shop|store|online|site|' +
  'website|cloud|tech|digital|agency|design|studio|media|news|live|world|space|work|team|email|group|company|global|xyz|club|art|' +
  'a[cdefgilmoqrstuwxz]|b[abdefghijmnorstvwyz]|c[adfghiklmnoruvwxyz]|d[ejkmoz]|e[ceghrstu]|f[ijkmor]|g[abdefghilmnpqrstuwy]|' +
  'h[kmnrtu]|i[delmnoqrst]|j[emop]|k[eghimnprwyz]|l[abcikrstuvy]|m[aceghknopqrstuvwxyz]|n[acefgilopruz]|om|p[aefghklnrtw]|qa|' +
  'r[eouw]|s[abcdegijklmnrtvxyz]|t[cdfghjklmnortvwz]|u[agksyz]|v[aceginu]|w[fs]|y[et]|z[amw]';

/** HTML and plain text alike: "&amp;" belongs to an address, other references end it. */
const inAddress = String.raw`(?:[^\s<>"'${'`'}&]|&amp;|&(?!#?\w+;))`;
const host = String.raw`(?:[\p{L}\p{N}-]{1,63}\.)+`;
const bareEnd = String.raw`(?:${endings})(?![\p{L}\p{N}@-]|\.[\p{L}\p{N}])`;
const pattern = new RegExp(
  [
    String.raw`(?<web>(?<![\p{L}\p{N}])(?:https?:\/\/|www\.)${inAddress}+)`,
    String.raw`(?<email>(?<![\p{L}\p{N}.+_-])[\p{L}\p{N}.+_-]{1,64}@${host}\p{L}{2,24}(?![\p{L}\p{N}@]))`,
    String.raw`(?<bare>(?<![\p{L}\p{N}.@/_-])${host}${bareEnd}(?::\d{2,5})?(?:[/?#]${inAddress}*)?)`,
    String.raw`(?<phone>(?<![\w.+/:-])(?:\+\d{1,3}(?:[ .-]?\(?\d{1,4}\)?){2,6}|\(?\d{3}\)?[ .-]\d{3}[ .-]\d{4})(?![\w-]))`,
  ].join('|'),
  'giu',
);

/** Replaces the links in a run of text that holds no tags. */
const replaceLinks = (text: string, replace: (link: FoundLink) => string): string =>
  text.replace(pattern, (found, ...rest) => {
    const { web, email, phone }: Record<string, string | undefined> = rest.at(-1);
    if (email) return replace({ kind: 'email', text: found, address: `mailto:${found}` });
    if (phone) {
      const digits = found.replace(/[^\d+]/g, '');
      return digits.length < 8 ? found : replace({ kind: 'phone', text: found, address: `tel:${digits}` });
    }
    const address = withoutPunctuation(found);
    // Nothing is left of "http://..." and "www.".
    if (web && !/^(?:https?:\/\/)?[^/]*[\p{L}\p{N}]/iu.test(address.replace(/^www\.?$/i, ''))) return found;
    const whole = /^https?:\/\//i.test(address) ? address : `http://${address}`;
    return replace({ kind: 'web', text: address, address: whole }) + found.slice(address.length);
  });

/** Signs behind an address belong to the sentence, as does a bracket that was opened before it. */
function withoutPunctuation(address: string): string {
  const count = (sign: string): number => address.split(sign).length;
  /** How many more are closed than opened. */
  const surplus: Record<string, number> = { ')': count(')') - count('('), ']': count(']') - count('[') };
  let end = address.length;
  for (; end > 0; end--) {
    const last = address.charAt(end - 1);
    if (last === ';' && address.endsWith('&amp;', end)) break;
    const more = surplus[last];
    if (more === undefined ? !'.,:;!?*'.includes(last) : more <= 0) break;
    if (more !== undefined) surplus[last] = more - 1;
  }
  return address.slice(0, end);
}

/** Makes links of the web addresses, e-mail addresses and telephone numbers in HTML. Tags and existing links stay as they are. */
export function linkify(html: string): string {
  let isInLink = false;
  return splitHtml(html)
    .map(({ isTag, source }) => {
      if (isTag) {
        if (/^<\/?a[\s/>]/i.test(source)) isInLink = source.charAt(1) !== '/';
        return source;
      }
      if (isInLink) return source;
      return replaceLinks(
        source,
        ({ text, address }) => `<a href="${address}" target="_blank" rel="nofollow noreferrer noopener">${text}</a>`,
      );
    })
    .join('');
}

/** The text with each web address completed: "example.com" becomes "http://example.com". */
export const getUrlsFromText = (text: string): string =>
  replaceLinks(text, ({ kind, text: written, address }) => (kind === 'web' ? address : written));
