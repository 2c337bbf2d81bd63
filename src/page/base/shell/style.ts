/** What the window layer draws stands in a closed tree of its own: the page's styles don't reach it, its colours do. */
export function createOverlay(css: string): { host: HTMLElement; root: ShadowRoot } {
  const host = document.createElement('div');
  const root = host.attachShadow({ mode: 'closed' });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(`${baseStyle}${css}`);
  // In this form a strict content policy lets the styles pass.
  root.adoptedStyleSheets = [sheet];
  return { host, root };
}

export function element(tag: string, className: string, text = ''): HTMLElement {
  const created = document.createElement(tag);
  created.className = className;
  created.textContent = text;
  return created;
}

/** The second values hold in windows that show pages of others. */
const baseStyle = `
  :host {
    all: initial;
    font: 14px/20px var(--font-ui, system-ui, sans-serif);
    color: var(--text, #172b26);
    forced-color-adjust: none;
    --paper: var(--raised, #ffffff);
    --quiet: var(--muted, #566460);
    --edge: var(--line-strong, #c8d0cc);
    --over: var(--hover, rgb(23 43 38 / 0.055));
    --go: var(--accent, #007b58);
    --go-strong: var(--accent-strong, #006247);
    --on-go: var(--on-accent, #ffffff);
  }
  * { box-sizing: border-box; }
  button { font: inherit; color: inherit; cursor: default; }
`;
