/*
 * Sets up a side column of one person's unplanned tasks: the constructor hands the base class its
 * selection and labels, and emptyText supplies the line for an empty list.
 */
import { i18n } from '../../../shared/i18n/current';
import type { ShellEntityManager } from '../app/contracts';
import { SideColumn } from '../overview/side_column';

/** The tasks of a person that stand in none of the zones. */
export class ViewUnscheduledColumn extends SideColumn {
  constructor(entityManager: ShellEntityManager, assignedUserId: string) {
    super({
      entityManager,
      assignedUserId,
      identifier: 'unscheduled',
      name: i18n.getSingular('Unscheduled'),
      right: 'task/update/zones',
      // Filters by the user given to the constructor, who need not be the one signed in.
      select: (tasks) => tasks.filterByUnzoned(assignedUserId),
      hasOrderChooser: true,
    });
  }

  protected emptyText(): string {
    return i18n.getSingular('Assigned tasks that are not planned yet will appear in this sidebar.');
  }
}
