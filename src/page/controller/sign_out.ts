import { conf } from '../base/conf';
import { reportFailure } from '../base/error_reporting/error_reporting';
import type { Service } from '../sync/api/service';
import { DocStore } from '../sync/storage/doc_store';
import { generateClientId } from './registration';
import type { Session } from './session';

export interface SignOutOptions {
  service: Service;
  /** The run that has ended; it may never have got as far as loading anything. */
  session: Session;
  /** Nobody asked for this sign-out: what was not sent yet goes out after the person's next sign-in. */
  keepsUnsentMessages: boolean;
}

/** Leaves nothing of the signed-in person on this machine, except perhaps their unsent messages. */
export async function signOutLocally({ service, session, keepsUnsentMessages }: SignOutOptions): Promise<void> {
  const { entityManager, outboundMessageManager } = session;
  if (conf.supportOffline) {
    await writesEnded();
    console.log('CTRL: cleaning local stores');
    DocStore.setDbUpdateInProgress();
    try {
      await DocStore.clear();
      await new Promise<void>((resolve) => service.setAuthToken(null, resolve));
      // One that can't be opened must not keep the others from being emptied.
      await entityManager.setupDatabases().catch((error: unknown) => {
        reportFailure('A local store could not be opened', error);
      });
      await entityManager.emptyEntityDatabases();
      if (!keepsUnsentMessages && outboundMessageManager.user) await outboundMessageManager.emptyDatabase();
    } catch (error) {
      // The next person's first load empties the stores before anything is shown.
      reportFailure('The local stores could not be emptied', error);
    } finally {
      entityManager.closeDatabases();
      DocStore.unsetDbUpdateInProgress();
    }
  } else service.setAuthToken(null);
  await generateClientId(service);
}

/** Once no local write is in progress any more: a late one would bring back what is to be removed. */
export function writesEnded(): Promise<void> {
  return new Promise((resolve) => {
    if (DocStore.getDbUpdatesInProgress(resolve) === 0) resolve();
  });
}
