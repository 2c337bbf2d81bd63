import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../../shared/i18n/current';
import { hasAbility } from '../../../base/abilities';
import { hasOpened } from '../../../base/overlay/layers';
import { openMenu } from '../../../kit/menu';
import type { DateAttribute } from '../../../model/task_reader';
import { drawTool } from '../../common/tool_button';
import { ImageChooserSearchWeb } from '../../widgets/image_chooser/search_web';
import type { StockPhoto } from '../../widgets/image_chooser/stock_photo';
import { TaskMembers } from '../component/assigned/assigned';
import { drawCongratulations, TaskCompleted } from '../component/completed';
import { CoverActions, drawCover } from '../component/cover_image/cover_actions';
import { TaskDate } from '../component/dates';
import { drawAction, drawProperty, drawUploadProgress, TaskField } from '../component/field';
import { ImportantDates } from '../component/important_dates';
import { drawEffort, drawImportance, drawPlanner, drawUrgency } from '../component/levels';
import { TaskLocation } from '../component/location';
import { MapLinks } from '../component/map_links';
import { TaskReminders } from '../component/reminders';
import { TaskProgress } from '../component/status';
import { drawStatusPicker } from '../component/status_picker_button';
import { TaskTags } from '../component/tags';
import type { TaskContext } from '../context';

export interface OpenBoards {
  /** The ids of what the screen behind shows. */
  readonly openProject?: string | undefined;
  readonly openPaper?: string | undefined;
}

/** The fields of a task in one column. The photo search and the cover's tools take its place for a while. */
export class SidebarInfo extends TaskField {
  readonly #dates: Record<DateAttribute, TaskDate>;
  readonly #cover: CoverActions;
  #panel: 'search' | 'edit' | undefined;
  /** Once it is there it stays, also when its value is the usual one again. */
  #isEffortShown = false;

