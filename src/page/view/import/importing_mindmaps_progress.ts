import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import type { ImportJob } from '../../model/import_job';
import type { ShellEntityManager } from '../app/contracts';
import { type JobRow, JobsPanel } from '../export/jobs_panel';

/** The panel of the maps that the service brings in. */
export class ImportingMindmapsProgress extends JobsPanel<ImportJob> {
  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    const jobs = entityManager.getCollection('IMPORT_JOB');
    super(entityManager, jobs.models, {
      progress: (inProgressMindMaps, totalMindMaps) =>
        i18n.getSingular('Importing {{inProgressMindMaps}} of {{totalMindMaps}} Mind Maps', {
          inProgressMindMaps,
          totalMindMaps,
        }),
      done: i18n.getSingular('Import complete'),
      failures: (count) => i18n.getPlural('1 Map failed to import', '{{count}} Maps failed to import', { count }),
      showCompleted: i18n.getSingular('Show Mind Maps'),
    });
    this.listenTo(jobs, 'add', (job) => this.onAdd(job));
    this.listenTo(jobs, 'remove', (job) => this.onRemove(job));
    this.listenTo(jobs, 'change', () => this.onChange());
  }

  protected rowsOf(job: ImportJob): JobRow[] {
    return job.get('items').map(({ status, error, data, result }) => {
      const paperId = result?.paperIds?.[0];
      const open = (): void => {
        Events.trigger('controller/load/view', 'paper', { paperId });
        this.hide();
      };
      return {
        status,
        hasFailed: Boolean(error),
        name: data?.mindmapFilename ?? data?.tvxFileName,
        open: paperId ? open : undefined,
      };
    });
  }
}
