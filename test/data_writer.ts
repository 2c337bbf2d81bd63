import { randomUUID } from 'node:crypto';
import { createPerson } from '../src/service/core/account';
import { Core, type Session } from '../src/service/core/core';
import { Accounts } from '../src/service/http/accounts';
import { openDataFolder } from '../src/service/storage/data_folder';
import type { EntityKind } from '../src/shared/protocol/kinds';
import type { Person } from './seat';

const messagesInOneRequest = 100;

/** Writes what people have into the service's data folder, as if their windows had sent it. That is faster than sending it. */
export class DataWriter {
  readonly #core: Core;

  private constructor(private readonly data: Awaited<ReturnType<typeof openDataFolder>>) {
    this.#core = new Core(data.storage, {
      now: () => new Date().toISOString(),
      newId: () => randomUUID(),
      report: () => undefined,
    });
  }

  static async open(folder: string): Promise<DataWriter> {
    return new DataWriter(await openDataFolder(folder));
  }

  close(): void {
    this.data.close();
  }

  /** An account that one can sign in to. */
  async signUp(person: Person): Promise<Session> {
    const { userId } = await new Accounts(this.#core).signUp(person, null, new AbortController().signal);
    return this.#join(userId);
  }

  /** Somebody who never signs in. */
  addPerson(person: { fullname: string; email: string }): Session {
    return this.#join(createPerson(this.#core, { ...person, signupStep: null }).userId);
  }

  send(session: Session, type: string, bodies: readonly object[]): void {
    for (let at = 0; at < bodies.length; at += messagesInOneRequest) {
      const messages = bodies
        .slice(at, at + messagesInOneRequest)
        .map((body) => ({ _id: randomUUID(), type, timestamp: new Date().toISOString(), data: body }));
      this.#core.sync(session, { messages });
    }
  }

  /** Answers the ids of what was made. */
  make(session: Session, type: EntityKind, records: readonly object[]): string[] {
    const all = records.map((record) => ({ _id: randomUUID(), createdAt: new Date().toISOString(), ...record }));
    this.send(
      session,
      'CREATE_ENTITY',
      all.map((attributes) => ({ type, attributes, version: 1 })),
    );
    return all.map(({ _id }) => _id);
  }

  /** Puts other records in the place of those that are stored, past all that looks at what comes in. */
  rewrite(change: (kind: EntityKind, record: Record<string, unknown>) => Record<string, unknown>): void {
    const { storage } = this.data;
    storage.transaction(() => {
      for (const { id, kind } of storage.listEntities(0, -1)) {
        const record = JSON.parse(storage.readEntity(id)?.text ?? '{}') as Record<string, unknown>;
        const text = JSON.stringify(change(kind, record));
        storage.writeEntity({ id, kind, text }, { isNew: false, added: [], removed: [] });
      }
    });
  }

  #join(userId: string): Session {
    const session = { userId, clientId: randomUUID() };
    this.#core.register(session);
    return session;
  }
}
