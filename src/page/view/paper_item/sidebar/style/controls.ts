import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import { BoxShapes, type NodeHeight } from '../../../../../shared/protocol/fields/paper_item';
import { hasAbility } from '../../../../base/abilities';
import { View } from '../../../../base/halvoran/view';
import { isLight } from '../../../../base/luminance/util';
import { segmented, tabs } from '../../../../kit/tabs';
import type { Paper } from '../../../../model/paper';
import type { PaperItem } from '../../../../model/paper_item';
import { DARK_BACKGROUND_COLOUR, LIGHT_BACKGROUND_COLOUR } from '../../../../style/map_background';
import { arrowColours, arrowStyles, nodeColours } from '../../../../tvl/styles/swatches';
import { stickerNames, stickerPath } from '../../../../tvl/view/utils/stickers';
import type { ShellEntityManager } from '../../../app/contracts';
import { mayUpload } from '../../../attachment/rights';
import { drawTool } from '../../../common/tool_button';
import { openEmojiPicker } from '../../../emoji/emoji_picker';
import { drawProgress } from '../../../input/pending_rows';
import type { PaperView } from '../../../paper/paper';
import * as Rules from '../../../paper/paper_styles';
import { changeItems, findOpenMap, mayChange } from '../../context';
import { chooseCover, type CoverOptions, searchCover, setEmojiCover, sketchCover } from '../../pictures';
import * as Choices from './choices';
import { drawCoverOptions, drawCoverTools } from './image_chooser_edit';

export interface StyleOptions {
  entityManager: ShellEntityManager;
  /** Of one map. Each choice holds for all of them. */
  models: readonly PaperItem[];
}

/** The sections that style tabs are put together from. It follows its items, their map and the rights. */
export abstract class StyleControls extends View {
  protected readonly entityManager: ShellEntityManager;
  protected readonly models: readonly PaperItem[];
  /** Of a central idea, in place of its shapes. */
  protected showsStickers: boolean;
  #progress: number | undefined;

  constructor({ entityManager, models }: StyleOptions) {
    super();
    this.entityManager = entityManager;
    this.models = models;
    this.showsStickers = models.some((item) => item.has('sticker'));
    this.el.className = 'item-style';
    const ids = new Set(models.map(({ id }) => id));
    this.listenTo(entityManager.getCollection('PAPER_ITEM'), 'settled', ({ changed }) => {
      if (changed.some(({ id }) => ids.has(id))) this.requestRender();
    });
    const paper = models[0]?.getPaper(entityManager);
    if (paper) this.listenTo(paper, 'change', () => this.requestRender());
    this.own(() => this.#preview(undefined));
  }

  protected abstract drawSections(paper: Paper, first: PaperItem): unknown;

  protected override template(): TemplateResult | typeof nothing {
    const { entityManager, models } = this;
    const [first] = models;
    const paper = first?.getPaper(entityManager);
    if (!first || !paper) return nothing;
    const mayEdit = models.every((model) => mayChange({ entityManager, model }));
    return html`<fieldset ?disabled=${!mayEdit}>${this.drawSections(paper, first)}</fieldset>`;
  }

  protected apply(rule: Rules.StyleRule): void {
    this.#preview(undefined);
    this.map?.commands.stopEditing?.();
    changeItems(this.entityManager, this.models, rule);
  }

  protected get map(): PaperView | undefined {
    return findOpenMap(this.models[0]?.getPaperId() ?? '');
  }

  /** Only drawn, on this screen: the records know nothing of it. */
  #preview(rule: Rules.StyleRule | undefined): void {
    for (const item of this.models) {
      if (!rule && !item.marks.preview) continue;
      item.marks.preview = rule?.(item);
      item.trigger('styleChanged');
    }
  }

