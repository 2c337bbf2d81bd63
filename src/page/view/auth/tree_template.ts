/*
 * Draws a tree as SVG with a word along each branch and one more word at its foot. Two `Tree`
 * descriptions hold the pictures and their measures, and `drawTree` turns either into a template
 * with the words it is given. Words and branches are matched by position alone, so their order and
 * number must agree. `fairTree` brings its own translated words, looked up at each call, while
 * `smallTree` takes them from the caller.
 */
import { html, svg, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';

/** Along which line the word on each branch runs, and where on it the middle of the word is. */
interface Branch {
  /**
   * Path data in the units of the picture. It must run from left to right, as the text follows the
   * direction of the path.
   */
  line: string;
  /**
   * Offset along the line, as a share of its length. The text is anchored at its middle, so the
   * word spreads evenly to both sides of this point.
   */
  middle: string;
}

interface Tree {
  picture: string;
  /**
   * Width and height also make up the view box, so the ground, lines and seed below are all
   * measured in these units. A picture of another size needs new paths.
   */
  width: number;
  height: number;
  /** It runs far beyond the picture on both sides: the panel may be wider. */
  ground: string;
  /**
   * Listed from the lowest branch up; the word with the same index is written on each.
   */
  branches: readonly Branch[];
  /**
   * The point at the middle of the word's baseline, near the foot of the tree.
   */
  seed: { x: number; y: number };
}

/**
 * Six branches, left and right in turn from below. The ground spans -1200 to 2100 around a picture
 * 900 wide: the path ends its top edge at 2100, and `h-3300` leads back to -1200.
 */
const largeTree: Tree = {
  picture: new URL('../../assets/art/tree-fair.svg', import.meta.url).href,
  width: 900,
  height: 876,
  ground: 'M-1200 800C-800 760-180 856 0 812c180-44 320-46 470-30s300 16 430-14C1100 722 1700 740 2100 790v300h-3300z',
  seed: { x: 452, y: 814 },
  branches: [
    {
      line: 'M188 592C195.1 592 217.1 591.9 230.7 592.3C244.2 592.6 256.9 593.2 269.2 594.1C281.4 595.1 293 596.3 304.2 597.9C315.3 599.5 325.9 601.5 336.2 603.9C346.5 606.3 356.2 609 365.8 612.3C375.3 615.6 388.8 621.6 393.4 623.5',
      middle: '52%',
    },
    {
      line: 'M520.3 581.2C524.8 579.3 538 572.9 547.4 569.4C556.8 566 566.4 563.1 576.5 560.5C586.6 558 597 556 608 554.3C618.9 552.5 630.3 551.3 642.3 550.3C654.4 549.3 666.9 548.7 680.2 548.3C693.4 547.9 715 548 722 548',
      middle: '52%',
    },
    {
      line: 'M196 388C202.8 388.2 224 388.2 237 389C250 389.8 262.3 391 274.2 392.9C286 394.7 297.3 397 308.1 400.1C319 403.1 329.3 406.8 339.2 411.2C349.2 415.6 358.7 420.7 367.9 426.6C377 432.6 389.9 443.4 394.3 446.7',
      middle: '52%',
    },
    {
      line: 'M515.3 403.3C520 400.1 533.6 389.9 543.4 384.4C553.1 378.8 563.1 374 573.7 369.9C584.3 365.7 595.2 362.3 606.7 359.4C618.2 356.5 630.1 354.4 642.7 352.6C655.3 350.9 668.4 349.7 682.3 349C696.2 348.2 718.7 348.2 726 348',
      middle: '52%',
    },
    {
      line: 'M286 214C290.5 214.3 304.5 214.4 313.2 215.6C321.9 216.8 330.3 218.5 338.3 221C346.3 223.6 354 226.8 361.3 231C368.6 235.2 375.6 240.1 382.1 246C388.7 251.8 394.9 258.5 400.7 266.1C406.6 273.7 414.7 287.3 417.5 291.5',
      middle: '52%',
    },
    {
      line: 'M483.9 267.9C486.7 263.5 494.9 249.5 500.9 241.7C506.9 233.8 513.2 227 519.9 220.9C526.6 214.9 533.7 209.8 541.1 205.5C548.6 201.3 556.4 197.9 564.6 195.3C572.8 192.6 581.3 190.9 590.2 189.6C599.1 188.4 613.4 188.3 618 188',
      middle: '52%',
    },
  ],
};

/**
 * Three branches: left, right, left. The offsets differ from the even 52% of the large tree, and
 * the word on the top branch sits nearest to the start of its line, at 34%.
 */
const smallTreeShape: Tree = {
  picture: new URL('../../assets/art/tree-idea.svg', import.meta.url).href,
  width: 404,
  height: 820,
  ground: 'M-900 740C-600 700-150 798 0 748c90-30 196-30 260-20s100 8 144-6C604 658 1000 700 1304 745v300h-2204z',
  seed: { x: 198, y: 728 },
  branches: [
    {
      line: 'M93.4 536.1C98.9 536.9 115.8 538.1 126.5 540.9C137.2 543.7 148 547.6 157.6 553C167.2 558.4 176.5 565.3 184 573.2C191.4 581.1 199.3 595.9 202.3 600.4',
      middle: '44%',
    },
    {
      line: 'M187.3 515C190.6 509.4 198.7 490.9 207 481C215.2 471 225.8 462.3 236.7 455.5C247.7 448.7 260.3 443.6 272.6 440.1C284.9 436.5 304.2 435.1 310.5 434.1',
      middle: '56%',
    },
    {
      line: 'M107.2 336.5C112.8 338.4 130.4 342.4 140.9 347.9C151.5 353.3 161.9 360.8 170.5 369.5C179.1 378.2 186.7 388.8 192.4 400C198.1 411.3 202.5 430.8 204.5 436.9',
      middle: '34%',
    },
  ],
};

/** A plan that has grown: one word on each branch, from below, and what it began with. */
const drawTree = (tree: Tree, words: readonly string[], seed: string): TemplateResult => {
  const { picture, width, height, ground, branches } = tree;
  // The ground comes first and so lies under the picture, with the words on top. The view box is
  // fitted whole and stands on the bottom edge, centred. Nested parts use `svg`, since elements
  // made by a separate `html` template would not be in the SVG namespace. Screen readers skip the
  // drawing.
  return html`<svg class="tree" viewBox="0 0 ${width} ${height}" preserveAspectRatio="xMidYMax meet" aria-hidden="true">
    <path class="ground" d=${ground}></path>
    <image href=${picture} width=${width} height=${height}></image>
    ${branches.map(
      ({ line, middle }, index) =>
        svg`<path id="branch-${index}" d=${line} fill="none"></path>
          <text><textPath href="#branch-${index}" startOffset=${middle} text-anchor="middle">${words[index]}</textPath></text>`,
    )}
    <text class="seed" x=${tree.seed.x} y=${tree.seed.y} text-anchor="middle">${seed}</text>
  </svg>`;
};

/** The picture beside the sign-in. */
export const fairTree = (): TemplateResult =>
  drawTree(
    largeTree,
    [
      i18n.getSingular('Stalls'),
      i18n.getSingular('Music'),
      i18n.getSingular('Invitations'),
      i18n.getSingular('Lemonade and cake'),
      i18n.getSingular('Games'),
      i18n.getSingular('If it rains'),
    ],
    i18n.getSingular('Summer fair'),
  );

/** Takes three words. */
export const smallTree = (words: readonly string[], seed: string): TemplateResult =>
  drawTree(smallTreeShape, words, seed);
