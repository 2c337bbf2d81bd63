import createPurifier, { type DOMPurify } from 'dompurify';
import { boundedHtml } from '../../../shared/bounded_html';
import { withoutSurplusSigns } from '../../../shared/joining_signs';
import { isDrawnPicture, isPictureWithin } from '../../../shared/pictures';
import { isWebAddress } from './web_address';

/** What written text is made of; nothing that loads, runs, submits or covers the screen. */
const tags =
  'a b bdi blockquote br code del div em font h1 h2 h3 h4 h5 h6 hr i img ins li mark ol p pre s small span strike strong sub sup ' +
  'table tbody td tfoot th thead tr u ul';
const attributes =
  'align alt bgcolor checked class color colspan dir face height href rowspan size src start style title width';

/** Only how text looks: a place or a picture address in a style could cover the program or tell that it was read. */
const styles = new Set([
  'background-color',
  'color',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'line-height',
  'list-style-type',
  'margin-left',
  'padding-left',
  'text-align',
  'text-decoration',
  'text-decoration-line',
  'vertical-align',
]);

let purifier: DOMPurify | undefined;
let notesPurifier: DOMPurify | undefined;

/** The one way for HTML from outside into the page. Links lead to the web and to e-mail only; others become their text. */
export const sanitizeHtml = (html: string): string => clean(html, (purifier ??= makePurifier(isDrawnPicture)));

/** For the editor of notes, which draws no pictures that nobody has checked, but loses none either. It is not for the page itself. */
export const sanitizeNotes = (html: string): string =>
  clean(html, (notesPurifier ??= makePurifier((address) => isDrawnPicture(address) || isPictureWithin(address))));

function clean(html: string, purifier: DOMPurify): string {
  const safe = purifier.sanitize(withoutPageParts(withoutHandlers(boundedHtml(html))), {
    ALLOWED_TAGS: tags.split(' '),
    ALLOWED_ATTR: attributes.split(' '),
    // Every other value is held to the form of an address below.
    ADD_URI_SAFE_ATTR: attributes.split(' ').filter((name) => name !== 'href' && name !== 'src'),
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    // Also a place on this page's own origin, such as a packaged picture; "//" and "/\" would be other origins.
    ALLOWED_URI_REGEXP: /^(?:https?:|mailto:|\/(?![/\\]))/i,
  });
  return withoutSurplusSigns(safe);
}

// Safety is the purifier's alone. It drops what these two take away, but only after the browser has parsed it and reported it to
// the console as an offence against the page's policy.

/** Every parser reports a handler, so it gets another name while it is still text. Quoted values stay as they are. */
const withoutHandlers = (html: string): string =>
  html.replaceAll(/<[a-z][^<>]*/gi, (tag) =>
    tag.replaceAll(/("[^"]*"?|'[^']*'?)|(?<=[\s"'])on(?=[a-z]+\s*=)/gi, (_, quoted?: string) => quoted ?? 'not-on'),
  );

/** In a template none of them takes effect. */
function withoutPageParts(html: string): string {
  if (!/<(?:style|base|link|object|embed)/i.test(html)) return html;
  const template = document.createElement('template');
  template.innerHTML = html;
  for (const part of template.content.querySelectorAll('style, base, link, object, embed')) part.remove();
  return template.innerHTML;
}

function makePurifier(keepsPicture: (address: string) => boolean): DOMPurify {
  const made = createPurifier(window);
  made.addHook('afterSanitizeAttributes', (element) => {
    keepStyles(element);
    // Other classes make controls of this program, which act on a click.
    if (element.className !== 'emoji') element.removeAttribute('class');
    if (element.tagName === 'IMG' && !keepsPicture(element.getAttribute('src') ?? '')) linkOutsidePicture(element);
    if (element.tagName !== 'A') return;
    if (!element.hasAttribute('href')) {
      // In one piece, so that the purifier comes to them next; a call can't name a hundred thousand.
      const content = element.ownerDocument.createDocumentFragment();
      while (element.firstChild) content.append(element.firstChild);
      element.replaceWith(content);
      return;
    }
    leadOutside(element);
  });
  return made;
}

function leadOutside(link: Element): void {
  link.setAttribute('target', '_blank');
  link.setAttribute('rel', 'nofollow noreferrer noopener');
}

/** The page draws no pictures of other places; people open them there. */
function linkOutsidePicture(picture: Element): void {
  const address = picture.getAttribute('src') ?? '';
  const words = picture.getAttribute('alt') ?? '';
  if (!isWebAddress(address)) {
    picture.replaceWith(words);
    return;
  }
  const link = document.createElement('a');
  link.href = address;
  leadOutside(link);
  link.textContent = words || address;
  picture.replaceWith(link);
}

function keepStyles(element: Element): void {
  const written = element.getAttribute('style');
  if (written === null) return;
  // Parsed by the browser, so that no comment or escape hides a property.
  const { style } = document.createElement('i');
  style.cssText = written;
  const kept = [...style].filter(
    (name) => styles.has(name) && !/url\(|image|^initial$/i.test(style.getPropertyValue(name)),
  );
  if (kept.length === 0) element.removeAttribute('style');
  else element.setAttribute('style', kept.map((name) => `${name}: ${style.getPropertyValue(name)}`).join('; '));
}
