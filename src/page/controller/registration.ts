import type { AnswerOf } from '../../shared/protocol/routes';
import { conf } from '../base/conf';
import { Common } from '../sync/api/common';
import type { Service } from '../sync/api/service';
import { DocStore } from '../sync/storage/doc_store';
import type { Registration } from './decide_start';
import type { Session } from './session';

/** Gives this installation a new identity at the service. */
export async function generateClientId(service: Service): Promise<void> {
  const clientId = crypto.randomUUID();
  console.log('CTRL: generateClientId', clientId);
  service.updateClientId(clientId);
  if (conf.supportOffline) await DocStore.set('clientId', clientId);
}

/** Makes this client known to the service, which gives it a channel of its own. */
export async function register(session: Session): Promise<Registration> {
  const result = await session.ask<AnswerOf<'register'>>((done) => session.service.api.register(done));
  const { channelId, sequenceNumber, error } = result.body ?? {};
  session.network.noteAnswer(result);
  console.log('CTRL: registerClientWithServer.finish', { status: result.status, sequenceNumber });
  if (result.status === 401) return { kind: 'unauthorised' };
  if (error?.code === Common.Errors.MIN_VERSION) return { kind: 'tooOld' };
  if (result.status === 200 && channelId && sequenceNumber !== undefined)
    return { kind: 'registered', channelId, sequenceNumber };
  // To be offline is no error.
  if (result.status) console.error('API Error: couldnt register client', { status: result.status, code: error?.code });
  return { kind: 'failed' };
}
