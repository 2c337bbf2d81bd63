import type { PaperType } from '../../shared/protocol/fields/paper';
import type { Paper } from '../model/paper';
import type { User } from '../model/user';
import { CollectionBoard } from './board_queries';
import type { EntityStore } from './entities';

/** The lists of maps that home offers, by the look of the map. */
const views: Readonly<Record<string, (paper: Paper) => boolean>> = {
  all: () => true,
  mindmap: (paper) => !paper.isRadialTheme() && !paper.isFlowchartTheme() && !paper.isCaptureTheme(),
  radial: (paper) => paper.isRadialTheme(),
  flowchart: (paper) => paper.isFlowchartTheme(),
  capture: (paper) => paper.isCaptureTheme(),
};

/** All mind maps that the signed-in user can see. */
export class CollectionPaper extends CollectionBoard<Paper> {
  protected get kind() {
    return 'PAPER' as const;
  }

  /** The entity manager is named for the sake of the task boards' query of the same name. */
  filterByView(_entityManager: EntityStore, view: string): this {
    const isShown = Object.hasOwn(views, view) ? views[view] : undefined;
    return isShown ? this.filtered(isShown) : this.result([]);
  }

  getActivePapers(user: User): this {
    return this.getActive(user);
  }

  getRecentPapers(user: User): this {
    return this.getRecent(user);
  }

  getArchivedPapers(): this {
    return this.getArchived();
  }

  getSharedPapers(entityManager: EntityStore): this {
    return this.getShared(entityManager);
  }

  getTemplatePapers(entityManager: EntityStore, types?: readonly PaperType[]): this {
    return this.getTemplates(entityManager, types);
  }

  getArchivedTemplatePapers(entityManager: EntityStore, types?: readonly PaperType[]): this {
    return this.getTemplates(entityManager, types, true);
  }

  filterByIsUserMemberOrHasPublicPaper(user: User): this {
    return this.filterByIsUserMemberOrHasPublic(user);
  }
}
