/*
 * Draws the row of one folder and runs what its three buttons ask for. The cover, favorite and
 * settings buttons each carry a `data-action`, and runFolderAction picks its branch by that word
 * from the pressed element. The settings button is drawn by a function of its own because the rows
 * of boards use it too, so a change to its markup or its action word shows in both kinds of row.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { openDialog } from '../../../base/overlay/dialog';
import type { Folder } from '../../../model/folder';
import type { ShellEntityManager } from '../../app/contracts';
import { openCoverImagePopover } from '../cover_image/cover_image_menu_popover';
import { Edit } from '../edit';
import type { Sort } from '../util';
import { getTimestampBasedOnFilter } from './time_line';

/**
 * The plural form is picked by the count: 1 gives "1 item", 3 gives "3 items".
 */
export const countItems = (count: number): string => i18n.getPlural('1 item', '{{count}} items', { count });

/** A folder in a list. Its buttons name their `data-action`; the list hears them. */
export function drawFolderItem(entityManager: ShellEntityManager, folder: Folder, sortBy: Sort): TemplateResult {
  const name = folder.getName();
  // Whether there is a cover decides three things together: the button's title, whether an image
  // is drawn, and which badge stands on it.
  const cover = folder.getCoverImageLargeUrl();
  const isFavorite = folder.isFavorite(entityManager);
  // May be an empty string, as for a folder never opened in a list sorted by last opening. The
  // title attribute is then dropped, and `timeLine && ...` yields the empty string, so no lone dot
  // follows the count.
  const timeLine = getTimestampBasedOnFilter(entityManager, folder, sortBy);
  return html`<button
      type="button"
      class="cover-image"
      data-action="cover"
      aria-haspopup="true"
      title=${cover ? i18n.getSingular('Change Cover Image') : i18n.getSingular('Set Cover Image')}
    >
      ${cover ? html`<img src=${cover} alt="" loading="lazy" draggable="false" />` : nothing}<i class="icon-folder"></i
      ><i class="edit-badge ${cover ? 'icon-edit' : 'icon-image'}"></i>
    </button>
    <div class="document-content">
      <a class="name clip" dir="auto" role="link" tabindex="0" title=${name}>${name}</a>
      <span class="small muted clip" title=${timeLine || nothing}
        ><span class="item-count">${countItems(folder.getDocuments().length)}</span
        >${timeLine && ` · ${timeLine}`}</span
      >
    </div>
    <button
      type="button"
      class="btn btn-quiet btn-icon small favorite-wrapper"
      data-action="favorite"
      aria-pressed=${isFavorite}
      title=${i18n.getSingular('Favorite')}
    >
      <i class="favorite-icon ${isFavorite ? 'icon-hv_rate2' : 'icon-hv_rate'}"></i>
    </button>
    ${drawSettingsButton(name)}`;
}

export const drawSettingsButton = (name: string): TemplateResult =>
  html`<button
    type="button"
    class="btn btn-quiet btn-icon small settings-button"
    data-action="settings"
    title=${name}
    aria-label=${i18n.getSingular('Settings of {{name}}', { name })}
  >
    <i class="icon-more"></i>
  </button>`;

export function runFolderAction(entityManager: ShellEntityManager, folder: Folder, button: HTMLElement): void {
  const { action } = button.dataset;
  // The pressed button goes along to the popover. The favorite state is read again at the press,
  // so the new value is the opposite of what holds now, not of what was drawn.
  if (action === 'cover') openCoverImagePopover(entityManager, folder, button);
  else if (action === 'favorite') folder.setFavorite(entityManager, !folder.isFavorite(entityManager));
  else if (action === 'settings') void openDialog(new Edit({ entityManager, model: folder }));
}
