import type { PaperItem } from '../../model/paper_item';
import { deleteAtOnce } from './edit/deleting';
import { showBreadcrumbs } from './fast_capture_breadcrumbs';
import { MindMap } from './mindmap';

/** A map for getting thoughts down quickly: a tree that grows to the right only, with nothing around it and nothing to arrange. */
export class FastCaptureView extends MindMap {
  protected override start(): void {
    this.el.classList.add('fast-capture');
    super.start();
    showBreadcrumbs(this);
    delete this.commands.addFloatingIdea;
    this.provide({ deleteBranch: (item) => deleteAtOnce(this, item, item.getParentModel(this.entityManager)) });
  }

  /** An exported branch has no line to its parent. */
  override drawForExport(items: readonly PaperItem[] | undefined): void {
    super.drawForExport(items);
    if (items?.[0]) this.scene.setState(items[0], { edgeOpacity: 0 });
  }
}
