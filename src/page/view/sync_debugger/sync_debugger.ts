import { html, type TemplateResult } from 'lit-html';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';

interface Outbound {
  readonly messageQueue: readonly { readonly sent: boolean }[];
}
interface Inbound {
  readonly messageQueue: readonly unknown[];
  readonly sequenceNumber: number;
}

const flashMs = 1000;

/** Shows the message queues at work, for developers: it isn't translated. */
export class SyncDebugger extends View {
  readonly #values = new Map<string, string>();
  #outbound: Outbound | undefined;
  #inbound: Inbound | undefined;

  constructor() {
    super();
    this.el.className = 'sync-debugger tray';
  }

  setOutboundMessageManager(manager: Outbound | undefined): void {
    this.#outbound = manager;
  }

  setInboundMessageManager(manager: Inbound | undefined): void {
    this.#inbound = manager;
  }

  override render(): this {
    this.#values.clear();
    super.render();
    this.stopListening(Events);
    this.listenTo(Events, 'outbound_message_manager/update_sync_debugger', () => this.updateOutboundValues());
    this.listenTo(Events, 'inbound_message_manager/update_sync_debugger', () => this.updateInboundValues());
    this.updateOutboundValues();
    this.updateInboundValues();
    return this;
  }

  /** Makes it draggable. */
  postRender(): void {
    this.listenToDom(this.el, 'pointerdown', (event) => {
      const { left, top } = this.el.getBoundingClientRect();
      const offset = { x: event.clientX - left, y: event.clientY - top };
      this.el.setPointerCapture(event.pointerId);
      const end = this.listenToDom(this.el, 'pointermove', ({ clientX, clientY }) => {
        this.el.style.inset = `${clientY - offset.y}px auto auto ${clientX - offset.x}px`;
      });
      this.listenToDom(this.el, 'lostpointercapture', end, { once: true });
    });
  }

  updateOutboundValues(): void {
    const queue = this.#outbound?.messageQueue ?? [];
    this.setValue('.outbound .unsent-count', queue.filter(({ sent }) => !sent).length);
    this.setValue('.outbound .unprocessed-count', queue.length);
  }

  updateInboundValues(): void {
    this.setValue('.inbound .unprocessed-count', this.#inbound?.messageQueue.length ?? 0);
    this.setValue('.inbound .processed-count', this.#inbound?.sequenceNumber ?? '');
  }

  setValue(selector: string, value: number | string): void {
    const text = String(value);
    if (this.#values.get(selector) === text) return;
    this.#values.set(selector, text);
    const element = this.el.querySelector<HTMLElement>(selector);
    if (!element) return;
    element.textContent = text;
    this.flash(element);
  }

  flash(element: HTMLElement): void {
    for (const animation of element.getAnimations()) animation.cancel();
    element.animate([{ backgroundColor: 'yellow' }, { backgroundColor: 'transparent' }], flashMs);
  }

  /** The counts are written by hand. */
  protected override template(): TemplateResult {
    return html`<dl class="outbound">
        <dt>Outbound</dt>
        <dd><span class="unsent-count"></span> unsent</dd>
        <dd><span class="unprocessed-count"></span> unprocessed</dd>
      </dl>
      <dl class="inbound">
        <dt>Inbound</dt>
        <dd><span class="unprocessed-count"></span> unprocessed</dd>
        <dd><span class="processed-count"></span> processed</dd>
      </dl>`;
  }
}
