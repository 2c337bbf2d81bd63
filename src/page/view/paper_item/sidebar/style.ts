import { html, nothing } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { getVideo } from '../../../base/video/util';
import type { Paper } from '../../../model/paper';
import type { PaperItem } from '../../../model/paper_item';
import { Node } from '../../../model/paper_item/node';
import { hasFill, hasLine, isOnLine, showsPicture, withoutOwnStyle, withStyleAsOwn } from '../../paper/paper_styles';
import { VideoTutorial } from '../../video/video_tutorial';
import { drawSection } from './style/choices';
import { StyleControls, type StyleOptions } from './style/controls';

/** The look of one item or of several: line, box, picture and size. */
export class StyleTab extends StyleControls {
  constructor(options: StyleOptions) {
    super(options);
    if (!getVideo('branchEditor') || options.models.length > 1) return;
    const { entityManager } = options;
    const videoKey = 'VIDEO_PROMPT_BRANCH_EDITOR';
    if (entityManager.user?.hasSeenInfoMessage(videoKey)) return;
    this.addView(
      'video',
      new VideoTutorial({ entityManager, videoIndex: 'branchEditor', videoKey, smallThumb: true }),
    ).render();
  }

  protected drawSections(paper: Paper, first: PaperItem): unknown {
    const { models } = this;
    const isRadial = paper.isRadialTheme();
    const only = models.length === 1 ? first : undefined;
    const lined = models.find(hasLine);
    const hasLines = lined && !isRadial && !models.some((item) => item.getType() === 'mainidea');
    const { entityManager } = this;
    const isWithoutBox = (item: PaperItem): boolean =>
      isOnLine(item, paper) && !item.hasTasksAndBoardSupportsTaskBarV2(entityManager);
    const filled = models.find((item) => hasFill(item) && !isWithoutBox(item));
    const hasBoxes = !isRadial && models.every(hasFill);
    const mayHandDown = only instanceof Node && !only.isLeaf(this.entityManager);
    return html`${this.slot('video')}
      ${hasLines ? drawSection(i18n.getSingular('Line'), [this.drawLineColours(lined), this.drawLineStyles(paper)]) : nothing}
      ${
        filled || hasBoxes
          ? drawSection(i18n.getSingular('Box and words'), [
              hasBoxes ? this.drawShapes(paper, first) : nothing,
              filled ? this.drawBoxColours(filled) : nothing,
            ])
          : nothing
      }
      ${only && hasFill(only) && showsPicture(only, paper, entityManager) ? this.drawPicture(only) : nothing}
      ${hasBoxes && !models.every((item) => isOnLine(item, paper)) ? this.drawSizes() : nothing}
      <div class="style-actions">
        ${
          mayHandDown
            ? html`<button type="button" id="propagateStyleButton" class="btn" @click=${() => this.#handDown(only)}>
                ${i18n.getSingular('Use for all branches below')}
              </button>`
            : nothing
        }
        <button
          type="button"
          id="resetToStyleButton"
          class="btn btn-quiet"
          title=${i18n.getSingular('Back to the look that the map gives it')}
          @click=${() => this.apply(withoutOwnStyle(paper, this.map))}
        >
          ${i18n.getSingular('Reset')}
        </button>
      </div>`;
  }

  /** The branches below change here at once; the service is only told to do the same. */
  #handDown(branch: Node): void {
    const { entityManager } = this;
    entityManager.compound(() => {
      this.apply(withStyleAsOwn);
      branch.propagateStyling(entityManager, true);
    });
    entityManager.queueCustomMessage({ messageType: 'CASCADE_STYLES', data: { paperItemId: branch.id } });
  }
}
