/*
 * Collects the icon names from the style sheets of the page and draws them as a grid with a search
 * field. The names are gathered once for each call of `show`; every input then filters them and
 * draws everything again through the same `draw`. lit-html keeps the field itself in place
 * meanwhile, so the typed text and the caret stay.
 */
import { html, render } from 'lit-html';
import { specimen, specimens } from './specimen';

/** Every icon that the style sheet knows. */
function findNames(): string[] {
  // A set, since the same selector may occur in several rules; the names keep the order in which
  // they were first found.
  const names = new Set<string>();
  // Calls itself for rules within rules, such as those in a media query or an imported sheet, so
  // depth does not matter.
  const read = (rules: CSSRuleList): void => {
    for (const rule of rules) {
      if (rule instanceof CSSStyleRule && rule.style.getPropertyValue('--icon')) {
        // '.icon-lock' becomes 'lock'. Only the beginning is cut off, so this counts on a rule
        // with one class as its whole selector.
        names.add(rule.selectorText.replace(/^\.icon-/, ''));
      } else if (rule instanceof CSSGroupingRule) read(rule.cssRules);
      else if (rule instanceof CSSImportRule && rule.styleSheet) read(rule.styleSheet.cssRules);
    }
  };
  for (const sheet of document.styleSheets) read(sheet.cssRules);
  return [...names];
}

export function show(place: HTMLElement): void {
  const names = findNames();
  const draw = (wanted: string): void => {
    // Upper and lower case count. The empty text is part of every name, which is why the first
    // drawing shows all of them.
    const found = names.filter((name) => name.includes(wanted));
    render(
      specimens(
        specimen(
          `${found.length} icons`,
          12,
          html`<div class="search-field" style="max-width: 320px">
              <i class="icon-search"></i>
              <input
                class="input"
                placeholder="Search"
                @input=${({ currentTarget }: Event) =>
                  currentTarget instanceof HTMLInputElement && draw(currentTarget.value.trim())}
              />
            </div>
            <div style="display: grid; grid-template-columns: repeat(auto-fill, minmax(200px, 1fr)); gap: 2px 12px">
              ${found.map(
                (name) =>
                  html`<span class="line small" style="height: 32px; flex-wrap: nowrap"
                    ><i class="icon-${name}"></i><span class="clip">${name}</span></span
                  >`,
              )}
            </div>`,
          'A new one is a line in tools/icons/icons.json; then node tools/icons/make_icons.js.',
        ),
      ),
      place,
    );
  };
  draw('');
}
