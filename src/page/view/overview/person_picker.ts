import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { EntityStore } from '../../collection/entities';
import { type MenuItem, openMenu } from '../../kit/menu';
import { anybody, nobody } from '../../model/task_reader';
import { drawFace } from '../avatar/face_template';
import { drawUnassignedFace } from '../avatar/unassigned_template';
import { peopleOnOffer } from './settings';

function nameOf(store: EntityStore, id: string): string {
  if (id === anybody) return i18n.getSingular('Anybody');
  if (id === nobody) return i18n.getSingular('Nobody');
  const name = store.getCollection('USER').get(id)?.getDisplayName() ?? '';
  return id === store.user?.id ? i18n.getSingular('{{name}} (Me)', { name }) : name;
}

function drawPerson(store: EntityStore, id: string): TemplateResult {
  const user = store.getCollection('USER').get(id);
  const sign = id === anybody ? html`<i class="icon-teams"></i>` : drawUnassignedFace({ size: 22 });
  return html`<span class="viewed-person"
    ><span class="label-avatar" aria-hidden="true"
      >${user ? drawFace(user, { size: 22, isDecorative: true }) : sign}</span
    ><bdi class="label-name clip">${nameOf(store, id)}</bdi></span
  >`;
}

/** The button that says whose tasks are shown, with the menu of the others. */
export function drawPersonPicker(store: EntityStore, selected: string, choose: (id: string) => void): TemplateResult {
  const entry = (id: string): MenuItem => ({
    label: drawPerson(store, id),
    isActive: id === selected,
    run: () => choose(id),
  });
  const label = i18n.getSingular('Show the tasks of');
  const open = ({ currentTarget: button }: Event): void => {
    if (!(button instanceof HTMLElement)) return;
    const people = peopleOnOffer(store).map(({ id }) => entry(id));
    openMenu(button, [entry(anybody), entry(nobody), 'divider', ...people], { label, placement: 'bottom-end' });
  };
  return html`<button
    type="button"
    class="btn btn-quiet view-tasks-for-user"
    aria-haspopup="menu"
    title=${label}
    @click=${open}
  >
    ${drawPerson(store, selected)}<i class="icon-chevron-down"></i>
  </button>`;
}
