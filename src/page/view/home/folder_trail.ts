import type { TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { ancestorsOf, linkFolders } from '../folder/tree';
import { drawBreadcrumbs, folderItems } from '../header/breadcrumbs';

/** The header over an open folder: the way to it, through the folders that it lies in. */
export class FolderTrail extends View {
  constructor(
    private readonly entityManager: EntityStore,
    private readonly folderId = '',
  ) {
    super();
    this.el.className = 'header-trail';
    this.listenTo(entityManager.getCollection('FOLDER'), 'settled', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const { entityManager, folderId } = this;
    const folders = entityManager.getCollection('FOLDER');
    const way = ancestorsOf(linkFolders(entityManager).get(folderId)).toReversed();
    const label = folders.get(folderId)?.getName() ?? i18n.getSingular('Folder');
    return drawBreadcrumbs({ items: [...way.flatMap((id) => folderItems(folders.get(id))), { label }] });
  }
}
