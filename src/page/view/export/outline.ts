import { escapeHtml, htmlOfText } from '../../../shared/html_text';
import { textWithPictures } from '../../base/emoji/convert';
import { luminanceOf } from '../../base/luminance/util';
import { isRichText, rawToEditorState } from '../../../shared/rich_text';
import { editorStateToHtml, type InlineStyle } from '../../base/text/rich_text_html';
import { sanitizeHtml } from '../../base/text/sanitize';
import type { PaperItem } from '../../model/paper_item';
import { TextUtils } from '../../tvl/renderer/shape/core/text_utils';
import { STICKER_MAP } from '../../tvl/view/utils/stickers';
import type { PaperView } from '../paper/paper';
import { plainColour } from '../paper_item/colours';
import { branchesOf } from './branch_order';
import { newPage, standalonePage } from './standalone_page';

// A map as a linear document: each branch is a heading over its picture, reactions and notes.

const styles = `
  body { margin: 0; font: 12px/1.5 'Open Sans', Arial, sans-serif; color: #3c3f43; overflow-wrap: anywhere; print-color-adjust: exact }
  h2, h3, h4, h5 { margin: 14px 0 5px; line-height: 1.35; break-after: avoid; break-inside: avoid }
  h2 { font-size: 24px } h3 { font-size: 18px } h4 { font-size: 16px } h5 { font-size: 14px }
  :is(h2, h3, h4, h5) p { margin: 0 }
  .main-idea-title { margin: 0 0 20px; padding: 15px; border: 1px solid #004d80; border-radius: 10px; text-align: center; color: #000; background: #56c1ff }
  h2.parent-branch { margin: 60px 0 12px; padding: 5px 10px; border-radius: 8px }
  h3.branch-title { width: fit-content; max-width: calc(100% - 10px); margin-top: 10px; padding: 2px 5px; border-radius: 6px }
  .branch-anchors, .branch-reactions { display: flex; flex-wrap: wrap; margin: 0; padding: 0; list-style: none }
  .branch-anchors { justify-content: center; gap: 10px 20px }
  .branch-anchors li { max-width: 100% }
  .branch-anchors a { display: block; padding: 4px 12px; border-radius: 6px; overflow: hidden; text-decoration: none; text-overflow: ellipsis; white-space: nowrap }
  .branch-reactions { gap: 4px 12px; margin-bottom: 20px; font-size: 16px }
  .reaction-count { margin-left: 3px; font-weight: bold; color: #7c7c7c }
  img { max-width: 100% }
  img.emoji { width: 1.25em; height: 1.25em; vertical-align: -0.25em }
  /* A name goes to the next page where its picture has no room below it. The notes beside them may go over pages. */
  div:has(> .branch-info > .branch-image > img) > :is(h2, h3, h4, h5)::after { content: ''; display: block; height: 300px; margin-bottom: -300px }
  .branch-info { display: flow-root }
  /* No name stands at the foot of a page with its notes, or else its first branch, on the next one. */
  .branch-reactions-wrapper:has(+ .branch-info > .branch-notes), .branch-image:has(+ .branch-notes) { break-after: avoid }
  .branches > div:not(:has(.branch-notes, .branch-image > img)):is(:has(> .parent-branch):has(+ div > h3), :has(> h3):has(+ div > h4), :has(> h4):has(+ div > h5)) { break-inside: avoid; break-after: avoid }
  .branch-image img { float: inline-start; width: 200px; max-height: 250px; object-fit: contain; margin-block-end: 20px; margin-inline-end: 20px }
  .branch-notes { display: flow-root; margin-bottom: 20px }
  .branch-notes > :first-child { margin-top: 0 }
  .branch-notes :is(h1, h2, h3) { font-size: 13px }
  .branch-notes :is(p, pre, h1, h2, h3) { white-space: pre-wrap }
  .branch-notes table { border-collapse: collapse }
  .branch-notes :is(td, th) { padding: 2px 6px; border: 1px solid #ccc }
  /* Beside sentences, days and prices would be broken. More columns than these have no room for it. */
  .branch-notes tr:not(:has(> :nth-child(6))) > * { min-width: 72px }
  .branch-notes tr:first-child { break-after: avoid }
  .branch-notes img { max-height: 480px; object-fit: contain }
`;

/** Tag and classes, by level. */
const titles = [
  ['h2', 'main-idea-title'],
  ['h2', 'branch-title parent-branch'],
  ['h3', 'branch-title'],
  ['h4', ''],
] as const;

/** The map's own sizes would hide the levels of the outline. */
function runLook(names: readonly string[]): InlineStyle {
  const { element, style } = TextUtils.stateToHTMLOptions('white').inlineStyleFn(names);
  const { fontSize: _, ...others } = style;
  return { element, style: others };
}

function nameOf(item: PaperItem, { model, entityManager }: PaperView): string {
  const richText = item.get('richText');
  if (!isRichText(richText) || !richText.blocks.some(({ text }) => text)) return htmlOfText(item.getTextFromXML());
  const state = rawToEditorState(TextUtils.ensureStyled(richText, item, model, entityManager));
  return editorStateToHtml(state, { inlineStyleFn: runLook }).replaceAll('\n', '<br>');
}