  #drawPicker(colour: string | undefined, ruleFor: (colour: string) => Rules.StyleRule): TemplateResult {
    return Choices.drawColourPicker({
      colour,
      onPreview: (picked) => this.#preview(picked === undefined ? undefined : ruleFor(picked)),
      onColourSelect: (picked) => this.apply(ruleFor(picked)),
    });
  }

  protected drawLineColours(first: PaperItem): TemplateResult {
    const samples = arrowColours.map((row, index) => ({
      label: Choices.colourLabel(index),
      style: { background: Choices.fillOf(row.start, row.end, 90) },
      choose: () => this.apply(Rules.withArrowColour(row)),
    }));
    const own = first.get('edgeStartColour') ?? first.styleProps.edgeStartColour;
    const picker = this.#drawPicker(own, (colour) => Rules.withArrowColour({ start: colour, end: colour }));
    const label = i18n.getSingular('Line color');
    return Choices.drawSamples('swatches line-colours', label, samples, Rules.getArrowColourIndex(this.models), picker);
  }

  /** The tapered line comes with the style of a map only. A relationship is always a plain curve. */
  protected drawLineStyles(paper: Paper): TemplateResult {
    const current = arrowStyles[Rules.getArrowStyleIndex(this.models, paper)];
    const hasBranch = this.models.some((item) => item.isNode());
    const rows = arrowStyles.filter((row, index) => (index ? hasBranch || row.shape === 'curve' : row === current));
    const samples = rows.map((row) => ({
      label: Choices.lineLabel(row),
      content: Choices.drawLine(row),
      choose: () => row === arrowStyles[0] || this.apply(Rules.withArrowStyle(row)),
    }));
    const chosen = rows.findIndex((row) => row === current);
    return Choices.drawSamples('looks line-styles', i18n.getSingular('Line style'), samples, chosen);
  }

  protected drawBoxColours(first: PaperItem, hasPicker = true): TemplateResult {
    const samples = nodeColours.map((row, index) => ({
      label: Choices.colourLabel(index),
      content: 'A',
      style: { background: Choices.fillOf(row.start, row.end), color: row.text, '--edge': row.stroke },
      choose: () => this.apply(Rules.withNodeColour(row)),
    }));
    const ruleFor = (colour: string): Rules.StyleRule => {
      const text = isLight(colour) ? DARK_BACKGROUND_COLOUR : LIGHT_BACKGROUND_COLOUR;
      return Rules.withNodeColour({ start: colour, end: colour, stroke: colour, text });
    };
    const own = first.get('fillStartColour') ?? first.styleProps.fillStartColour;
    const chosen = first.has('sticker') ? -1 : Rules.getNodeColourIndex(this.models);
    const picker = hasPicker ? this.#drawPicker(own, ruleFor) : nothing;
    return Choices.drawSamples('swatches box-colours', i18n.getSingular('Box color'), samples, chosen, picker);
  }

  protected drawShapes(paper: Paper, first: PaperItem): unknown {
    if (first.getType() !== 'mainidea' || this.models.length > 1) return this.#drawBoxes(paper);
    const turn = (id: string): void => {
      this.showsStickers = id === 'stickers';
      this.render();
    };
    const kinds = [
      { id: 'shapes', label: i18n.getSingular('Shapes') },
      { id: 'stickers', label: i18n.getSingular('Stickers') },
    ];
    return html`${tabs(kinds, this.showsStickers ? 'stickers' : 'shapes', turn)}
    ${this.showsStickers ? this.#drawStickers(first) : this.#drawBoxes(paper)}`;
  }

  #drawBoxes(paper: Paper): TemplateResult {
    const { none, ...boxes } = BoxShapes;
    const offersNone = this.models.every((item) => Rules.mayHaveNoBox(item, paper));
    const shapes = [...(offersNone ? [none] : []), ...Object.values(boxes)];
    const [only, another] = new Set(
      this.models.map((item) => (item.has('sticker') ? '' : (item.getBoxShape() ?? none))),
    );
    const samples = shapes.map((shape) => ({
      label: Choices.shapeNames()[shape],
      content: Choices.drawShape(shape),
      choose: () => this.apply(Rules.withShape(shape, paper, this.map)),
    }));
    const chosen = shapes.findIndex((shape) => shape === only && another === undefined);
    return Choices.drawSamples('looks box-shapes', i18n.getSingular('Shape'), samples, chosen);
  }

  #drawStickers(idea: PaperItem): TemplateResult {
    const samples = stickerNames.map((name, index) => ({
      label: i18n.getSingular('Sticker {{number}}', { number: index + 1 }),
      content: html`<img src=${this.assetUrl(stickerPath(index))} alt="" draggable="false" />`,
      choose: () => this.apply(Rules.withSticker(name)),
    }));
    const chosen = stickerNames.findIndex((name) => name === idea.get('sticker'));
    return Choices.drawSamples('looks stickers', i18n.getSingular('Stickers'), samples, chosen);
  }

  protected drawSizes(): TemplateResult {
    const common = (of: (item: PaperItem) => string): string => {
      const [only = '', another] = new Set(this.models.map(of));
      return another ? '' : only.slice(0, -2);
    };
    const sizes = [
      { id: 'small', label: i18n.getSingular('Small') },
      { id: 'medium', label: i18n.getSingular('Medium') },
      { id: 'large', label: i18n.getSingular('Large') },
    ];
    const widths: Record<string, Rules.Size> = { small: 'small', medium: 'medium', large: 'large' };
    const heights: Record<string, NodeHeight> = { small: 'small-h', medium: 'medium-h', large: 'large-h' };
    const isDisabled = this.models.some((item) => item.has('sticker'));
    const [width, height] = [i18n.getSingular('Width'), i18n.getSingular('Height')];
    const setWidth = (id: string): void => this.apply(Rules.withWidth(widths[id] ?? 'medium'));
    const setHeight = (id: string): void =>
      this.apply(
        id === 'user'
          ? Rules.withOwnSize((item) => this.map?.getBoundsForModel(item))
          : Rules.withHeight(heights[id] ?? 'auto-h'),
      );
    const [auto, custom] = [
      { id: 'auto', label: i18n.getSingular('Auto') },
      { id: 'user', label: i18n.getSingular('Custom') },
    ];
    const allHeights = [auto, ...sizes, custom].map((each) => ({ ...each, isDisabled }));
    return html`<section class="style-section">
      ${Choices.drawProperty(
        width,
        segmented(
          sizes,
          common((item) => item.getNodeWidth()),
          setWidth,
          width,
        ),
      )}
      ${Choices.drawProperty(
        height,
        segmented(
          allHeights,
          common((item) => item.getNodeHeight()),
          setHeight,
          height,
        ),
      )}
    </section>`;
  }

  protected drawPicture(model: PaperItem, isShort = false): TemplateResult {
    const context = { entityManager: this.entityManager, model };
    const options: CoverOptions = {
      onProgress: (percent) => {
        this.#progress = percent;
        this.requestRender();
      },
    };
    const source = (icon: string, label: string, run: (button: Element) => unknown): TemplateResult =>
      html`<button
        type="button"
        @click=${({ currentTarget }: Event) => currentTarget instanceof Element && run(currentTarget)}
      >
        <i class="icon-${icon}"></i>${label}
      </button>`;
    const chooseEmoji = (button: Element): unknown =>
      openEmojiPicker(button, (emoji) => setEmojiCover(context, emoji, 'beside'));
    const url = model.getCoverImageLargeUrl() || model.getCoverImageSmallUrl();
    const takesFiles = mayUpload(this.entityManager);
    const edits = url && [
      drawTool('fit', i18n.getSingular('Crop'), () => chooseCover(this, context, { ...options, imageURL: url })),
      drawTool('pen', i18n.getSingular('Sketch on the image'), () => sketchCover(this, context, options, url)),
    ];
    return Choices.drawSection(
      i18n.getSingular('Image'),
      html`<div class="style-samples looks picture-sources">
          ${takesFiles ? source('upload', i18n.getSingular('Upload'), () => chooseCover(this, context, options)) : nothing}
          ${hasAbility('PHOTO_SEARCH') ? source('search', i18n.getSingular('Search'), () => searchCover(context, 'beside')) : nothing}
          ${source('smile', i18n.getSingular('Emoji'), chooseEmoji)}
          ${isShort || !takesFiles ? nothing : source('pen', i18n.getSingular('Sketch'), () => sketchCover(this, context, options))}
        </div>
        ${this.#progress === undefined ? nothing : drawProgress(this.#progress)}
        ${
          url
            ? html`<div class="cover-row">
                  <img
                    src=${model.getCoverImageSmallUrl() || url}
                    alt=""
                  />${drawCoverTools(context, isShort || !takesFiles ? nothing : edits)}
                </div>
                ${isShort ? nothing : drawCoverOptions(context)}`
            : nothing
        }`,
    );
  }
}
