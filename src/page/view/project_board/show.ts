/*
 * Sets up the category picker of the task bar with a small in-memory store, as a specimen to look
 * at. The caller gets back a function that removes the picker again.
 */
import { render } from 'lit-html';
import { boardPermissions } from '../../../shared/derive/permissions';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { TaskBarCategoryPicker } from './task_bar_category_picker';

export function show(place: HTMLElement): () => void {
  const entityManager = new MemoryStore({ _id: 'ann', fullname: 'Ann Lee' });
  const board = { _id: 'garden', createdBy: 'ann', members: [] };
  entityManager.put('PROJECT', { ...board, permissions: boardPermissions('PROJECT', board, 'ann') });
  for (const [listPosition, name] of ['Shelves', 'Books', 'Opening day'].entries()) {
    entityManager.put('GROUP', { name, projectId: board._id, listPosition });
  }
  const model = entityManager.put('PAPER_ITEM', { type: 'node', paperId: 'map', text: 'Buy larch' });
  // There is no popup here, so closing just redraws the picker. It may name the picker before its
  // declaration because it runs only later.
  const closePopup = (): void => void picker.render();
  const picker = new TaskBarCategoryPicker({ entityManager, model, defaultProjectId: board._id, closePopup });
  render(specimens(specimen('Categories', 4, picker.render().el, 'The chosen one gets a task.')), place);
  return () => picker.remove();
}
