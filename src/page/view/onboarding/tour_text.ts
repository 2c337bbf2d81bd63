import type { TemplateResult } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { sanitizeHtml } from '../../base/text/sanitize';

export const drawText = (text: string | TemplateResult): unknown =>
  typeof text === 'string' ? unsafeHTML(sanitizeHtml(text)) : text;
