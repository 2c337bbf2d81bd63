import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { updatePatch } from '../../../shared/derive/change';
import { i18n } from '../../../shared/i18n/current';
import type { JobStatus } from '../../../shared/protocol/fields/export_job';
import { View } from '../../base/halvoran/view';
import type { ExportJob } from '../../model/export_job';
import type { ImportJob } from '../../model/import_job';
import type { ShellEntityManager } from '../app/contracts';

/** One file or map of a job. */
export interface JobRow {
  status: JobStatus;
  hasFailed: boolean;
  name: string | undefined;
  /** A quiet word on what became of it. */
  note?: string | undefined;
  open?: (() => void) | undefined;
}

export interface JobTexts {
  progress(begun: number, total: number): string;
  done: string;
  failures(count: number): string;
  /** The caption of the control behind which the finished list waits; without it the list shows at once. */
  showCompleted?: string;
}

const isUnfinished = ({ attributes: { status } }: ExportJob | ImportJob): boolean =>
  status === 'NOT_STARTED' || status === 'IN_PROGRESS';

/** Follows the jobs that the service runs for the person: counts them while they run, and lists what came of them. */
export abstract class JobsPanel<J extends ExportJob | ImportJob> extends View<{ 'event:show': []; 'event:hide': [] }> {
  #jobs: J[];
  /** What is shown has been seen finished: the next job begins a new list. */
  #isOver = false;
  #keepHidden = false;
  #isRevealed = false;

  constructor(
    protected readonly entityManager: ShellEntityManager,
    jobs: readonly J[],
    private readonly texts: JobTexts,
  ) {
    super();
    this.el.className = 'jobs-panel';
    this.el.role = 'region';
    this.el.ariaLabel = i18n.getSingular('Progress');
    this.#jobs = jobs.filter(isUnfinished);
  }

  protected abstract rowsOf(job: J): JobRow[];

  protected onAdd(job: J): void {
    this.#jobs = [...(this.#isOver ? [] : this.#jobs.filter(({ id }) => id !== job.id)), job];
    this.#isOver = this.#keepHidden = this.#isRevealed = false;
    this.render();
  }

  protected onChange(): void {
    if (this.#isOver) return;
    this.render();
    this.#isOver = !this.#jobs.some(isUnfinished);
  }

  /** Nobody would ever tell of its end. */
  protected onRemove(job: J): void {
    if (!isUnfinished(job) || !this.#jobs.includes(job)) return;
    this.#jobs = this.#jobs.filter((each) => each !== job);
    if (this.#jobs.length) this.render();
    else this.trigger('event:hide');
  }

  /** Until the next job comes. */
  protected hide(): void {
    this.#keepHidden = true;
    this.trigger('event:hide');
  }

  override render(): this {
    if (!this.#jobs.length) return this;
    super.render();
    if (!this.#keepHidden) this.trigger('event:show');
    return this;
  }

  #cancel(): void {
    this.hide();
    for (const entity of this.#jobs.filter(isUnfinished)) {
      this.entityManager.updateEntity({ entity, patches: [updatePatch('status', 'CANCELLED')] });
    }
  }

  protected override template(): TemplateResult {
    const rows = this.#jobs.flatMap((job) => this.rowsOf(job));
    const isRunning = this.#jobs.some(isUnfinished);
    const finished = rows.filter(({ status }) => status === 'COMPLETED');
    const failures = rows.filter(({ hasFailed }) => hasFailed).length;
    const current = rows.find(({ status }) => status === 'IN_PROGRESS') ?? rows[0];
    const begun = rows.filter(({ status }) => status === 'IN_PROGRESS').length + finished.length;
    const { texts } = this;
    const failed = failures ? texts.failures(failures) : '';
    const hasResult = finished.length > failures;
    const [icon, title, line] = isRunning
      ? ['spinner small', texts.progress(Math.max(1, begun), rows.length), current?.name]
      : hasResult
        ? ['icon-done', texts.done, failed]
        : [failures ? 'icon-error' : 'icon-info', failed || i18n.getSingular('Canceled'), ''];
    return html`<header>
        <i class=${icon}></i>
        <div role="status">
          <strong>${title}</strong>
          ${line ? html`<p class="clip ${isRunning ? 'muted' : 'failed'}" dir="auto">${line}</p>` : nothing}
        </div>
        <button
          type="button"
          class="btn btn-quiet btn-icon small hide"
          title=${i18n.getSingular('Hide')}
          @click=${() => this.hide()}
        >
          <i class="icon-close"></i>
        </button>
      </header>
      ${isRunning ? this.#drawProgress((finished.length + begun) / 2 / rows.length) : this.#drawFinished(finished)}`;
  }

  #drawProgress(part: number): TemplateResult {
    return html`<footer>
      <span class="progress" style=${styleMap({ '--value': `${(part || 0) * 100}%` })}><i></i></span>
      <button type="button" class="btn btn-quiet small cancel" @click=${() => this.#cancel()}>
        ${i18n.getSingular('Cancel')}
      </button>
    </footer>`;
  }

  #drawFinished(rows: readonly JobRow[]): unknown {
    if (!rows.length) return nothing;
    const { showCompleted } = this.texts;
    const reveal = (): void => {
      this.#isRevealed = true;
      super.render();
      this.el.querySelector<HTMLElement>('.open, .hide')?.focus();
    };
    const list =
      showCompleted && !this.#isRevealed
        ? html`<footer>
            <button type="button" class="btn small show-completed" @click=${reveal}>${showCompleted}</button>
          </footer>`
        : html`<ul>
            ${rows.map(drawRow)}
          </ul>`;
    const support = html`<p class="contact-support">
      ${i18n.getSingular('If it keeps failing,')}
      <button type="button" class="link" @click=${() => window.open(`mailto:${i18n.supportEmail}`)}>
        ${i18n.getSingular('contact support')}
      </button>
    </p>`;
    return html`${list}${rows.some(({ hasFailed }) => hasFailed) ? support : nothing}`;
  }
}

function drawRow({ name = '', note, hasFailed, open }: JobRow): TemplateResult {
  const label = i18n.getSingular('Open {{name}}', { name });
  const button = html`<button type="button" class="btn small open" aria-label=${label} @click=${() => open?.()}>
    ${i18n.getSingular('Open')}
  </button>`;
  const failed = html`<span class="failed">${i18n.getSingular('Failed')}</span>`;
  return html`<li>
    <span class="name"
      ><span class="clip" dir="auto">${name}</span>${note ? html`<small>${note}</small>` : nothing}</span
    >
    ${hasFailed ? failed : open ? button : nothing}
  </li>`;
}
