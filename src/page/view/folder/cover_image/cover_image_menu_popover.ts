import { i18n } from '../../../../shared/i18n/current';
import { openMenu } from '../../../kit/menu';
import { openPopover } from '../../../kit/popover';
import type { Folder } from '../../../model/folder';
import type { ShellEntityManager } from '../../app/contracts';
import { CoverImageChooserPopover } from './cover_image_chooser_popover';

/** What a press on the cover of a folder opens: the chooser, or for one that has a cover, the choice to change or remove it. */
export function openCoverImagePopover(entityManager: ShellEntityManager, folder: Folder, anchor: Element): void {
  if (!folder.hasCoverImage()) return openChooser(entityManager, folder, anchor);
  openMenu(anchor, [
    {
      label: i18n.getSingular('Change Cover Image'),
      icon: 'image',
      className: 'change-cover-image',
      run: () => openChooser(entityManager, folder, anchor),
    },
    {
      label: i18n.getSingular('Remove Cover Image'),
      icon: 'delete',
      className: 'remove-cover-image',
      run: () => folder.setCoverImage(entityManager, null),
    },
  ]);
}

function openChooser(entityManager: ShellEntityManager, model: Folder, anchor: Element): void {
  const chooser = new CoverImageChooserPopover({ entityManager, model }).render();
  const label = i18n.getSingular('Set Cover Image');
  const popup = openPopover(chooser.el, { anchor, label, placement: 'bottom-start', onClose: () => chooser.remove() });
  if (popup) chooser.on('view:closed', popup.close);
  else chooser.remove();
}
