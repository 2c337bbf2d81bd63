import type { TemplateResult } from 'lit-html';
import { UnscheduledZone } from '../../../../shared/protocol/fields/task';
import { settle } from '../../../base/halvoran/settle';
import type { TaskContext } from '../../task/context';
import { drawZoneButtons } from './planner_picker_template';

/** The zones of the signed-in person's planner. Planning a task makes one its assignee. Its host draws it again when the task changes. */
export function drawZonePicker(context: TaskContext): TemplateResult {
  const { task, entityManager, userId } = context;
  const selectedZone = task.getZones(userId)?.zone ?? UnscheduledZone;
  return drawZoneButtons({
    selectedZone,
    canEdit: context.can('task/update/zones'),
    allowUnplan: !context.isInbox && selectedZone !== UnscheduledZone,
    onPick: (zone) =>
      context.ask('task/update/zones') &&
      settle(() => {
        if (zone !== UnscheduledZone && !task.isUserAssigned(userId)) task.addAssignee(entityManager, userId);
        task.updateZone(entityManager, zone);
      }),
  });
}
