import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { InlineEdit } from '../../kit/inline_edit';
import type { Project } from '../../model/project';
import { getOwnerPermissions } from '../../model/permissions/permissions';
import type { Service } from '../../sync/api/service';
import type { EntityManager } from '../../sync/entity_manager';

/** The task boards by name, each name edited where it stands. */
export class BoardList extends View {
  readonly #entityManager: EntityManager<Service>;
  readonly #list = document.createElement('ul');
  readonly #names = new Map<string, InlineEdit>();

  constructor(entityManager: EntityManager<Service>) {
    super(document.createElement('main'));
    this.#entityManager = entityManager;
    this.el.className = 'board-list';
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', () => this.#drawNames());
    this.own(() => this.#names.forEach((name) => name.destroy()));
    this.#drawNames();
  }

  protected override template(): TemplateResult {
    return html`<header>
        <h1>${i18n.getSingular('Task Boards')}</h1>
        <button type="button" class="btn btn-primary" @click=${() => this.#addBoard()}>
          ${i18n.getSingular('New board')}
        </button>
        <button type="button" class="btn btn-quiet" @click=${() => Events.trigger('auth/logout')}>
          ${i18n.getSingular('Logout')}
        </button>
      </header>
      ${this.#list}`;
  }

  #addBoard(): void {
    const { user } = this.#entityManager;
    const permissions = getOwnerPermissions(user, 'PROJECT', {});
    const { id } = this.#entityManager.addEntity({
      entityType: 'PROJECT',
      attributes: { name: i18n.getSingular('New board'), permissions, ...(user && { createdBy: user.id }) },
    });
    this.#names.get(id)?.open();
  }

  #drawNames(): void {
    const boards = this.#entityManager
      .getCollection('PROJECT')
      .models.filter(({ attributes }) => attributes.type === 'NORMAL' && !attributes.archived);
    for (const [id, name] of this.#names) {
      if (boards.some((board) => board.id === id)) continue;
      name.destroy();
      name.el.remove();
      this.#names.delete(id);
    }
    for (const board of boards) {
      const name = this.#names.get(board.id);
      if (name) name.setValue(board.get('name'));
      else this.#addName(board);
    }
  }

  #addName(board: Project): void {
    const el = document.createElement('li');
    this.#list.append(el);
    const label = i18n.getSingular('Name');
    const name = new InlineEdit(el, { value: board.get('name'), label, opensOnClick: true });
    name.on('save', (text) => {
      const patches = new PatchBuilder().update('name', text).getPatches();
      this.#entityManager.updateEntity({ entity: board, patches });
    });
    this.#names.set(board.id, name);
  }
}
