import { html, nothing, render, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';
import { create as withScrolling } from '../../canvas/autoscroll/util';
import { type DragSession, makeDraggable } from '../../kit/drag/drag';
import { columnScrolling } from '../column/util';

export type CreateViewType = 'canvas' | 'column' | 'calendar';

interface Look {
  className: string;
  icon: string;
  label: string;
  tooltip: string;
}

/** A button of a sub-header that opens a create form, or is dragged to where the new thing is to stand. */
export abstract class CreateButton extends View {
  viewType: CreateViewType;
  /** What follows the pointer, while it does. */
  protected picture: HTMLElement | undefined;
  #isEnabled = true;

  constructor(
    private readonly look: Look,
    viewType: CreateViewType = 'canvas',
  ) {
    super(document.createElement('button'));
    this.viewType = viewType;
    Object.assign(this.el, { type: 'button', className: `btn create-handle ${look.className}`, title: look.tooltip });
    this.el.ariaLabel = look.label;
    this.el.dataset['placement'] = 'bottom';
    this.listenToDom(this.el, 'click', () => this.#isEnabled && this.openForm());
    const end = makeDraggable(
      this.el,
      withScrolling(columnScrolling, {
        grip: { x: 5, y: 5 },
        ifMissed: 'vanish' as const,
        canDrag: () => this.#isEnabled,
        makeHelper: () => (this.picture = this.makePicture()),
        onStart: (drag: DragSession) => this.onDragStart(drag),
        onEnd: () => (this.picture = undefined),
      }),
    );
    this.own(end);
    this.initTooltips();
  }

  protected abstract openForm(): void;
  /** Says what the drag carries, and colours its picture. */
  protected abstract onDragStart(drag: DragSession): void;

  setEnabled(isEnabled: boolean): void {
    this.#isEnabled = isEnabled;
    this.el.classList.toggle('disabled', !isEnabled);
    this.el.toggleAttribute('disabled', !isEnabled);
  }

  protected override template(): TemplateResult {
    return html`<i class="icon-${this.look.icon}"></i><span>${this.look.label}</span>`;
  }

  protected makePicture(): HTMLElement {
    const picture = Object.assign(document.createElement('div'), { className: 'create-picture' });
    const isCircle = this.viewType === 'canvas';
    render(
      html`<div class=${isCircle ? `circle of-${this.look.icon}` : ''}>${isCircle ? nothing : this.template()}</div>`,
      picture,
    );
    return picture;
  }
}
