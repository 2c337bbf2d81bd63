// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { countItems } from './list/folder_item';

export interface DefaultFoldersOptions {
  sharedSelected?: boolean;
  recentSelected?: boolean;
  sharedCount?: number;
  recentCount?: number;
}

/** The two folders that nobody has made: places of the home in the look of folders. */
export class DefaultFolders extends View {
  constructor(private readonly options: DefaultFoldersOptions) {
    super();
    this.el.className = 'default-folders folder-tiles';
  }

  protected override template(): TemplateResult {
    const { sharedSelected, sharedCount, recentSelected, recentCount } = this.options;
    return html`${drawEntry('shared-with-me', 'shared', i18n.getSingular('Shared With Me'), sharedCount, sharedSelected)}
    ${drawEntry('recent', 'clock', i18n.getSingular('Recently Opened'), recentCount, recentSelected)}`;
  }
}

const drawEntry = (
  place: 'shared-with-me' | 'recent',
  icon: string,
  title: string,
  count = 0,
  isOpen = false,
): TemplateResult =>
  html`<button
    type="button"
    class=${classMap({ 'folder-list-item': true, [place]: true, open: isOpen })}
    aria-current=${isOpen ? 'page' : nothing}
    @click=${() => Events.trigger('controller/load/view', place)}
  >
    <span class="cover-image"><i class="icon-${icon}"></i></span>
    <span class="document-content"
      ><span class="name clip">${title}</span
      >${count > 0 ? html`<span class="small muted">${countItems(count)}</span>` : nothing}</span
    >
    <i class="icon-chevron-right muted"></i>
  </button>`;
