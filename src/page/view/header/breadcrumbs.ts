import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { Folder } from '../../model/folder';
import { type BreadcrumbItem, drawBreadcrumbItem } from './breadcrumb_item';

export type { BreadcrumbItem } from './breadcrumb_item';

export interface BreadcrumbsOptions {
  items: readonly BreadcrumbItem[];
  showHome?: boolean | undefined;
  homeLabel?: string | undefined;
  /** For a second trail on the same screen. */
  name?: string;
}

/** The way from the home screen to what is on show, for hosts that draw a template. */
export function drawBreadcrumbs({ items, showHome = true, homeLabel, name }: BreadcrumbsOptions): TemplateResult {
  const home: BreadcrumbItem = {
    class: 'view-home',
    label: homeLabel ?? i18n.getSingular('Home'),
    isLink: true,
    onClickLabelCallback: () => Events.trigger('controller/load/view', 'all'),
  };
  const trail = showHome && (items.length || !conf.isBrindlewick) ? [home, ...items] : items;
  return html`<nav class="header-breadcrumbs" aria-label=${name ?? i18n.getSingular('Breadcrumbs')}>
    ${trail.map((item, at) => {
      const isLast = at === trail.length - 1;
      const separator = html`<i class="breadcrumb-separator" aria-hidden="true">/</i>`;
      return html`${drawBreadcrumbItem(item, isLast)}${isLast ? nothing : separator}`;
    })}
  </nav>`;
}

/** The same as a view of its own. It follows no model: its host makes another one. */
export class Breadcrumbs extends View {
  constructor(private readonly options: BreadcrumbsOptions) {
    super();
    this.el.className = 'header-trail';
  }

  protected override template(): TemplateResult {
    return drawBreadcrumbs(this.options);
  }
}

/** What stands before the name of a board: its folder, if it is in one. */
export function folderItems(folder: Folder | undefined): BreadcrumbItem[] {
  if (!folder) return [];
  const open = (): void => void Events.trigger('controller/load/view', 'folder', { folderId: folder.id });
  return [{ class: 'folder-name', label: folder.getName(), isLink: true, onClickLabelCallback: open }];
}
