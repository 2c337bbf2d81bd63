import { html, type TemplateResult } from 'lit-html';
import { type SubView, View } from '../../base/halvoran/view';
import type { DragSession } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { originOf } from '../column/column_drag';
import { taskDrag } from '../column/drag_kinds';

export interface SidePanelOptions {
  title: string;
  /** The tooltips of the button. */
  showText: string;
  hideText: string;
  state: { isOpen: boolean };
  /** The column is there only while the panel is open. */
  makeColumn: () => SubView;
}

/** The strip at the planner's left edge that slides open. */
export class SidePanel extends View<{ opened: [] }> {
  constructor(private readonly options: SidePanelOptions) {
    super(document.createElement('aside'));
    this.el.className = 'planner-side';
    this.el.ariaLabel = options.title;
    this.el.toggleAttribute('data-keeps-details', true);
    this.listenToDom(this.el, 'click', ({ target }) => {
      const isOnButton = target instanceof Element && target.closest('.planner-side-toggle') !== null;
      if (isOnButton || !this.isOpen) this.setOpen(!this.isOpen);
    });
    // Its own cards are at home here.
    const isOwn = (drag: DragSession): boolean => this.el.contains(originOf(drag)?.el ?? null);
    this.own(makeDropTarget(this.el, { accept: taskDrag, canDrop: isOwn }));
    this.own(makeDropTarget(this.el, { accept: taskDrag, canDrop: (drag) => !isOwn(drag), refuses: true }));
    this.initTooltips();
  }

  get isOpen(): boolean {
    return this.options.state.isOpen;
  }

  setOpen(isOpen: boolean): void {
    this.options.state.isOpen = isOpen;
    this.render();
    if (isOpen) this.trigger('opened');
  }

  override render(): this {
    const { isOpen } = this;
    this.el.classList.toggle('closed', !isOpen);
    if (!isOpen) this.removeView('column');
    else if (!this.hasView('column')) this.addView('column', this.options.makeColumn()).render();
    return super.render();
  }

  protected override template(): TemplateResult {
    const { title, showText, hideText } = this.options;
    const { isOpen } = this;
    const text = isOpen ? hideText : showText;
    return html`<header>
        <button
          type="button"
          class="btn btn-quiet btn-icon planner-side-toggle"
          aria-expanded=${isOpen}
          aria-label=${text}
          title=${text}
        >
          <i class=${isOpen ? 'icon-chevron-left' : 'icon-unscheduled'}></i>
        </button>
        <h2>${title}</h2>
      </header>
      ${this.slot('column')}`;
  }
}
