import { i18n } from '../../shared/i18n/current';
import {
  type DefaultView,
  DefaultViews,
  projectDefaults,
  type ProjectFields,
  ProjectPermissionGroups,
  type ProjectType,
  ProjectTypes,
} from '../../shared/protocol/fields/project';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { ProjectRight } from '../../shared/protocol/rights';
import type { EntityStore } from '../collection/entities';
import { Board } from './board';
import { hasPermission } from './permissions/permissions';
import type { User } from './user';

/** The names by which the board's screen, addresses and user settings call the views. */
const localViewIds = { CANVAS: 'visual', WORKFLOW: 'column', GANTT: 'gantt' } as const;
export type DefaultViewId = (typeof localViewIds)[DefaultView];

/** How a person has the tasks of a board ordered: by hand or by due date. */
export type OrderTasksBy = 'custom' | 'date';

const isView = (value: string): value is DefaultView => Object.hasOwn(localViewIds, value);

function getTypeLabel(type: ProjectType): string {
  if (type === 'INBOX') return i18n.getSingular('Inbox');
  return type === 'NORMAL' ? i18n.getSingular('Task Board') : i18n.getSingular('Template');
}

/** What the tools over an open board ask of its screen. */
export interface ProjectEvents {
  'projectDisplayOptions:projectViewChange': [mode: string];
  'gantt:toggleShowUnscheduled': [isShown: boolean];
}

/** One task board. */
export class Project extends Board<ProjectFields, ProjectEvents> {
  static readonly Types = ProjectTypes;
  static readonly DefaultViews = DefaultViews;
  static readonly PermissionGroups = ProjectPermissionGroups;
  static readonly GetTypeLabel = getTypeLabel;

  /** Made on this client in this run: its figures need not be asked for. */
  createdByClient = false;

  protected readonly permissionPrefix = 'project';

  static convertDefaultViewEnumToLocalId(view: DefaultView): DefaultViewId {
    return localViewIds[view];
  }

  /** The list, the history and the completed tasks can't be a board's default view. */
  static convertDefaultViewLocalIdToEnum(localId: string): DefaultView | undefined {
    return Object.keys(localViewIds)
      .filter(isView)
      .find((view) => localViewIds[view] === localId);
  }

  constructor(attributes: Partial<EntityRecord<'PROJECT'>> = {}) {
    super('PROJECT', projectDefaults(), attributes);
  }

  protected get entity(): Project {
    return this;
  }

  getTypeLabel(): string {
    return getTypeLabel(this.get('type'));
  }

  isTypeNormal(): boolean {
    return this.get('type') === 'NORMAL';
  }

  /** The board for a person's tasks that are on no other board. */
  isTypeInbox(): boolean {
    return this.get('type') === 'INBOX';
  }

  isZuvoTemplate(): boolean {
    return this.get('type') === 'ZUVO_TEMPLATE';
  }

  /** Whether the signed-in user has the right. */
  checkPermission(permissionName: ProjectRight): boolean {
    return hasPermission(permissionName, this.get('permissions'));
  }

  shouldAutoUpdateDependantTaskDates(): boolean {
    return this.get('autoUpdateDependantTaskDates') === true;
  }

  getDefaultView(): DefaultView | null;
  getDefaultView(asLocalId: false): DefaultView | null;
  getDefaultView(asLocalId: true): DefaultViewId | null;
  getDefaultView(asLocalId = false): DefaultView | DefaultViewId | null {
    const view = this.get('defaultView');
    return view && asLocalId ? localViewIds[view] : view;
  }

  getOrderTasksBy({ user }: EntityStore): OrderTasksBy {
    return user?.getProjectSettings2(this.id)?.orderTasksBy ?? 'custom';
  }

  setOrderTasksBy(entityManager: EntityStore, order: OrderTasksBy): void {
    const { user } = entityManager;
    if (!user) return;
    const patches = new PatchBuilder().updateByKey('projectSettings2', this.id, 'orderTasksBy', order);
    entityManager.updateEntity({ entity: user, patches: patches.getPatches() });
  }

  /** Only ordinary boards have a chat that can wait for the user. */
  hasUnreadDiscussion(entityManager: EntityStore): boolean {
    return this.isTypeNormal() && this.hasUnreadMessages(entityManager);
  }

  protected lastOpenedAt(user: User): string | null | undefined {
    return user.getProjectSettings2(this.id)?.lastOpenedAt;
  }
}
