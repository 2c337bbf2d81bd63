import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { InlineEdit } from '../../kit/inline_edit';
import { getOwnerPermissions } from '../../model/permissions/permissions';
import type { Project } from '../../model/project';
import type { ContentView, ScreenEvents } from './contracts';

interface Row {
  el: HTMLElement;
  name: InlineEdit;
}

/** The task boards by name, each name edited where it stands. */
export class BoardList extends View<ScreenEvents> implements ContentView {
  readonly #entityManager: EntityStore;
  readonly #list = document.createElement('ul');
  readonly #rows = new Map<string, Row>();

  constructor(entityManager: EntityStore) {
    super();
    this.#entityManager = entityManager;
    this.el.className = 'board-list';
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', () => this.render());
    if (entityManager.user) this.listenTo(entityManager.user, 'change:fullname', () => this.requestRender());
    this.own(() => this.#rows.forEach(({ name }) => name.destroy()));
  }

  override render(): this {
    this.#drawRows();
    return super.render();
  }

  protected override template(): TemplateResult {
    return html`<header>
        <h1>${greet(this.#entityManager.user?.getFirstName())}</h1>
        <button type="button" class="btn btn-primary" @click=${() => this.#addBoard()}>
          <i class="icon-plus"></i>${i18n.getSingular('New board')}
        </button>
      </header>
      ${this.#rows.size ? this.#list : drawEmpty()}`;
  }

  #addBoard(): void {
    const { user } = this.#entityManager;
    const permissions = getOwnerPermissions(user, 'PROJECT', {});
    const { id } = this.#entityManager.addEntity({
      entityType: 'PROJECT',
      attributes: { name: i18n.getSingular('New board'), permissions, ...(user && { createdBy: user.id }) },
    });
    this.#rows.get(id)?.name.open();
  }

  #drawRows(): void {
    const boards = this.#entityManager
      .getCollection('PROJECT')
      .models.filter(({ attributes }) => attributes.type === 'NORMAL' && !attributes.archived);
    const ids = new Set(boards.map(({ id }) => id));
    for (const [id, { el, name }] of this.#rows) {
      if (ids.has(id)) continue;
      name.destroy();
      el.remove();
      this.#rows.delete(id);
    }
    for (const board of boards) {
      const row = this.#rows.get(board.id);
      if (row) row.name.setValue(board.get('name'));
      else this.#addRow(board);
    }
  }

  #addRow(board: Project): void {
    const el = document.createElement('li');
    const kind = Object.assign(document.createElement('span'), { className: 'kind hue-10' });
    kind.append(Object.assign(document.createElement('i'), { className: 'icon-task-board' }));
    const place = Object.assign(document.createElement('span'), { className: 'name' });
    el.append(kind, place);
    this.#list.append(el);
    const label = i18n.getSingular('Name');
    const placeholder = i18n.getSingular('Untitled');
    const name = new InlineEdit(place, { value: board.get('name'), placeholder, label, opensOnClick: true });
    name.on('save', (text) => {
      const patches = new PatchBuilder().update('name', text).getPatches();
      this.#entityManager.updateEntity({ entity: board, patches });
    });
    this.#rows.set(board.id, { el, name });
  }
}

function greet(name: string | undefined): string {
  if (!name) return i18n.getSingular('Your boards');
  const hour = new Date().getHours();
  if (hour < 5 || hour >= 18) return i18n.getSingular('Good evening, {{name}}', { name });
  return hour < 12
    ? i18n.getSingular('Good morning, {{name}}', { name })
    : i18n.getSingular('Good afternoon, {{name}}', { name });
}

const drawEmpty = (): TemplateResult =>
  html`<div class="empty">
    <img src=${new URL('../../assets/art/tile-workflow.svg', import.meta.url).href} alt="" />
    <h2>${i18n.getSingular('Room for your first plan')}</h2>
    <p>${i18n.getSingular('A task board holds what you want to get done, alone or with others.')}</p>
  </div>`;
