import type { User } from '../../model/user';
import type { Invitee, Role } from './invites';

/** One person may come as a contact and as an address. Guests have no address. */
export const personKey = (user: User): string => user.get('email').toLowerCase() || user.id;

/** The people who are about to be added somewhere, each once, in the order in which they were chosen. */
export class PendingPeople {
  readonly #users = new Map<string, User>();
  /** Also of those who were taken off the list: they may come back. */
  readonly #roles = new Map<string, Role>();

  constructor(
    private readonly defaultRole: Role = 'DEFAULT',
    /** Who is there already. */
    private readonly getPresent: () => readonly User[] = () => [],
  ) {}

  /** Without those who have become members meanwhile. */
  get users(): User[] {
    const present = new Set(this.getPresent().map(personKey));
    return [...this.#users].flatMap(([key, user]) => (present.has(key) ? [] : user));
  }

  get invitees(): Invitee[] {
    return this.users.map((user) => ({ user, role: this.roleOf(user) }));
  }

  add(...users: readonly User[]): void {
    const present = new Set(this.getPresent().map(personKey));
    for (const user of users) {
      const key = personKey(user);
      if (!present.has(key) && !this.#users.has(key)) this.#users.set(key, user);
    }
  }

  remove(user: User): void {
    this.#users.delete(personKey(user));
  }

  roleOf(user: User): Role {
    return this.#roles.get(personKey(user)) ?? this.defaultRole;
  }

  setRole(user: User, role: Role): void {
    this.#roles.set(personKey(user), role);
  }
}
