import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { hasOpenDialogs } from '../../base/overlay/modal';
import { letterOf } from '../../base/shell/letter_of';
import { debounce } from '../../base/timing/debounce';
import { announce } from '../../kit/announce';
import { makeSortable } from '../../kit/drag/sortable';
import { RowList } from '../../kit/row_list';
import type { Paper } from '../../model/paper';
import type { ProjectBoard } from '../../model/project_board';
import type { ShellEntityManager } from '../app/contracts';
import { readBoardSettings, writeBoardSetting } from '../board/board_settings';
import { liveShareRole, updateLiveShare } from '../board/live_share';
import { drawTool } from '../common/tool_button';
import { SidePanel } from '../component_kit/side_panel';
import { setFullscreen } from '../presentation/full_screen';
import type { Stage } from './stage';
import { Thumbnails } from './thumbnail';

export interface SlidesOptions {
  board: Paper | ProjectBoard;
  entityManager: ShellEntityManager;
  stage: Stage;
}

interface Row {
  /** Slides have no ids; the same things may make several. */
  key: string;
  ids: string[];
  index: number;
}

const redrawAfterMs = 400;
const steps: Partial<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowUp: -1,
  PageUp: -1,
  Backspace: -1,
  ArrowRight: 1,
  ArrowDown: 1,
  PageDown: 1,
  ' ': 1,
};

