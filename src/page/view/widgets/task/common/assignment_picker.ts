/*
 * Draws a chip with the assignee of a task and a menu to choose another, ending in a switch for
 * assigning new tasks to oneself. It keeps no selection: a choice goes to `onSelect`, and the chip
 * shows it once the caller draws again with the new id. The switch saves a setting and also makes
 * a choice through the same callback.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import type { EntityStore } from '../../../../collection/entities';
import type { User } from '../../../../model/user';
import { drawFace } from '../../../avatar/face_template';
import { drawUnassignedFace } from '../../../avatar/unassigned_template';
import { writeSetting } from '../../../common/write_setting';
import { drawChoiceChip, markedLabel } from './choice_chip';

export interface AssignmentPicker {
  entityManager: EntityStore;
  assignedUserId: string | null;
  /** Asked at each opening. */
  getUsers: () => readonly User[];
  /** What the signed-in user is called. */
  selfLabel: string;
  isDisabled?: boolean;
  onSelect: (userId: string | null) => void;
}

export function drawAssignmentPicker(picker: AssignmentPicker): TemplateResult {
  const { entityManager, assignedUserId, selfLabel, isDisabled, onSelect } = picker;
  // No user means "Unassigned". The own label depends on object identity, so a copy of the
  // signed-in user would get its display name.
  const nameOf = (user: User | undefined): string =>
    user ? (user === entityManager.user ? selfLabel : user.getDisplayName()) : i18n.getSingular('Unassigned');
  const faceOf = (user: User | undefined): TemplateResult =>
    user ? drawFace(user, { size: 22, isDecorative: true }) : drawUnassignedFace({ size: 22 });
  const assignee = entityManager.getCollection('USER').get(assignedUserId);
  return drawChoiceChip({
    className: 'assignment-picker',
    label: i18n.getSingular('Assigned to'),
    text: nameOf(assignee),
    mark: faceOf(assignee),
    isDisabled,
    // The leading undefined is the entry for nobody, so two users give three entries. It is active
    // when no assignee was found, as both sides are then undefined.
    entries: () =>
      [undefined, ...picker.getUsers()].map((user) => ({
        label: markedLabel(faceOf(user), nameOf(user)),
        isActive: user === assignee,
        run: () => onSelect(user?.id ?? null),
      })),
    footer: () => makeAlwaysAssign(picker),
  });
}

/** An entry of the menu that leaves it open. */
function makeAlwaysAssign({ entityManager, onSelect }: AssignmentPicker): HTMLElement {
  // A rendering root of its own, so the switch can redraw without the chip or the rest of the
  // menu.
  const el = document.createElement('footer');
  el.role = 'group';
  // Each drawing reads the setting anew and binds a `toggle` to that value. Without the redraw
  // after a click, the next one would write the same value again.
  const draw = (): void => {
    const isOn = entityManager.user?.getSetting('alwaysAssignUserToTask') === true;
    const toggle = (): void => {
      writeSetting(entityManager, 'alwaysAssignUserToTask', !isOn);
      // Switching on selects the signed-in user; switching off selects nobody, whoever was
      // assigned before.
      onSelect(isOn ? null : (entityManager.user?.id ?? null));
      draw();
    };
    // The checkbox is inert and only displays the state, so clicks reach the row. A div does not
    // react to Enter by itself, hence the key handler.
    render(
      html`<div
        class="menu-item"
        role="menuitemcheckbox"
        tabindex="-1"
        aria-checked=${isOn}
        @click=${toggle}
        @keydown=${({ key }: KeyboardEvent) => key === 'Enter' && toggle()}
      >
        <input
          type="checkbox"
          class="check"
          inert
          ?checked=${isOn}
        />${i18n.getSingular('Always assign new tasks to me')}
      </div>`,
      el,
    );
  };
  draw();
  return el;
}
