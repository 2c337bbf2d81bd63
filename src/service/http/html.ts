import { escapeHtml } from '../../shared/html_text';

/** The colours and corners of the program's own look. */
const style = `
  body { font: 15px/1.5 system-ui, sans-serif; color: #172b26; background: #edf2f0; margin: 0; padding: 0 1rem; }
  main { max-width: 34rem; margin: 4rem auto; background: #fff; border-radius: 18px; padding: 2rem 2.5rem; }
  main { box-shadow: 0 0 0 1px #dee3e1; overflow-wrap: anywhere; }
  h1 { font-size: 1.4rem; letter-spacing: -.015em; margin: 0 0 1rem; }
  input { font: inherit; padding: .4rem .75rem; border: 1px solid #818e8a; border-radius: 8px; }
  button { font: inherit; font-weight: 600; padding: .4rem 1.25rem; border: 1px solid #007b58; border-radius: 8px; }
  button { background: #007b58; color: #fff; cursor: pointer; } button:hover { background: #006247; }
  .plain button { flex: none; background: #fff; color: #172b26; border-color: #818e8a; } .plain button:hover { background: #edf2f0; }
  .plain p { display: flex; align-items: center; justify-content: space-between; gap: 1rem; margin: 0; }
  .plain { padding: .5rem 0; border-top: 1px solid #dee3e1; }
  a { color: #00684b; } ::placeholder { color: #566460; } :focus-visible { outline: 2px solid #007b58; outline-offset: 2px; }
  code { font-size: 1rem; } .error { color: #c72d31; } img { display: block; margin: 1rem 0; }
`;

/** A small page without scripts. The body is markup: whoever writes it escapes what comes from outside. */
export const pageHtml = (title: string, body: string): string =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">` +
  `<title>${escapeHtml(title)}</title><style>${style}</style></head>` +
  `<body><main><h1>${escapeHtml(title)}</h1>${body}</main></body></html>`;
