/*
 * Gathers the tables and makers from which the shell builds what it shows, from the content types
 * to the progress strips. The single views are wrapped in functions, so none is built before the
 * shell calls its maker with the entity manager. As the shell relies on the `Parts` interface,
 * another set can take the place of this one.
 */
import { PeopleSidebar } from '../chat/sidebar';
import { PeopleSidebarToggle } from '../chat/sidebar_toggle';
import { ExportingProgress } from '../export/exporting_progress';
import { Filters } from '../filters/filters';
import { ImportingMindmapsProgress } from '../import/importing_mindmaps_progress';
import type { FilterBar, PeopleSidebarToggleView, PeopleSidebarView, ShellEntityManager } from './contracts';
import { type DetailsByKind, detailsByKind } from './details_views';
import { type DialogMakers, dialogs } from './dialogs';
import type { ProgressPanel } from './progress_panels';
import { type ContentType, contentTypes } from './screens';

type Make<V> = (options: { entityManager: ShellEntityManager }) => V;

/** All that fills the window. Tests put their own views in its place. */
export interface Parts {
  contentTypes: Readonly<Record<string, ContentType>>;
  details: DetailsByKind;
  dialogs: DialogMakers;
  filters: Make<FilterBar>;
  peopleSidebar: Make<PeopleSidebarView>;
  peopleSidebarToggle: Make<PeopleSidebarToggleView>;
  /** The strips that show running imports and exports. */
  importingProgress: Make<ProgressPanel>;
  exportingProgress: Make<ProgressPanel>;
}

/**
 * The annotation has the compiler check each view class against the contract that the shell uses,
 * so a class that no longer fits is reported here.
 */
export const parts: Parts = {
  filters: (options) => new Filters(options),
  peopleSidebar: (options) => new PeopleSidebar(options),
  peopleSidebarToggle: (options) => new PeopleSidebarToggle(options),
  importingProgress: (options) => new ImportingMindmapsProgress(options),
  exportingProgress: (options) => new ExportingProgress(options),
  contentTypes,
  details: detailsByKind,
  dialogs,
};