  constructor(context: TaskContext, { openProject, openPaper }: OpenBoards) {
    super(context, 'task-fields');
    this.#cover = new CoverActions(this, context, () => {
      // An upload may end when the person is at something else.
      if (!this.isRemoved && !this.el.querySelector('input:focus') && !hasOpened(this.el)) this.#showPanel('edit');
    });
    this.#dates = {
      startAt: this.hold('start', new TaskDate(context, 'startAt', 'sidebar')),
      dueAt: this.hold('due', new TaskDate(context, 'dueAt', 'sidebar')),
    };
    this.hold('important', new ImportantDates(context));
    this.hold('completed', new TaskCompleted(context, 'sidebar'));
    this.hold('progress', new TaskProgress(context, 'sidebar'));
    this.hold('members', new TaskMembers(context, 'sidebar'));
    this.hold('location', new TaskLocation(context, 'sidebar', openProject));
    this.hold('maps', new MapLinks(context, openPaper));
    this.hold('reminders', new TaskReminders(context, 'sidebar'));
    this.hold('tags', new TaskTags(context, 'sidebar'));
  }

  showDatePicker(attribute: DateAttribute): void {
    this.#showPanel(undefined);
    this.#dates[this.context.task.isMilestone() ? 'dueAt' : attribute].showPickerPopover();
  }

  protected override template(): TemplateResult {
    const { context } = this;
    const { task, isTemplate } = context;
    if (this.#panel === 'edit' && !task.hasCoverImage()) this.#panel = undefined;
    const unlessTemplate = (content: unknown): unknown => (isTemplate ? nothing : content);
    const status = html`${drawCongratulations(context)}${drawProperty('status', i18n.getSingular('Status'), drawStatusPicker(context))}${this.slot('completed')}${this.slot('progress')}`;
    return html`${this.#panel ? this.#drawPanel() : nothing}${drawUploadProgress(this.#cover.progress)}
      <div ?hidden=${this.#panel !== undefined}>
        ${task.isMilestone() ? this.slot('due') : nothing}${this.#drawCover()}
        <section>
          ${unlessTemplate(status)}${drawUrgency(context)}${drawImportance(context)}${unlessTemplate(drawPlanner(context))}
        </section>
        <section>
          ${task.isMilestone() ? nothing : html`${this.slot('start')}${this.slot('due')}`}${this.slot('important')}
        </section>
        ${unlessTemplate(html`<section>${this.slot('members')}${this.slot('location')}${this.slot('maps')}</section>`)}
        <section>${this.slot('reminders')}${this.slot('tags')}${this.#drawEffort()}</section>
      </div>`;
  }

  /** Few people weigh their tasks: for the others it is one click away. */
  #drawEffort(): unknown {
    const { context } = this;
    this.#isEffortShown ||=
      !context.task.isSize('MEDIUM') || (context.entityManager.user?.hasLegacyFeature('EFFORT') ?? false);
    if (this.#isEffortShown) return drawEffort(context);
    if (!context.can('task/update/size')) return nothing;
    const show = (): void => {
      this.#isEffortShown = true;
      this.render();
      [...this.el.querySelectorAll<HTMLElement>('.segmented > .active')].at(-1)?.focus();
    };
    return drawAction('plus', i18n.getSingular('Effort'), show, 'btn-quiet further-section');
  }

  #drawCover(): unknown {
    const cover = this.#cover;
    if (!cover.canEdit) return drawCover(this.context);
    const sources = [
      { icon: 'image', label: i18n.getSingular('Upload an image'), run: () => cover.pick() },
      ...(hasAbility('PHOTO_SEARCH')
        ? [
            {
              icon: 'search',
              label: i18n.getSingular('Search royalty free images'),
              run: () => this.#showPanel('search'),
            },
          ]
        : []),
      {
        icon: 'smile',
        label: i18n.getSingular('Choose an emoji'),
        run: (button: HTMLElement) => cover.pickEmoji(button),
      },
      { icon: 'pen', label: i18n.getSingular('Draw a sketch'), run: () => cover.sketch() },
    ];
    if (!this.context.task.hasCoverImage()) {
      return drawProperty(
        'picture',
        i18n.getSingular('Cover'),
        html`<div class="cover-sources">${sources.map(({ icon, label, run }) => drawTool(icon, label, run))}</div>`,
      );
    }
    const change = (button: HTMLElement): unknown =>
      openMenu(
        button,
        [
          ...sources.map((source) => ({ ...source, run: () => source.run(button) })),
          'divider',
          { icon: 'edit', label: i18n.getSingular('Edit Cover Image'), run: () => this.#showPanel('edit') },
          { icon: 'delete', label: i18n.getSingular('Remove Cover Image'), isDanger: true, run: () => cover.remove() },
        ],
        { placement: 'bottom-end' },
      );
    return drawCover(this.context, drawAction('image', i18n.getSingular('Change'), change, 'change-cover'));
  }

  #showPanel(panel: 'search' | 'edit' | undefined): void {
    this.#panel = panel;
    this.removeView('search');
    if (panel === 'search') {
      const onSelect = (photo: StockPhoto): void => this.#cover.setPhoto(photo);
      const search = this.hold(
        'search',
        new ImageChooserSearchWeb({ entityManager: this.context.entityManager, onSelect }),
      );
      search.on('close', () => this.#showPanel(undefined));
    }
    this.render();
    this.el.querySelector<HTMLElement>('.image-chooser-panel .back, .change-cover, .cover-sources > button')?.focus();
  }

  #drawPanel(): TemplateResult {
    const { task } = this.context;
    const cover = this.#cover;
    const isSearch = this.#panel === 'search';
    const tools = html`${drawCover(this.context)}
      <div class="cover-tools">
        ${drawAction('fit', i18n.getSingular('Crop'), () => cover.cropAgain(), '')}
        ${drawAction('pen', i18n.getSingular('Draw on it'), () => cover.sketch(task.getCoverImageLargeUrl()), '')}
        ${drawAction('delete', i18n.getSingular('Remove'), () => cover.remove(), 'btn-quiet warn')}
      </div>
      <label class="choice">
        <input
          type="checkbox"
          class="switch"
          role="switch"
          .checked=${live(!task.isNameHidden())}
          @change=${() => cover.toggleName()}
        />
        ${i18n.getSingular('Show task name on circles')}
      </label>`;
    return html`<div class="image-chooser-panel">
      <header>
        ${drawTool('arrow-left', i18n.getSingular('Back'), () => this.#showPanel(undefined), { className: 'small back' })}
        <h3>${isSearch ? i18n.getSingular('Search royalty free images') : i18n.getSingular('Cover image')}</h3>
      </header>
      ${isSearch ? this.slot('search') : tools}
    </div>`;
  }
}
