import { i18n } from '../../../../../shared/i18n/current';
import type { MemberInvite } from '../../../../../shared/protocol/message';
import { Alert } from '../../../../base/alert/alert';
import { conf } from '../../../../base/conf';
import { settle } from '../../../../base/halvoran/settle';
import { shorten } from '../../../../base/text/clip';
import { increment, track } from '../../../../base/tracking/tracking';
import type { User } from '../../../../model/user';
import { addressUser, tellNotAdded, toMemberInvite } from '../../../members/invites';
import type { Layout, TaskContext } from '../../context';

/** Everybody who may be given the task, whether they have it or not. */
export function findPotentialAssignees(context: TaskContext): User[] {
  const { board, entityManager, userId } = context;
  const contactIds = entityManager.user?.getCurrentContacts().map((contact) => contact.userId) ?? [];
  return context.findUsers(board?.getSortedMemberUserIds() ?? [...new Set([userId, ...contactIds])]);
}

export const findByAddress = (users: readonly User[], address: string): User | undefined =>
  users.find((user) => user.get('email')?.toLowerCase() === address.toLowerCase());

export const mayInvite = ({ board }: TaskContext): boolean =>
  board?.checkPermission('project/update/members/add') ?? true;

function inviteOf(context: TaskContext, email: string, layout: Layout): MemberInvite {
  const known = layout === 'panel' ? context.entityManager.getCollection('USER').getByEmail(email) : undefined;
  const invite = toMemberInvite({ user: known ?? addressUser(email), role: 'DEFAULT' });
  return layout === 'panel' ? invite : { ...invite, fullname: email };
}

/** Has the service add people to the task's board, or without one to the contacts, and assign them. A failure is told. */
export function inviteAndAssign(context: TaskContext, emails: string[], layout: Layout, onFailure: () => void): void {
  const { entityManager, board, task } = context;
  const count = emails.length;
  const processedCallback = ({ status }: { status: number }): void => {
    if (status >= 200 && status < 300) return;
    onFailure();
    tellNotAdded(emails);
  };
  const assignToTaskId = task.id;
  if (board) {
    const data = {
      projectId: board.id,
      members: emails.map((email) => inviteOf(context, email, layout)),
      assignToTaskId,
    };
    entityManager.queueCustomMessage({ messageType: 'ADD_PROJECT_MEMBERS', data, processedCallback });
    board.updateLocalLastUpdatedValues(entityManager);
    track('project invite members', { count, duringProjectCreation: false });
    increment('#project invited members', count);
    return;
  }
  if (layout === 'panel')
    entityManager.queueCustomMessage({
      messageType: 'ADD_CONTACTS',
      data: { emails, assignToTaskId },
      processedCallback,
    });
  else entityManager.getAPI().addUserContacts({ contactEmails: emails, assignToTaskId }, processedCallback);
  track('invite contact', { count });
}

/** Those who can have the task get it as they are; inviting a member anew would give them the ordinary role. */
export function assignAddresses(
  context: TaskContext,
  addresses: readonly string[],
  invite: (emails: string[]) => void,
): void {
  const { task, entityManager, board } = context;
  const maxEmails = conf.MAX_ALLOWED_PASTED_EMAILS;
  if (addresses.length > maxEmails) {
    const values = { maxEmails, numEmails: addresses.length };
    return Alert.warn(
      i18n.getSingular(
        'You cannot add more than {{maxEmails}} emails in one go. You are trying to add {{numEmails}} emails',
        values,
      ),
    );
  }
  const people = findPotentialAssignees(context);
  const knownIds = addresses.flatMap((address) => findByAddress(people, address)?.id ?? []);
  const strangers = addresses.filter((address) => !findByAddress(people, address));
  const assign = (): void => {
    if (knownIds.length) settle(() => task.addAssignees(entityManager, knownIds));
    if (strangers.length) invite(strangers);
  };
  if (!board || !strangers.length) return assign();
  if (!mayInvite(context)) {
    return Alert.warn(
      i18n.getSingular("You don't have permission to add people to this Task Board: {{emails}}", {
        emails: strangers.join(', '),
      }),
    );
  }
  Alert.confirm(
    i18n.getSingular(
      'You are going to assign people to this task who are not members of the project {{projectName}}. If you continue, these people will be added to the project and will be able to access all tasks on this project. The following people will be added to the project: {{emailsToAdd}}',
      { projectName: shorten(board.getName()), emailsToAdd: strangers.join(', ') },
    ),
    (isConfirmed) => isConfirmed && context.board === board && assign(),
  );
}
