// A page that is printed elsewhere links nothing of this program: it carries its styles, fonts and small pictures.

async function dataAddressOf(address: string): Promise<string> {
  const response = await fetch(address);
  // fetch also resolves for a 404, and without this check an error page would be embedded as if it
  // were the font or picture.
  if (!response.ok) throw new Error(`A file of the page was answered with ${response.status}`);
  const blob = await response.blob();
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => resolve(typeof reader.result === 'string' ? reader.result : ''));
    reader.addEventListener('error', () => reject(reader.error));
    reader.readAsDataURL(blob);
  });
}

/**
 * Imported sheets are opened in place, so their rules keep their position among the others, which
 * decides between rules of equal weight.
 */
const rulesOf = (holder: { cssRules: CSSRuleList }): CSSRule[] =>
  [...holder.cssRules].flatMap((rule) =>
    rule instanceof CSSImportRule && rule.styleSheet ? rulesOf(rule.styleSheet) : rule,
  );

const programRules = (): CSSRule[] => [...document.styleSheets].flatMap(rulesOf);

/** The rules of the program that speak of something in the page. */
function stylesFor(page: Document, rules: readonly CSSRule[]): string {
  const isUsed = ({ selectorText }: CSSStyleRule): boolean => {
    try {
      // querySelector never matches a pseudo-element, so each is swapped for :is(*), which holds
      // for any element. A rule for .btn::before is looked up as .btn:is(*) and kept if the page
      // has a .btn.
      return page.querySelector(selectorText.replaceAll(/::[\w-]+|:before|:after/g, ':is(*)')) !== null;
    } catch {
      // A selector that can't be parsed after the swap makes querySelector throw, and its rule is
      // left out.
      return false;
    }
  };
  return rules
    .map((rule) => {
      // The rules inside pass the same test and are wrapped in their layer again. Unwrapped, they
      // would win over rules that are still in layers.
      if (rule instanceof CSSLayerBlockRule) return `@layer ${rule.name} {${stylesFor(page, rulesOf(rule))}}`;
      if (rule instanceof CSSStyleRule) return isUsed(rule) ? rule.cssText : '';
      // Layer statements set the order of the layers and property rules name no element, so both
      // go along untested. Other kinds, such as media blocks, yield nothing; font faces are left
      // to fontsFor().
      return rule instanceof CSSLayerStatementRule || rule instanceof CSSPropertyRule ? rule.cssText : '';
    })
    .join('');
}

/** "U+0-FF, U+131" */
const covers = (ranges: string, codes: readonly number[]): boolean =>
  (ranges || 'U+0-10FFFF').split(',').some((range) => {
    // What follows the U+ is hexadecimal: U+0-FF gives 0 to 255, and U+131 gives 305 alone, as the
    // last code defaults to the first.
    const [first = 0, last = first] = range
      .trim()
      .slice(2)
      .split('-')
      .map((hex) => Number.parseInt(hex, 16));
    return codes.some((code) => code >= first && code <= last);
  });

/** The faces whose families are named in the markup, as far as its letters need them. */
async function fontsFor(markup: string, text: string): Promise<string> {
  const codes = Array.from(new Set(text), (letter) => letter.codePointAt(0) ?? 0);
  const faces = programRules().flatMap((rule) => (rule instanceof CSSFontFaceRule ? rule : []));
  const embedded = faces.map(async ({ style, cssText, parentStyleSheet }) => {
    const family = style.getPropertyValue('font-family').replaceAll('"', '');
    const [, file] = /url\("(.*?)"\)/.exec(cssText) ?? [];
    if (!file || !markup.includes(family) || !covers(style.getPropertyValue('unicode-range'), codes)) return '';
    // A relative address in a face counts from its own style sheet, not from the page.
    const data = await dataAddressOf(new URL(file, parentStyleSheet?.href ?? location.href).href);
    return cssText.replace(file, data).replace('font-display: swap', 'font-display: block');
  });
  return (await Promise.all(embedded)).join('');
}

/** Emoji and stickers come with the program. */
async function embedPictures(page: Document): Promise<void> {
  const loaded = new Map<string, Promise<string>>();
  await Promise.all(
    Array.from(page.querySelectorAll('img[src^="/"]'), async (picture) => {
      const address = picture.getAttribute('src') ?? '';
      // The promise is stored before anything is awaited, so ten copies of one emoji share one
      // request. A picture that fails gets an empty source, whereas a font that fails makes the
      // whole page fail.
      const data = loaded.get(address) ?? dataAddressOf(address).catch(() => '');
      loaded.set(address, data);
      picture.setAttribute('src', await data);
    }),
  );
}

/** An empty document in which nothing loads or runs. */
export function newPage(title: string): Document {
  const page = document.implementation.createHTMLDocument(title);
  page.head.insertAdjacentHTML('afterbegin', '<meta charset="utf-8">');
  return page;
}

export async function standalonePage(
  page: Document,
  ownStyles: string,
  { looksLikeProgram = false } = {},
): Promise<Blob> {
  const styles = (looksLikeProgram ? stylesFor(page, programRules()) : '') + ownStyles;
  // The arguments of fontsFor() are read before embedPictures() starts, so the search for family
  // names does not run through picture data. The markup below has to wait for both, or it would
  // still hold the old addresses.
  const [fonts] = await Promise.all([
    fontsFor(styles + page.body.innerHTML, page.body.textContent),
    embedPictures(page),
  ]);
  // As an element even here, it would meet this program's own policy on styles.
  const style = `<style>${(fonts + styles).replaceAll('</', '<\\/')}</style>`;
  const markup = `<!doctype html><html lang="en"><head>${page.head.innerHTML}${style}</head>${page.body.outerHTML}</html>`;
  return new Blob([markup], { type: 'text/html' });
}
