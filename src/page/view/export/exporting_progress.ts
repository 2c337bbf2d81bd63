/*
 * Lists the export jobs with their progress and downloads finished files. Events of the EXPORT_JOB
 * collection go both to the base class, for the list, and to #save(). The bus event runs #save()
 * once more, because a job can be complete before this window knows it as its own. #downloads
 * carries the outcome of each file from #save() to rowsOf(), which makes the note of the row from
 * it.
 */
import { i18n } from '../../../shared/i18n/current';
import { isRecord } from '../../../shared/json';
import type { ExportJobItem } from '../../../shared/protocol/fields/export_job';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import type { ExportJob } from '../../model/export_job';
import type { ShellEntityManager } from '../app/contracts';
import { type JobRow, JobsPanel } from './jobs_panel';

/** The browser has taken the file long before. */
const releaseAfterMs = 60_000;

const keyOf = (job: ExportJob, item: ExportJobItem): string => `${job.id}/${item.exportJobItemId}`;

/** The last part of the path. */
function fileNameIn(url: string): string {
  // Without its query, /files/My%20a.png?until=1 ends in My%20a.png, which is decoded to My a.png.
  const name = url.split('?')[0]?.split('/').at(-1) ?? '';
  try {
    // A percent sign that begins no valid code, as in 50%.png, makes this throw, and the name is
    // then used as it stands.
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/**
 * Fetches the content first, because browsers ignore the download name on a link to another origin
 * but keep it for a blob of this page. A status other than 200 or a broken connection answers
 * false and never throws.
 */
async function download(url: string): Promise<boolean> {
  try {
    const response = await fetch(url);
    if (response.status !== 200) return false;
    const href = URL.createObjectURL(await response.blob());
    Object.assign(document.createElement('a'), { href, download: fileNameIn(url) }).click();
    // The click only starts the download. Releasing the address at once could take the content
    // away before the browser has read it.
    setTimeout(() => URL.revokeObjectURL(href), releaseAfterMs);
    return true;
  } catch {
    return false;
  }
}

/** Why it would fail again. */
function reasonOf({ error }: ExportJobItem): string | undefined {
  // The error comes without a fixed shape, so its code is read only from a record. Without a known
  // code there is no reason, and the row falls back on the note about the download.
  const code = isRecord(error) ? error['code'] : undefined;
  if (code === 'NOT_AVAILABLE') return i18n.getSingular('The service needs Chromium, Chrome or Edge for this');
  return code === 'TOO_LARGE' ? i18n.getSingular('This is too much for one file') : undefined;
}

/** The panel of the exports. It saves the files of those that were started in this window, each once. */
export class ExportingProgress extends JobsPanel<ExportJob> {
  /**
   * By job and item. An entry of whatever state keeps #save() from taking the item again, so a
   * failed download isn't repeated by later changes of the job.
   */
  readonly #downloads = new Map<string, 'saving' | 'saved' | 'failed'>();

  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    const jobs = entityManager.getCollection('EXPORT_JOB');
    super(entityManager, jobs.models, {
      progress: (inProgressItems, totalItems) =>
        i18n.getSingular('Exporting {{inProgressItems}} of {{totalItems}} Items', { inProgressItems, totalItems }),
      done: i18n.getSingular('Export complete'),
      failures: (count) => i18n.getPlural('1 Item failed to export', '{{count}} Items failed to export', { count }),
    });
    this.listenTo(jobs, 'add', (job) => this.onAdd(job));
    this.listenTo(jobs, 'remove', (job) => this.onRemove(job));
    this.listenTo(jobs, 'change', () => this.onChange());
    const save = (job: ExportJob): void => void this.#save(job);
    this.listenTo(jobs, 'add', save);
    this.listenTo(jobs, 'change', save);
    this.listenTo(Events, 'exportJob:started', (id) => void this.#save(jobs.get(id)));
  }

  protected rowsOf(job: ExportJob): JobRow[] {
    const notes = {
      saving: '',
      saved: i18n.getSingular('Saved to your downloads'),
      failed: i18n.getSingular('It could not be saved'),
    };
    return job.get('items').map((item) => ({
      status: item.status,
      hasFailed: Boolean(item.error),
      name: this.#nameOf(job, item),
      note: reasonOf(item) ?? notes[this.#downloads.get(keyOf(job, item)) ?? 'saving'],
      open: () => (job.get('type') === 'PROJECT_BOARD' ? this.#openBoard(item) : void this.#openFile(job, item)),
    }));
  }

  /**
   * A whiteboard goes by its present name in the collection, or by the general word if it isn't
   * there or has no name. The name of a CSV file comes with the result, so there is none before
   * that.
   */
  #nameOf(job: ExportJob, { data = {}, result }: ExportJobItem): string | undefined {
    if (data.exportProjectBoardId) {
      const whiteboard = this.entityManager.getCollection('PROJECT_BOARD').get(data.exportProjectBoardId);
      return whiteboard?.get('name') || i18n.getSingular('Whiteboard');
    }
    if (job.get('type') === 'CSV_FILE') return result?.fileName;
    return data.pdfFileName ?? data.imageFileName ?? data.fileName ?? data.filename ?? data.exportedProjectBoardName;
  }

  #openBoard({ data, result: { entityType, entityId } = {} }: ExportJobItem): void {
    const from = data?.exportProjectBoardId;
    const back = from ? ({ prevBoardId: from, prevBoardType: 'PROJECT_BOARD' } as const) : {};
    if (entityType === 'PROJECT') Events.trigger('controller/load/view', 'project', { projectId: entityId, ...back });
    else if (entityType === 'PAPER') Events.trigger('controller/load/view', 'paper', { paperId: entityId, ...back });
    else throw new Error(`Unexpected entity type. entityType=${entityType}.`);
    this.hide();
  }

  /**
   * Turns the callback into a promise that answers undefined for a status other than 200, so
   * callers need no catch for a refusal.
   */
  #locate(job: ExportJob, item: ExportJobItem): Promise<string | undefined> {
    const file = { entityType: 'EXPORT_JOB', entityId: job.id, attachmentId: item.exportJobItemId } as const;
    return new Promise((resolve) => {
      this.entityManager
        .getAPI()
        .getDownloadLocation(file, ({ status, body }) => resolve(status === 200 ? body?.url : undefined));
    });
  }

  async #openFile(job: ExportJob, item: ExportJobItem): Promise<void> {
    const url = await this.#locate(job, item);
    if (url) window.open(url);
    else Alert.error(i18n.getSingular('Unable to download attachment. Please check you are online.'));
  }

  async #save(job: ExportJob | undefined): Promise<void> {
    // Jobs of other windows and devices stop here and are only listed.
    if (!job || !this.entityManager.wasExportJobStartedLocally(job.id)) return;
    const due = job
      .get('items')
      .filter((item) => item.status === 'COMPLETED' && !item.error && !item.data?.exportProjectBoardId)
      .filter((item) => !this.#downloads.has(keyOf(job, item)));
    // The items are marked before the first wait. Otherwise a change that arrives while the first
    // file is loading would find the second unmarked and save it twice.
    for (const item of due) this.#downloads.set(keyOf(job, item), 'saving');
    // One after the other, so the files arrive in the order of the job's items.
    for (const item of due) {
      const url = await this.#locate(job, item);
      if (this.isRemoved) return;
      // The file counts as failed both when there is no location and when its content can't be
      // fetched.
      this.#downloads.set(keyOf(job, item), url && (await download(url)) ? 'saved' : 'failed');
      // The outcome is kept in this panel and not in the job, so no event of the collection would
      // redraw the row.
      this.requestRender();
    }
  }
}
