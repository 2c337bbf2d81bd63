import { i18n } from '../../../../shared/i18n/current';
import type { EntityStore } from '../../../collection/entities';
import type { Discussion } from '../../../model/discussion';
import type { User } from '../../../model/user';
import { signedInUser } from '../../common/signed_in';
import { addressUser } from '../../members/invites';

/** Who is to come into a chat and who is to leave it, until that is written. */
export class MemberDraft {
  picks: readonly User[] = [];
  readonly removals = new Set<string>();

  constructor(
    private readonly store: EntityStore,
    /** None for a new one. */
    private readonly chat: Discussion | undefined,
  ) {}

  get isChanged(): boolean {
    return this.picks.length > 0 || this.removals.size > 0;
  }

  /** Those who are in the chat and stay. */
  get members(): User[] {
    return this.chat?.getMemberUsers(this.store).filter(({ id }) => !this.removals.has(id)) ?? [];
  }

  isUserMember(userId: string): boolean {
    return this.picks.some(({ id }) => id === userId) || (this.#isInChat(userId) && !this.removals.has(userId));
  }

  canRemove(userId: string): boolean {
    if (!this.#isInChat(userId)) return true;
    const user = signedInUser(this.store);
    if (userId === user.id || userId === this.chat?.get('createdBy')) return false;
    return this.chat?.getParent(this.store)?.getMemberDeletePermission(userId, user) ?? true;
  }

  add(user: User): void {
    if (this.removals.delete(user.id) || user === this.store.user || this.isUserMember(user.id)) return;
    this.picks = [...this.picks, user];
  }

  /** An address that is known here stands for its person. */
  addByEmails(emails: readonly string[]): void {
    for (const email of emails.map((each) => each.toLowerCase())) {
      const known = this.store.getCollection('USER').getByEmail(email);
      if (!this.picks.some((pick) => pick.get('email') === email)) this.add(known ?? addressUser(email));
    }
  }

  remove(userId: string): void {
    if (this.#isInChat(userId)) this.removals.add(userId);
    this.picks = this.picks.filter(({ id }) => id !== userId);
  }

  /** What has happened elsewhere meanwhile is no longer to be done. */
  reconcile(): void {
    this.picks = this.picks.filter(({ id }) => !this.#isInChat(id));
    for (const id of this.removals) if (!this.#isInChat(id)) this.removals.delete(id);
  }

  #isInChat(userId: string): boolean {
    return this.chat?.isUserIdMember(this.store, userId) ?? false;
  }
}

/** What a chat without a name would be called. */
export function getPlaceholderChatName(names: readonly string[]): string {
  const [nameOne, nameTwo, nameThree] = names;
  if (!nameOne || !nameTwo) return nameOne ?? i18n.getSingular('New Chat');
  if (!nameThree) return i18n.getSingular('{{nameOne}} and {{nameTwo}}', { nameOne, nameTwo });
  if (names.length === 3)
    return i18n.getSingular('{{nameOne}}, {{nameTwo}} and {{nameThree}}', { nameOne, nameTwo, nameThree });
  return i18n.getPlural('{{nameOne}}, {{nameTwo}} and 1 other', '{{nameOne}}, {{nameTwo}} and {{count}} others', {
    nameOne,
    nameTwo,
    count: names.length - 2,
  });
}
