import { html, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { EntityKind } from '../../../shared/protocol/kinds';
import type { EntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import type { Component } from '../../base/halvoran/view';
import type { AnyEntity } from '../../collection/entities';
import type { Service } from '../../sync/api/service';
import type { EntityManager } from '../../sync/entity_manager';
import type { DetailsView } from './contracts';
import { drawCloseButton } from '../common/dialog_parts';
import { BranchPanel } from '../paper_item/panel';
import { ElementPanel } from '../project_board_item/panel';

export interface SidebarProps {
  model: AnyEntity;
  entityManager: EntityManager<Service>;
  /** The tab that is asked for. */
  editorTabId: EntityTab | undefined;
  renderGoogleDrivePicker: (select: (files: unknown) => void) => void;
}

/** What a sidebar of one kind of entity draws in the frame. */
export interface SidebarPanel extends Component<SidebarProps> {
  readonly activeTab: EntityTab | undefined;
  /** Once its code is there. */
  readonly view: DetailsView | undefined;
}

/** The panel of each kind that has a sidebar. */
const panels: Partial<Record<EntityKind, new () => SidebarPanel>> = {
  PAPER_ITEM: BranchPanel,
  PROJECT_BOARD_ITEM: ElementPanel,
};

const titles: Partial<Record<EntityKind, () => string>> = {
  PAPER_ITEM: () => i18n.getSingular('Branch'),
  PROJECT_BOARD_ITEM: () => i18n.getSingular('Whiteboard Element'),
};

/** The frame at the right edge of maps and whiteboards, which holds the panel of the selected branch or element. */
export class Sidebar implements Component<SidebarProps> {
  readonly #container = document.createElement('aside');
  readonly #body = document.createElement('div');
  #panel: SidebarPanel | undefined;

  mount(container: HTMLElement, props: SidebarProps): void {
    this.#container.className = 'sidebar-container';
    this.#body.className = 'sidebar-body';
    render(this.#drawHead(props), this.#container);
    this.#container.append(this.#body);
    container.append(this.#container);
    const Panel = panels[props.model.getEntityType()];
    if (!Panel) return;
    this.#panel = new Panel();
    this.#panel.mount(this.#body, props);
  }

  get activeTab(): EntityTab | undefined {
    return this.#panel?.activeTab;
  }

  get view(): DetailsView | undefined {
    return this.#panel?.view;
  }

  update(props: SidebarProps): void {
    this.#panel?.update(props);
  }

  destroy(): void {
    this.#panel?.destroy();
    this.#container.remove();
  }

  #drawHead({ model }: SidebarProps): TemplateResult {
    return html`<header>
      <h2>${titles[model.getEntityType()]?.()}</h2>
      ${drawCloseButton(() => Events.trigger('newSidebar/hide', true))}
    </header>`;
  }
}
