/*
 * Shows the canvas with a large sample board and no service behind it, together with a few tasks
 * drawn as list items and a choice of themes. The store is filled first, the views are then built
 * upon its models, and `draw` puts their elements into the page. Choosing a theme runs `draw`
 * again with the same elements.
 */
import { html, render } from 'lit-html';
import { boardPermissions } from '../../../shared/derive/permissions';
import type { Theme } from '../../../shared/protocol/fields/user';
import { View } from '../../base/halvoran/view';
import { MemoryStore } from '../../collection/memory_store';
import { segmented } from '../../kit/tabs';
import { User } from '../../model/user';
import { allThemes } from '../list/task_look';
import { GroupCanvas } from './group_canvas';
import { sampleBoard } from './test_board';
import { Task } from './task/column_task';

export function show(place: HTMLElement): () => void {
  const owner = new View();
  // Anything that asks for the API fails loudly here. The type `never` lets it stand in for
  // whatever `getAPI` has to return.
  const idle = (): never => {
    throw new Error('There is no service behind this page');
  };
  // The store gets what views ask of a full entity manager. Its storage remembers nothing: each
  // `get` gives null.
  const entityManager = Object.assign(new MemoryStore({ _id: 'ann', fullname: 'Ann Berg' }), {
    getStorage: () => ({ get: () => null, remove: () => {} }),
    getAPI: idle,
  });
  const member = { _id: 'member', userId: 'ann', permissionGroup: 'ADMIN', addedBy: 'ann', addedAt: '' } as const;
  const record = { _id: 'garden', type: 'NORMAL' as const, createdBy: 'ann', members: [member] };
  // The permissions are derived from the same record that is stored, for the user who is its
  // creator and its only member.
  const model = entityManager.put('PROJECT', { ...record, permissions: boardPermissions('PROJECT', record, 'ann') });
  // The heading in `draw` repeats these two numbers as text, so both places have to change
  // together.
  const sample = sampleBoard(model.id, 'ann', { groups: 60, tasks: 2000 });
  for (const group of sample.groups) entityManager.put('GROUP', group);
  const tasks = sample.tasks.map((task) => entityManager.put('TASK', task));
  // Rendered once, outside `draw`, so that drawing again reuses the elements. The inner `model` is
  // a task and hides the board of the same name.
  const glyphs = tasks
    .slice(0, 6)
    .map((model) => owner.addView(model.id, new Task({ entityManager, model })).render().el);
  const canvas = owner.addView('canvas', new GroupCanvas({ entityManager, model }));
  const themes = allThemes.map((id) => ({ id, label: User.GetThemeLabel(id) }));
  const draw = (theme: Theme): void => {
    entityManager.user?.set({ theme });
    render(
      html`<div class="canvas-stage-bar">
          <strong>2,000 tasks in 60 categories</strong>${segmented(themes, theme, draw)}
          <ul aria-label="Tasks as items of a list">
            ${glyphs}
          </ul>
        </div>
        ${canvas.el}`,
      place,
    );
  };
  place.className = 'canvas-stage';
  draw('DEFAULT');
  // Runs after `draw` has put the element of the canvas into `place`, and after the caller has
  // received the function that ends it all.
  owner.after(0, () => canvas.render());
  return () => owner.remove();
}
