import { escapeHtml } from '../../shared/html_text';

const style = `
  body { font: 16px/1.5 system-ui, sans-serif; color: #23303b; background: #f4f6f8; margin: 0; }
  main { max-width: 34rem; margin: 4rem auto; background: #fff; border-radius: 12px; padding: 2rem 2.5rem; }
  h1 { font-size: 1.4rem; margin: 0 0 1rem; }
  input { font: inherit; padding: .5rem .75rem; border: 1px solid #b6c1cb; border-radius: 8px; }
  button { font: inherit; padding: .5rem 1.25rem; border: 0; border-radius: 8px; background: #2f6fed; color: #fff; }
  code { font-size: 1.05rem; } .error { color: #b3261e; } img { display: block; margin: 1rem 0; }
`;

/** A small page without scripts. The body is markup: whoever writes it escapes what comes from outside. */
export const pageHtml = (title: string, body: string): string =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">` +
  `<title>${escapeHtml(title)}</title><style>${style}</style></head>` +
  `<body><main><h1>${escapeHtml(title)}</h1>${body}</main></body></html>`;
