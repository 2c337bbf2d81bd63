/*
 * Runs a string through `sanitizeHtml` before it is drawn; a template passes unchanged.
 */
import type { TemplateResult } from 'lit-html';
import { drawHtml } from '../../base/text/draw_html';
import { sanitizeHtml } from '../../base/text/sanitize';

export const drawText = (text: string | TemplateResult): unknown =>
  typeof text === 'string' ? drawHtml(sanitizeHtml(text)) : text;
