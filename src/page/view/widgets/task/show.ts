/*
 * Fills a page with live specimens of the widgets for creating, dating, planning and moving a
 * task, all working on sample data in a memory store. show() builds the store through fill(),
 * hangs the views on a single owner and renders them into the given place. Widgets that float are
 * made on a click and appended to the body instead. The function it returns removes the owner, and
 * the caller should run it when the page goes.
 */
import dayjs from 'dayjs';
import { html, render } from 'lit-html';
import { defaultPermissions } from '../../../../shared/derive/permissions';
import { Statuses } from '../../../../shared/protocol/fields/task';
import { View } from '../../../base/halvoran/view';
import { MemoryStore } from '../../../collection/memory_store';
import { openPopup } from '../../../kit/popover';
import { specimen, specimens } from '../../../kit/show/specimen';
import { DateRangePickerPopover } from '../date_range_picker_popover';
import { DateReminders } from '../date_reminders';
import { DateTimePicker, type DateTimePickerOptions, taskDateOptions } from '../date_time_picker';
import { ProjectsPopover } from '../projects_popover';
import { ActionZoneDropdownContent } from './action_zone_dropdown_content';
import { ActionZonePickerButton } from './action_zone_picker_button';
import { ConditionalCreateForm } from './conditional_create_form';
import { CreateForm } from './create_form';
import { drawZoneButtons } from './planner_picker_template';
import { drawSayCongratsOld } from './say_congrats_button_old_template';
import { drawStatusFace } from './status_picker_button_template';

export function show(place: HTMLElement): () => void {
  const owner = new View();
  const entityManager = new MemoryStore({ _id: 'ann', fullname: 'Ann Berg' });
  const task = fill(entityManager);
  // The counter gives each view a name of its own under the owner: view-1, view-2 and so on.
  let count = 0;
  const shown = (view: View): HTMLElement => owner.addView(`view-${++count}`, view).render().el;
  // Takes a maker and returns a click handler for it. Both buttons below use the one slot called
  // float, so opening the second popover replaces the first. Once a popover closes itself, the
  // slot is emptied.
  const float =
    (make: (anchor: Element) => View) =>
    ({ currentTarget }: Event) => {
      // currentTarget may be null or something other than an element, and the popovers need an
      // element to stand at.
      if (!(currentTarget instanceof Element)) return;
      const view = owner.replaceView('float', make(currentTarget));
      view.on('view:closed', () => owner.removeView('float'));
      document.body.append(view.render().el);
    };
  const picker = (options: Partial<DateTimePickerOptions>): HTMLElement => {
    const view = new DateTimePicker({ entityManager, showLabel: true, showDeleteCross: true, ...options });
    // The picker reports a change and is then told the new value, as a real owner would do. No
    // task is touched, so a date chosen here lives only in the view.
    view.on('event:datetimepicker-change', ({ date, hasTime, repeats }) => view.update({ date, hasTime, repeats }));
    return shown(view);
  };
  const zoneButton = shown(new ActionZonePickerButton({ entityManager, model: task, canEdit: true }));
  owner.listenToDom(zoneButton, 'click', () => {
    // The list is made anew for each click, under a fixed name, so an earlier one is replaced
    // rather than piled up.
    const list = owner.replaceView('zones', new ActionZoneDropdownContent({ entityManager, task })).render();
    const { close } = openPopup(list.el, { anchor: zoneButton });
    // Choosing a zone and closing the view both have to close the popup around the list.
    list.on('event:zone-set', close).on('view:closed', close);
  });
  // The reminder picker gets this element as its container, and the template places it right
  // behind the picker. That is why the second panel stands in the page while the first floats.
  const containerEl = document.createElement('div');
  const attributes = { projectId: 'garden', groupId: 'shelves' };
  const reminder = { reminder: true, timeRequired: true, showNotes: true, minDate: dayjs(), containerEl };

  render(
    specimens(
      specimen('A task in a list', 6, shown(new CreateForm({ entityManager, attributes }))),
      specimen(
        'One choice decides on the next',
        6,
        shown(new ConditionalCreateForm({ entityManager, allowAddingProjectless: true })),
      ),
      specimen(
        'Dates',
        6,
        html`${picker({ label: 'Due', ...taskDateOptions(task.attributes, 'dueAt') })}
        ${picker({ ...reminder, button: { label: 'Add a Reminder' }, saveLabel: 'Set Reminder' })}${containerEl}`,
        'The first panel floats, the second stands in its place.',
      ),
      specimen(
        'Reminders before a date',
        6,
        shown(new DateReminders({ entityManager, entity: task, type: 'TASK_DUE', addControl: 'text' })),
      ),
      specimen(
        'A range, and where a task goes',
        6,
        html`<p>
          <button
            class="btn"
            @click=${float((triggerEl) => new DateRangePickerPopover({ triggerEl, showEndDateAfterStartDateClick: true }))}
          >
            Choose a range
          </button>
          <button
            class="btn"
            @click=${float((targetEl) => new ProjectsPopover({ entityManager, model: task, targetEl }))}
          >
            Move the task
          </button>
        </p>`,
      ),
      specimen(
        'Zone and status',
        6,
        html`<p>${zoneButton}</p>
          <div>
            ${drawZoneButtons({ selectedZone: 'NEXT', canEdit: true, allowUnplan: true, onPick: (zone) => task.updateZone(entityManager, zone) })}
          </div>
          <p>
            ${Object.values(Statuses).map((status) => html`<span class="btn small">${drawStatusFace({ status, showCaret: false })}</span> `)}
          </p>
          ${drawSayCongratsOld(html`<i class="icon-heart"></i>`, ['Ben Okafor', 'Noor Haddad', 'Aiko Tanaka'])}`,
      ),
    ),
    place,
  );
  return () => owner.remove();
}

