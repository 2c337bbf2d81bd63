import { locateEmoji, mayHaveEmoji } from '../../base/emoji/convert';
import { pictureWidth } from '../../tvl/layout/label';
import { setAttributes, svgElement } from './svg';

// Text in a drawing cannot hold pictures: it leaves gaps, and the pictures are laid over them.

const emSpace = '\u2003';
/** In sizes of the font. */
const pictureSide = 1.1;
const waiting = new Set<SVGElement>();

/** The content of a run of text, with a gap as wide as a picture for each emoji. */
export function withEmojiGaps(text: string): (string | SVGElement)[] {
  if (!mayHaveEmoji(text)) return [text];
  let end = 0;
  const parts = locateEmoji(text).flatMap(({ from, to, address }) => {
    const before = text.slice(end, from);
    const looks = { class: 'emoji-gap', 'data-picture': address, 'letter-spacing': `${pictureWidth - 1}em` };
    end = to;
    return [before, svgElement('tspan', looks, emSpace)];
  });
  return [...parts, text.slice(end)];
}

/** To be called whenever the texts in this group have changed or moved. All of one turn share one measuring. */
export function showEmojiOf(group: SVGElement): void {
  if (!group.querySelector('.emoji-gap, .emoji-picture')) return;
  if (!waiting.size) queueMicrotask(layPictures);
  waiting.add(group);
}

function layPictures(): void {
  const measured = Array.from(waiting, (group) => ({
    group,
    pictures: [...group.querySelectorAll<SVGTSpanElement>('.emoji-gap')].flatMap(pictureOver),
  }));
  waiting.clear();
  for (const { group, pictures } of measured) {
    const before = [...group.querySelectorAll('.emoji-picture')];
    for (const spare of before.splice(pictures.length)) spare.remove();
    for (const [index, { href, side, transform }] of pictures.entries()) {
      const image = before[index] ?? group.appendChild(svgElement('image', { class: 'emoji-picture' }));
      // Set again, it would be loaded again.
      if (image.getAttribute('href') !== href) image.setAttribute('href', href);
      setAttributes(image, { x: -side / 2, y: -side / 2, width: side, height: side, transform });
    }
  }
}

/** Nothing for a gap that is not shown, such as one beyond the end of its line. */
function pictureOver(gap: SVGTSpanElement): { href: string; side: number; transform: string } | [] {
  if (!gap.getNumberOfChars()) return [];
  const { x, y, width, height } = gap.getExtentOfChar(0);
  if (!width || !height) return [];
  return {
    href: gap.dataset['picture'] ?? '',
    side: pictureSide * Number.parseFloat(getComputedStyle(gap).fontSize),
    transform: `translate(${x + width / 2} ${y + height / 2}) rotate(${gap.getRotationOfChar(0)})`,
  };
}
