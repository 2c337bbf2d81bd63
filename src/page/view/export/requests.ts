import { i18n } from '../../../shared/i18n/current';
import type { ExportAnswer, ExportFile, RequestOf } from '../../../shared/protocol/routes';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import type { ApiResult } from '../../sync/service_types';
import { uploadFile } from '../../sync/upload/stored_file';
import type { ShellEntityManager } from '../app/contracts';

export type ExportCall = `export${'CSV' | 'PDF' | 'Image' | 'WebappRenderer' | 'Doc' | 'PPT' | 'ProjectBoard'}`;

const longestSyncWaitMs = 5000;

/** The service exports what it holds: what was changed a moment ago has to be there first. Offline it won't get there. */
async function whenSent(entityManager: ShellEntityManager): Promise<'offline' | undefined> {
  const outbound = entityManager.getOutboundMessageManager();
  const isSent = (): boolean => !outbound.countUnsentMessages(entityManager.user?.id ?? '');
  if (isSent()) return undefined;
  if (!outbound.isRunning()) return 'offline';
  return new Promise((resolve) => {
    const end = (outcome?: 'offline'): void => {
      clearTimeout(timer);
      Events.off(undefined, undefined, end);
      resolve(outcome);
    };
    const timer = setTimeout(() => end(), longestSyncWaitMs);
    Events.on('app:network', (state) => state === 'offline' && end(state), end);
    Events.on('outbound_message_manager/sync:end', () => isSent() && end(), end);
  });
}

function refusalText({ status, body }: ApiResult): string {
  if (status === 0) return i18n.getSingular('Unable to prepare export. Please check you are online.');
  if (status === 403) return i18n.getSingular("You don't have the permission to export this board.");
  return body?.error?.code === 'NOTHING_TO_EXPORT'
    ? i18n.getSingular('The selected elements hold no words or files to export.')
    : i18n.getSingular('The export could not be started. Please try again.');
}

/** Asks for an export, which the panel of the jobs then follows. Tells a refusal, and answers whether there is a job. */
export async function requestExport<N extends ExportCall>(
  entityManager: ShellEntityManager,
  name: N,
  request: RequestOf<N>,
): Promise<boolean> {
  if ((await whenSent(entityManager)) === 'offline') {
    Alert.error(refusalText({ status: 0 }));
    return false;
  }
  const result = await new Promise<ApiResult<ExportAnswer>>((done) => {
    entityManager.getAPI().call<ExportCall>(name, { request, skipDefaultErrorHandling: true, done });
  });
  const exportJobId = result.status === 200 ? result.body?.exportJobId : undefined;
  if (exportJobId) {
    entityManager.markExportJobAsStartedLocally(exportJobId);
    Events.trigger('exportJob:started', exportJobId);
  } else if (result.status !== 401) Alert.error(refusalText(result));
  return Boolean(exportJobId);
}

/** Stores a page for the service to draw. Tells a failure, and answers nothing then. */
export async function uploadPage(
  entityManager: ShellEntityManager,
  page: Blob,
  name: string,
  type?: string,
): Promise<ExportFile | undefined> {
  const file = await uploadFile(entityManager.getAPI(), page, name, type);
  // The client of the service has told of a file that is too large.
  if (file === 'failed') Alert.error(refusalText({ status: 0 }));
  return typeof file === 'string' ? undefined : file;
}
