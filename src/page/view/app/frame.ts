/*
 * Builds the fixed skeleton of the window inside a given element and returns its parts by name.
 * All elements are made first, then given their starting state and labels, then nested from the
 * inside out, and only the last step attaches them. Callers hold on to the returned record, while
 * other code can find the same elements by id.
 */
import { i18n } from '../../../shared/i18n/current';

export interface Regions {
  peopleSidebarToggle: HTMLElement;
  peopleSidebar: HTMLElement;
  menuSidebar: HTMLElement;
  header: HTMLElement;
  mainContentWrapper: HTMLElement;
  banner: HTMLElement;
  inactiveOwnerBanner: HTMLElement;
  importingProgress: HTMLElement;
  exportingProgress: HTMLElement;
  subHeader: HTMLElement;
  filters: HTMLElement;
  mainContent: HTMLElement;
  contentContainer: HTMLElement;
  contentWrapper: HTMLElement;
  content: HTMLElement;
  taskDetails: HTMLElement;
  sidebarMount: HTMLElement;
}

/** The fixed regions of the window. Screens of all features look for these ids. */
export function buildFrame(el: HTMLElement): Regions {
  const regions: Regions = {
    peopleSidebarToggle: region('people-sidebar-toggle'),
    peopleSidebar: region('people-sidebar', 'aside'),
    menuSidebar: region('menu-sidebar'),
    header: region('header', 'header'),
    mainContentWrapper: region('main-content-wrapper'),
    banner: region('banner'),
    inactiveOwnerBanner: region('inactive-owner-banner-wrapper'),
    importingProgress: region('importing-mindmaps-progress-wrapper'),
    exportingProgress: region('exporting-progress-wrapper'),
    subHeader: region('sub-header'),
    filters: region('filters'),
    mainContent: region('main-content'),
    contentContainer: region('content-container'),
    contentWrapper: region('content-wrapper'),
    content: region('content', 'main'),
    taskDetails: region('task-details', 'aside'),
    sidebarMount: region('sidebar-mount'),
  };
  const { peopleSidebarToggle, menuSidebar, importingProgress, exportingProgress, subHeader, filters } = regions;
  // These six start hidden, so whatever fills one has to show it as well.
  for (const closed of [peopleSidebarToggle, menuSidebar, importingProgress, exportingProgress, subHeader, filters]) {
    closed.hidden = true;
  }
  regions.peopleSidebar.ariaLabel = i18n.getSingular('People');
  regions.taskDetails.ariaLabel = i18n.getSingular('Details');
  // A plain div has no role, and a label on it may go unread; the aside elements above bring a
  // role with them.
  Object.assign(subHeader, { role: 'region', ariaLabel: i18n.getSingular('Tools') });
  Object.assign(filters, { role: 'region', ariaLabel: i18n.getSingular('Filter bar') });
  // Closing a panel gives the focus back to the screen. A press beside all fields of a panel gives it to the panel: keys that are pressed
  // nowhere belong to the screen.
  for (const name of ['content', 'peopleSidebar', 'menuSidebar', 'taskDetails', 'sidebarMount'] as const)
    regions[name].tabIndex = -1;

  const appWrapper = region('app-wrapper');
  regions.contentWrapper.append(regions.content);
  // The filters stand beside the content wrapper, not in it, so a margin put on the wrapper alone
  // leaves them at full width.
  regions.contentContainer.append(filters, regions.contentWrapper);
  regions.mainContent.append(regions.contentContainer, regions.taskDetails, regions.sidebarMount);
  // The order given here is also the order in which Tab and screen readers meet the parts.
  regions.mainContentWrapper.append(
    regions.banner,
    regions.inactiveOwnerBanner,
    importingProgress,
    exportingProgress,
    subHeader,
    regions.mainContent,
  );
  appWrapper.append(regions.header, regions.mainContentWrapper);
  el.classList.add('window');
  // Appends without clearing, so a second call on the same page would give every id twice.
  el.append(peopleSidebarToggle, regions.peopleSidebar, menuSidebar, appWrapper);
  return regions;
}

/**
 * Only creates the element; until the caller appends it, no search of the document by id finds it.
 */
function region(id: string, tag: 'div' | 'aside' | 'header' | 'main' = 'div'): HTMLElement {
  const element = document.createElement(tag);
  element.id = id;
  return element;
}
