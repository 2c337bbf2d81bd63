import { html, nothing } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { Paper } from '../../../model/paper';
import type { PaperItem } from '../../../model/paper_item';
import { drawTool } from '../../common/tool_button';
import { StyleControls, type StyleOptions } from '../../paper_item/sidebar/style/controls';

/** The first look of a map that is still empty: a shape or a sticker, a colour, a picture. */
export class CentralIdeaChooser extends StyleControls {
  constructor(options: StyleOptions) {
    super(options);
    this.el.classList.add('central-idea-chooser');
    this.showsStickers ||= options.models[0]?.getPaper(options.entityManager)?.isOrganicTheme() === true;
  }

  protected drawSections(paper: Paper, idea: PaperItem): unknown {
    return html`<header>
        <h2>${i18n.getSingular('Choose a look for your central idea')}</h2>
        ${drawTool('close', i18n.getSingular('Close'), () => this.trigger('view:closed'))}
      </header>
      ${paper.isRadialTheme() ? nothing : html`<section class="style-section">${this.drawShapes(paper, idea)}</section>`}
      ${this.drawBoxColours(idea, false)}${this.drawPicture(idea, true)}`;
  }
}
