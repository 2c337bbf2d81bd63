/*
 * Lists the templates of one kind or of all three as tiles, with a header for search and a New
 * button unless it is lite. It renders again when a collection settles, and each render finds the
 * templates afresh, filters them by the search text and draws what is left. A press on a tile goes
 * through #choose(), which checks the permission before it calls the callbacks. The search text
 * and the chosen template are the state kept here; the rest comes from the props and the store.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { ViewComponent } from '../../base/halvoran/component';
import { containsSubString } from '../../base/text/util';
import type { EntityStore } from '../../collection/entities';
import { drawFace } from '../avatar/face_template';
import { drawSearchField } from '../common/search_field';
import { drawTool } from '../common/tool_button';
import { drawBoardArt } from './board_art';
import { type AnyBoard, isSharedTemplate } from './kinds';
import { findTemplates, mayUseTemplate } from './templates';

export interface TemplateBoardsProps {
  entityManager: EntityStore;
  /** Absent: those of all kinds. */
  entityType?: BoardKind;
  title?: string;
  /** Small, and without a search. */
  lite?: boolean;
  showEditButtons?: boolean;
  onCreate?: (template: AnyBoard) => void;
  /** One of them stays chosen until it is pressed again. */
  onToggle?: (template: AnyBoard | undefined) => void;
  /**
   * 'SELECT' comes from pressing the tile, the other two actions from the tools beside it.
   */
  onSelect?: (template: AnyBoard, action: 'SELECT' | 'EDIT' | 'SETTINGS') => void;
  onClickNewEntity?: (anchor: HTMLElement) => void;
}

const allKinds = ['PAPER', 'PROJECT', 'PROJECT_BOARD'] as const;

/**
 * The caption wins; the description is used only when the caption comes out empty.
 */
const noteOf = (store: EntityStore, template: AnyBoard): string =>
  template.getCaptionFromXML(store) || template.getDescriptionFromXML(store);

/** The templates that the person can start from. */
export class TemplateBoards extends ViewComponent<TemplateBoardsProps> {
  #searchText = '';
  /**
   * Held as the model itself and compared by identity, so it marks a tile only while the store
   * hands out the same object.
   */
  #chosen: AnyBoard | undefined;

  get #kinds(): readonly BoardKind[] {
    const { entityType } = this.props;
    return entityType ? [entityType] : allKinds;
  }

  protected override start(): void {
    const { entityManager, lite } = this.props;
    this.el.className = lite ? 'template-boards lite' : 'template-boards';
    // Each listed kind has a collection of its own, so each is followed separately.
    for (const kind of this.#kinds)
      this.listenTo(entityManager.getCollection(kind), 'settled', () => this.requestRender());
  }

  #choose(template: AnyBoard): void {
    const { onCreate, onSelect, onToggle } = this.props;
    // The button of a refused template carries only aria-disabled and can still be pressed, so the
    // press has to be stopped here.
    if (!mayUseTemplate(template)) return;
    onCreate?.(template);
    onSelect?.(template, 'SELECT');
    // Without onToggle nothing stays chosen and no render is needed. With it, pressing A passes A,
    // pressing A again passes undefined, and pressing B while A is chosen passes B.
    if (!onToggle) return;
    this.#chosen = this.#chosen === template ? undefined : template;
    onToggle(this.#chosen);
    this.render();
  }

  #search(text: string): void {
    // Trimmed, so that typing only spaces counts as no search.
    this.#searchText = text.trim();
    this.render();
  }

  protected override template(): TemplateResult {
    const { entityManager, lite } = this.props;
    const all = this.#kinds.flatMap((kind) => findTemplates(entityManager, kind));
    // Name and note are joined into one string, so words from either of them find the template.
    const found = all.filter((one) =>
      containsSubString(`${one.getName()} ${noteOf(entityManager, one)}`, this.#searchText),
    );
    // Tells a search without a match from a store without templates. The text is shown only when
    // no tile is drawn.
    const none = all.length
      ? i18n.getSingular('No template has these words.')
      : i18n.getSingular('No templates yet. Any board can be saved as one in its settings.');
    // The header depends on all templates and not on those found; otherwise a search without a
    // match would take away the field needed to change it.
    return html`${lite ? nothing : this.#drawHeader(all.length > 0)}
      <ul class="template-tiles">
        ${found.map((template) => this.#drawTile(template))}
      </ul>
      ${found.length ? nothing : html`<p class="muted" role="status">${none}</p>`}`;
  }

  #drawHeader(hasSearch: boolean): TemplateResult {
    const { title = i18n.getSingular('Templates'), onClickNewEntity } = this.props;
    const prompt = i18n.getSingular('Search templates');
    // Passes on the button itself, so that the receiver has an element to anchor its menu to.
    const onNew = ({ currentTarget }: Event): void => {
      if (currentTarget instanceof HTMLElement) onClickNewEntity?.(currentTarget);
    };
    return html`<header>
      <h3>${title}</h3>
      ${hasSearch ? drawSearchField(prompt, (text) => this.#search(text)) : nothing}
      ${
        onClickNewEntity
          ? html`<button type="button" class="btn btn-primary new-entity" aria-haspopup="menu" @click=${onNew}>
              <i class="icon-plus"></i>${i18n.getSingular('New')}
            </button>`
          : nothing
      }
    </header>`;
  }

  /**
   * A template that may not be used is still drawn, greyed by its class and with the reason as its
   * title. The edit tools follow a separate test, isSharedTemplate(), and do not depend on that
   * permission.
   */
  #drawTile(template: AnyBoard): TemplateResult {
    const { entityManager, lite, showEditButtons, onToggle, onSelect } = this.props;
    const isUsable = mayUseTemplate(template);
    const isChosen = template === this.#chosen;
    // In a lite list this is false before any lookup, and a falsy owner draws no face.
    const owner =
      !lite && !template.isZuvoTemplate() && entityManager.getCollection('USER').get(template.attributes.ownerUserId);
    return html`<li>
      <button
        type="button"
        class=${classMap({ row: true, 'template-tile': true, selected: isChosen, disabled: !isUsable })}
        title=${isUsable ? nothing : i18n.getSingular('You do not have permission to use this template')}
        aria-disabled=${isUsable ? nothing : 'true'}
        aria-pressed=${onToggle ? isChosen : nothing}
        @click=${() => this.#choose(template)}
      >
        ${drawBoardArt(template)}
        <span class="main">
          <strong class="clip"><bdi>${template.getName()}</bdi></strong>
          ${lite ? nothing : html`<span class="small note"><bdi>${noteOf(this.props.entityManager, template)}</bdi></span>`}
        </span>
        ${owner ? drawFace(owner, { size: 24 }) : nothing}
      </button>
      ${
        showEditButtons && !isSharedTemplate(template, entityManager.user)
          ? [
              drawTool('edit', i18n.getSingular('Edit'), () => onSelect?.(template, 'EDIT')),
              drawTool('settings', i18n.getSingular('Template settings'), () => onSelect?.(template, 'SETTINGS')),
            ]
          : nothing
      }
    </li>`;
  }
}