/**
 * Puts the sample data into the store and returns the task, which the specimens share. The ids tie
 * the entries together: garden and shelves are also used by the create form above.
 */
function fill(store: MemoryStore) {
  const member = { _id: 'member', userId: 'ann', permissionGroup: 'ADMIN', addedBy: 'ann', addedAt: '' } as const;
  const board = { type: 'NORMAL' as const, members: [member], permissions: defaultPermissions().normalProject };
  store.put('PROJECT', { ...board, _id: 'garden', name: 'Garden library' });
  store.put('PROJECT', { ...board, _id: 'fair', name: 'Summer fair' });
  // The permissions stand after the spread and so replace the normal ones, which gives the
  // choosers a board that refuses.
  store.put('PROJECT', {
    ...board,
    _id: 'council',
    name: 'Council (read only)',
    permissions: { project: { value: 'NO' } },
  });
  store.put('GROUP', { _id: 'shelves', projectId: 'garden', name: 'Shelves', style: 'STYLE_7', listPosition: 1 });
  store.put('GROUP', {
    _id: 'money',
    projectId: 'garden',
    name: 'Permit and money',
    style: 'STYLE_2',
    listPosition: 2,
  });
  // It brings no style of its own and sits below money, so the sample has a category on a second
  // level.
  store.put('GROUP', { _id: 'insurance', projectId: 'garden', name: 'Insurance', parentId: 'money' });
  // The local calendar day is written as midnight UTC. On 10 March an offset of -2 gives the 8th
  // and 3 gives the 13th, so the sample task has always begun and is not yet due.
  const day = (offset: number) => ({
    date: `${dayjs().add(offset, 'day').format('YYYY-MM-DD')}T00:00:00.000Z`,
    hasTime: false,
  });
  const before = { remindBeforeDuration: 1, remindBeforeType: 'DAYS', remindBeforeAtTime: '09:00' } as const;
  // entityId must equal the _id of the task stored next, or the list of reminders would not find
  // this one.
  store.put('DATE_REMINDER', { type: 'TASK_DUE', entityId: 'task', userId: 'ann', ...before });
  return store.put('TASK', { _id: 'task', projectId: 'garden', groupId: 'shelves', startAt: day(-2), dueAt: day(3) });
}