/** The person's slides of a board: made from the selection, put in order, and presented. */
export class SlidesPanel extends SidePanel {
  readonly #options: SlidesOptions;
  readonly #list = new RowList<Row>(
    ({ key }) => key,
    (row) => this.#drawRow(row),
  );
  #thumbnails = new Thumbnails();
  /** The open slide; none is -1. */
  #index: number;
  #isFullscreen = false;

  constructor(options: SlidesOptions) {
    super('right', i18n.getSingular('Slides'), 'slides-panel');
    this.#options = options;
    const { board, entityManager, stage } = options;
    this.#index = this.#isPresenting ? 0 : -1;
    this.#list.el.className = 'slides';
    this.own(
      makeSortable(this.#list.el, {
        isBound: true,
        findScreen: () => this.el,
        isThere: (row) => this.#rows.some(({ key }) => key === row.dataset['id']),
        onUpdate: () => this.#storeOrder(),
      }),
    );

    const redrawSoon = debounce(() => this.#drawPictures(), redrawAfterMs);
    this.own(() => redrawSoon.cancel());
    stage.follow(this, (what) => (what === 'content' ? redrawSoon() : this.requestRender()));
    if (entityManager.user) this.listenTo(entityManager.user, 'change', () => this.requestRender());
    this.listenTo(board, 'change:presentation', () => this.requestRender());
    this.listenTo(Events, 'presenter:next', () => this.#step(1));
    this.listenTo(Events, 'presenter:previous', () => this.#step(-1));
    this.listenTo(Events, 'presenter:start', () => this.#setPresenting(true));
    this.listenTo(Events, 'presenter:stop', () => this.#setPresenting(false));
    this.listenTo(Events, 'presenter:fullScreen', () => this.#setFullscreen(!this.#isFullscreen));
    this.listenToDom(document, 'keydown', (event) => this.#onKeyDown(event), { capture: true });
    // The browser leaves its full screen by itself at Escape.
    this.listenToDom(document, 'fullscreenchange', () => document.fullscreenElement ?? this.#setFullscreen(false));
    this.own(() => this.#setFullscreen(false));
  }

  override open(): this {
    this.#thumbnails = new Thumbnails(this.#options.stage.getFigures());
    return super.open();
  }

  /** Nobody is left in a presentation without the means to go on. */
  override close(): void {
    this.#setPresenting(false);
    super.close();
  }

  get #isPresenting(): boolean {
    return readBoardSettings(this.#options.entityManager, this.#options.board).presenterActive === true;
  }

  get #isSharing(): boolean {
    return liveShareRole(this.#options.board, this.#options.entityManager.user?.id) === 'presenter';
  }

  get #rows(): Row[] {
    const { presenterSlides = [] } = readBoardSettings(this.#options.entityManager, this.#options.board);
    const counts = new Map<string, number>();
    return presenterSlides.map(({ models: ids }, index) => {
      const count = (counts.get(ids.join()) ?? 0) + 1;
      counts.set(ids.join(), count);
      return { key: `${ids.join()} ${count}`, ids, index };
    });
  }

  #store(rows: readonly Pick<Row, 'ids'>[]): void {
    const slides = rows.map(({ ids }) => ({ models: ids }));
    writeBoardSetting(this.#options.entityManager, this.#options.board, 'presenterSlides', slides);
  }

  #add(): void {
    const rows = this.#rows;
    this.#index = rows.length;
    this.#store([...rows, { ids: [...this.#options.stage.getSelection()] }]);
    this.#drawPictures();
    this.#scrollToOpen();
  }

  #delete({ index }: Row): void {
    const rest = this.#rows.toSpliced(index, 1);
    if (index < this.#index || this.#index === rest.length) this.#index--;
    this.#store(rest);
    this.render();
    (this.#buttonOf(Math.min(index, rest.length - 1)) ?? this.el.querySelector<HTMLElement>('button:enabled'))?.focus({
      preventScroll: true,
    });
  }

  #storeOrder(): void {
    const rows = this.#rows;
    const keys = [...this.#list.el.querySelectorAll('li')].map(({ dataset }) => dataset['id']);
    const sorted = rows.toSorted((a, b) => keys.indexOf(a.key) - keys.indexOf(b.key));
    this.#index = sorted.findIndex(({ index }) => index === this.#index);
    this.#store(sorted);
  }

  #step(by: number): void {
    this.#show(this.#index + by);
  }

  #show(index: number): void {
    const rows = this.#rows;
    const row = rows[index];
    if (!row) return;
    this.#index = index;
    this.#options.stage.show({ index, ids: row.ids, isPresenting: this.#isPresenting });
    this.render();
    this.#scrollToOpen();
    const place = { number: index + 1, count: rows.length, name: this.#nameOf(row) };
    announce(i18n.getSingular('Slide {{number}} of {{count}}: {{name}}', place));
  }

  #setPresenting(isPresenting: boolean): void {
    const { entityManager, board, stage } = this.#options;
    if (isPresenting === this.#isPresenting || (isPresenting && !this.#rows.length)) return;
    this.#setFullscreen(false);
    writeBoardSetting(entityManager, board, 'presenterActive', isPresenting);
    updateLiveShare(entityManager, board, { autozoom: isPresenting });
    this.#show(0);
    // A remote's Enter would press the button that began it, which is another one now.
    if (isPresenting) stage.focus();
  }

  #setFullscreen(isOn: boolean): void {
    if (isOn === this.#isFullscreen) return;
    this.#isFullscreen = isOn;
    setFullscreen(isOn);
    // Refused, the board still fills the window.
    if (isOn) document.documentElement.requestFullscreen().catch(() => undefined);
    else if (document.fullscreenElement) document.exitFullscreen().catch(() => undefined);
    updateLiveShare(this.#options.entityManager, this.#options.board, { fullscreen: isOn });
    if (this.isRemoved) return;
    this.render();
    // The slide is fitted anew once the window has its size.
    this.after(redrawAfterMs, () => this.#isPresenting && this.#show(this.#index));
  }

  /** While presenting the keys are the slides', wherever the focus is and whatever is selected. */
  #onKeyDown(event: KeyboardEvent): void {
    const { key, target } = event;
    if (!this.#isPresenting || event.altKey || hasOpenDialogs() || !(target instanceof Element)) return;
    if (target.closest('input, textarea, [contenteditable="true"], [role="menu"], [role="dialog"]')) return;
    const hasCommand = event.ctrlKey || event.metaKey;
    if (key === ' ' ? target.matches('button') : hasCommand) return;
    const step = hasCommand ? -1 : steps[key];
    if (step) this.#step(step);
    else if (letterOf(event) === 'f') this.#setFullscreen(!this.#isFullscreen);
    else if (key === 'Escape') this.#setPresenting(false);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  #drawPictures(): void {
    this.#thumbnails = new Thumbnails(this.#options.stage.getFigures());
    this.render();
  }

  #buttonOf(index: number): HTMLElement | null | undefined {
    return this.#list.el.children[index]?.querySelector<HTMLElement>('.slide');
  }

  #scrollToOpen(): void {
    this.#buttonOf(this.#index)?.scrollIntoView({ block: 'nearest' });
  }

  #nameOf({ ids }: Row): string {
    const names = ids.flatMap((id) => this.#options.stage.findName(id) ?? []);
    return names.length ? names.slice(0, 3).join(', ') : i18n.getSingular('Empty slide');
  }

  override render(): this {
    this.#list.show(this.#rows);
    return super.render();
  }

  protected override template(): TemplateResult {
    const count = this.#rows.length;
    const isPresenting = this.#isPresenting;
    const place = this.#index >= 0 && count ? `${this.#index + 1} / ${count}` : count ? String(count) : '';
    const isDisabled = !this.#options.stage.getSelection().length;
    const add = drawTool('plus', i18n.getSingular('Add a slide from the selection'), () => this.#add(), { isDisabled });
    return html`${this.drawHeader(place, isPresenting ? nothing : add)}
      ${this.#isSharing ? html`<p class="who-sees">${i18n.getSingular('Followers see the open slide.')}</p>` : nothing}
      <div class="panel-body">
        ${
          count
            ? this.#list.el
            : html`<div class="empty">
                <span class="sign gone"><i class="icon-present"></i></span>
                <p>${i18n.getSingular('Select what you want to show first, and make a slide of it.')}</p>
                <button type="button" class="btn" ?disabled=${isDisabled} @click=${() => this.#add()}>
                  ${i18n.getSingular('Add slide')}
                </button>
              </div>`
        }
      </div>
      <footer @mousedown=${(event: Event) => this.#isPresenting && event.preventDefault()}>
        ${this.#drawSteering(count, place)}
      </footer>`;
  }

  #drawSteering(count: number, place: string): TemplateResult {
    const isPresenting = this.#isPresenting;
    const isLast = this.#index >= count - 1;
    const screenLabel = this.#isFullscreen ? i18n.getSingular('Leave full screen') : i18n.getSingular('Full screen');
    const [label, run] = !isPresenting
      ? [i18n.getSingular('Start presenting'), () => this.#setPresenting(true)]
      : isLast
        ? [i18n.getSingular('Finish'), () => this.#setPresenting(false)]
        : [i18n.getSingular('Next'), () => this.#step(1)];
    const back = { isDisabled: this.#index < 1, className: '' };
    return html`${isPresenting ? drawTool('chevron-left', i18n.getSingular('Previous slide'), () => this.#step(-1), back) : nothing}
      ${this.#isFullscreen ? html`<span class="numbers">${place}</span>` : nothing}
      <button type="button" class="btn btn-primary" ?disabled=${!count && !isPresenting} @click=${run}>${label}</button>
      ${
        isPresenting
          ? html`${drawTool('fit', screenLabel, () => this.#setFullscreen(!this.#isFullscreen), { className: '' })}
              <button type="button" class="btn btn-quiet end" @click=${() => this.#setPresenting(false)}>
                ${i18n.getSingular('End')}
              </button>`
          : nothing
      }`;
  }

  #drawRow(row: Row): TemplateResult {
    const isPresenting = this.#isPresenting;
    const ahead = row.index - this.#index;
    const state = ahead ? (isPresenting && ahead < 0 ? 'done' : '') : 'now';
    return html`<div
        class="slide ${state}"
        role="button"
        tabindex="0"
        aria-current=${!ahead}
        @click=${() => this.#show(row.index)}
        @keydown=${({ key }: KeyboardEvent) => key === 'Enter' && this.#show(row.index)}
      >
        ${this.#thumbnails.draw(this.#options.stage.getShown(row.ids))}
        <span class="name">
          <bdi>${this.#nameOf(row)}</bdi>
          ${isPresenting && ahead === 1 ? html`<small>${i18n.getSingular('Next')}</small>` : nothing}
        </span>
      </div>
      ${isPresenting ? nothing : drawTool('delete', i18n.getSingular('Delete slide'), () => this.#delete(row), { removes: 'slide' })}`;
  }
}
