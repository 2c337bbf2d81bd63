// oxlint-disable-next-line no-restricted-imports -- for all others
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { fromRightToLeft } from '../../../shared/direction';
import { escapeHtml } from '../../../shared/html_text';
import { splitHtml } from './html_runs';

const pieceLength = 500;
/** One letter. Nothing in it may be read in two ways. */
const reference = String.raw`&#?\w{1,9};|&(?!#?\w{1,9};)`;
/** Ends after a blank, if one follows soon. Marks stay with their letter. */
const piece = new RegExp(
  String.raw`(?:[^&]|${reference}){${pieceLength}}(?:(?:[^\s&]|${reference}){0,${pieceLength}}\s|(?:[\p{M}\p{Emoji_Modifier}]|\u200D.?)*)`,
  'gu',
);

const turn = new RegExp(String.raw`${fromRightToLeft}[^\p{L}\p{N}]{0,3}(?!${fromRightToLeft})[\p{L}\p{N}]`, 'gu');
/** Of the direction within one piece and its words. No writing has as many. */
const mostTurns = 100;

const mayBeSlow = (text: string): boolean => text.length > pieceLength && /[\u0250-\uFFFF]/.test(text);

/**
 * A text with letters that the program's own font lacks takes the browser the square of its length, with blanks as without: 24,000
 * letters of Russian stop the window for seconds. These places end that; who copies the text gets it without them.
 */
const inPieces = (html: string): string =>
  mayBeSlow(html)
    ? splitHtml(html)
        .map(({ isTag, source }) => (isTag || !mayBeSlow(source) ? source : source.replace(piece, drawPiece)))
        .join('')
    : html;

const isTurning = (text: string): boolean => (text.match(turn)?.length ?? 0) > mostTurns;

const drawPiece = (text: string): string => (isTurning(text) ? `<span class="piece">${text}</span>` : `${text}<wbr>`);

/** The same places in a plain text, for whoever draws it by other means. */
export const locatePieces = (text: string): { from: number; to: number; isTurning: boolean }[] =>
  mayBeSlow(text)
    ? Array.from(text.matchAll(piece), ({ 0: found, index }) => ({
        from: index,
        to: index + found.length,
        isTurning: isTurning(found),
      }))
    : [];

/**
 * The one way for a text that is HTML already, and safe, into a template. It goes in as one element: for each node that comes by
 * itself, the browser would look through all others for the direction of the text.
 */
export const drawHtml = (html: string): unknown =>
  unsafeHTML(html && `<span class="as-written">${inPieces(html)}</span>`);

/** A plain text of any length. */
export const drawLongText = (text: string): unknown => (mayBeSlow(text) ? drawHtml(escapeHtml(text)) : text);
