import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { pastedFiles } from '../../../base/clipboard/util';
import { Events } from '../../../base/halvoran/events';
import { openDialog } from '../../../base/overlay/dialog';
import { prettyJoin } from '../../../base/text/util';
import type { PaperItem } from '../../../model/paper_item';
import { mayChangeFiles } from '../../attachment/rights';
import { EntityFiles } from '../../entity/attachments/files';
import { EditCitation } from '../../widgets/edit_citation';
import { pastedOn } from '../edit/clipboard';
import { isIdea } from '../menus/item_entries';
import type { PaperView } from '../paper';
import { showUpload } from './picture_actions';

/** Files for an item that come from the clipboard, and its citations. */
export function offerFiles(map: PaperView): void {
  const { entityManager } = map;
  const followed = new WeakSet<EntityFiles>();
  const attachFiles = (item: PaperItem, added: readonly File[]): void => {
    if (!mayChangeFiles(entityManager, item, 'attachments/add', true)) return;
    const files = EntityFiles.of(entityManager, item);
    if (!followed.has(files)) {
      followed.add(files);
      map.listenTo(files, 'progress', () => showUpload(map, files.progress));
    }
    map.listenToOnce(files, 'stored', () => map.after(0, () => map.commands.showMarkPopover?.(item, 'attachment')));
    map.commands.stopEditing?.();
    files.addFiles(added);
  };

  map.listenToDom(document, 'paste', (event) => {
    const files = pastedFiles(pastedOn(map, event));
    if (!files.length) return;
    event.preventDefault();
    const [item, another] = map.getSelectionModels();
    if (item && !another && isIdea(item)) return attachFiles(item, files);
    const left = item ? files : (map.commands.addPictures?.(files) ?? files);
    const names = prettyJoin(left.map(({ name }) => name));
    if (names) Alert.warn(i18n.getSingular('Select one branch to attach {{names}} to it.', { names }));
  });

  map.listenTo(Events, 'paper:handleEditCitationButtonClick', (attachmentId) => {
    // A popover lists the files of items that are not selected.
    const items = [...map.getSelectionModels(), ...map.paperItems.filterByPaperId(map.model.id)];
    const model = items.find((item) => item.getAttachment(attachmentId));
    map.hidePopovers();
    if (model) void openDialog(new EditCitation({ entityManager, model }, attachmentId));
  });
}