function notesOf(item: PaperItem): string {
  const richNotes = item.get('richNotes');
  if (typeof richNotes === 'string') return sanitizeHtml(richNotes);
  const notes = htmlOfText(item.getDescriptionFromXML());
  return notes && `<p>${notes}</p>`;
}

/** Light words turn dark where they would stand on a light box or on the paper itself. */
function coloursOf(item: PaperItem): string {
  const fill = plainColour(item.getFillStartColour(), 'transparent');
  const own = plainColour(item.getTextColour(), '#000000');
  const vanishes = (luminanceOf(own) ?? 0) > 0.5 && (luminanceOf(fill) ?? 1) > 0.35;
  const stroke = plainColour(item.getStrokeColour(), 'transparent');
  return `color: ${vanishes ? '#3c3f43' : own}; background: ${fill}; border: 1px solid ${stroke}`;
}

function reactionsOf(item: PaperItem): string {
  const counts = new Map<string, number>();
  for (const { emoji } of item.get('reactions')) counts.set(emoji, (counts.get(emoji) ?? 0) + 1);
  const reactions = Array.from(
    counts,
    ([emoji, count]) =>
      `<li class="reaction"><span class="reaction-emoji">${escapeHtml(emoji)}</span><span class="reaction-count">${count}</span></li>`,
  );
  return counts.size ? `<ol class="branch-reactions">${reactions.join('')}</ol>` : '';
}

function pictureOf(item: PaperItem): string {
  const sticker = item.get('sticker');
  const known = sticker && Object.hasOwn(STICKER_MAP, sticker) ? STICKER_MAP[sticker] : undefined;
  const address = sticker ? known : item.getCoverImageSmallUrl() || item.getCoverImageLargeUrl();
  return address ? sanitizeHtml(`<img alt="" src="${escapeHtml(address)}">`) : '';
}

const idOf = (item: PaperItem): string => escapeHtml(`node-${item.id}`);

const anchorOf = (item: PaperItem): string =>
  `<li><a href="#${idOf(item)}" style="${coloursOf(item)}" dir="auto"><span>${escapeHtml(item.getTextFromXML())}</span></a></li>`;

function blockOf(item: PaperItem, level: number, map: PaperView, anchors = ''): string {
  const [tag, classes] = titles[level] ?? ['h5', ''];
  const colours = level < 3 ? coloursOf(item) : '';
  const notes = notesOf(item);
  return (
    `<div id="${idOf(item)}" dir="auto"><${tag} class="${classes}" style="${colours}"><span>${nameOf(item, map)}</span></${tag}>` +
    `<div class="branch-reactions-wrapper">${reactionsOf(item)}</div>` +
    `<div class="branch-info"><div class="branch-image">${pictureOf(item)}</div>` +
    `${notes && `<div class="branch-notes" dir="auto">${notes}</div>`}</div>${anchors}</div>`
  );
}

/** Only texts are touched: an emoji in an attribute stays what it is. */
function showEmoji(page: Document): void {
  const walker = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT);
  const texts: Node[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode);
  for (const text of texts) {
    const markup = textWithPictures(text.textContent ?? '');
    if (!markup.includes('<img')) continue;
    text.parentNode?.replaceChild(Object.assign(page.createElement('span'), { innerHTML: markup }), text);
  }
}

/**
 * The whole map without its floating ideas, or exactly what was chosen, each branch at its own depth. Folded branches are there like
 * the others.
 */
export function outlineOf(map: PaperView, chosen: readonly PaperItem[] = []): Document {
  const { model, paperItems, styleManager } = map;
  const ids = new Set(chosen.map(({ id }) => id));
  const isShown = (item: PaperItem): boolean =>
    (!ids.size || ids.has(item.id)) && item.canViewInCaptureMode(map.entityManager);
  const blocks: string[] = [];
  const add = (item: PaperItem, level: number): void => {
    const children = branchesOf(map, item);
    // What is folded away may never have been given the looks of the map's style.
    for (const each of [item, ...children]) styleManager.applyStyleToElement(each, true);
    const anchors = level ? '' : `<ul class="branch-anchors">${children.filter(isShown).map(anchorOf).join('')}</ul>`;
    if (isShown(item)) blocks.push(blockOf(item, level, map, anchors));
    else if (!level)
      blocks.push(`<h2 class="main-idea-title" dir="auto">${escapeHtml(model.getName())}</h2>${anchors}`);
    for (const child of children) add(child, level + 1);
  };
  for (const root of paperItems.filterRootsByPaperIdAndType(model.id, 'mainidea').models) add(root, 0);
  for (const item of chosen) if (item.getType() === 'floatingidea') add(item, 1);
  const page = newPage(model.getName());
  page.body.innerHTML = `<div class="branches">${blocks.join('')}</div>`;
  showEmoji(page);
  return page;
}

export const outlineFile = (map: PaperView, chosen: readonly PaperItem[]): Promise<Blob> =>
  standalonePage(outlineOf(map, chosen), styles);

export function outlineStem({ model }: PaperView, [first, second]: readonly PaperItem[]): string {
  if (first && !second) return `${first.getTextForExport()}-outline`;
  return `${model.getNameForExport()}${first ? '-branches' : ''}-outline`;
}
