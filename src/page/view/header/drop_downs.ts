import { closePopupOf, openPopover, type Popup } from '../../kit/popover';
import type { ShellEntityManager } from '../app/contracts';
import type { HeaderPanel, HeaderPanelName, HeaderPanels } from './panels';

/** The panels under the buttons of the header: one at a time. */
export class DropDowns {
  #open: { name: HeaderPanelName; popup: Popup; panel: HeaderPanel } | undefined;
  /** Those that remember what was chosen in them. */
  readonly #kept = new Map<HeaderPanelName, HeaderPanel>();
  #place: [kind?: string, id?: string] = [];
  #request = 0;
  #isRemoved = false;

  constructor(
    private readonly entityManager: ShellEntityManager,
    private readonly panels: HeaderPanels,
  ) {}

  get openName(): HeaderPanelName | undefined {
    return this.#open?.name;
  }

  setOpenEntity(kind?: string, id?: string): void {
    this.#place = [kind, id];
    this.#open?.panel.setOpenEntity?.(kind, id);
  }

  async toggle(name: HeaderPanelName, button: HTMLElement): Promise<void> {
    const request = ++this.#request;
    if (closePopupOf(button)) return;
    const panel = this.#kept.get(name) ?? (await this.#make(name));
    if (request !== this.#request || !button.isConnected) return this.#putAway(name, panel);
    panel.setOpenEntity?.(...this.#place);
    const popup = openPopover(panel.render().el, {
      anchor: button,
      placement: 'bottom-end',
      hasArrow: false,
      className: `header-drop-down header-${name}-drop-down`,
      label: button.ariaLabel ?? '',
      onClose: () => {
        if (this.#open?.panel === panel) this.#open = undefined;
        this.#putAway(name, panel);
      },
    });
    if (!popup) return this.#putAway(name, panel);
    this.#open = { name, popup, panel };
    panel.show?.();
  }

  async #make(name: HeaderPanelName): Promise<HeaderPanel> {
    const panel = await this.panels[name]({ entityManager: this.entityManager });
    for (const event of ['event:hide', 'event:viewContactInvite', 'view:closed'] as const) {
      panel.on(event, () => this.#open?.panel === panel && this.#open.popup.close());
    }
    return panel;
  }

  #putAway(name: HeaderPanelName, panel: HeaderPanel): void {
    if (!panel.hide || this.#isRemoved) return panel.remove();
    panel.hide();
    this.#kept.set(name, panel);
  }

  close(): void {
    this.#request++;
    this.#open?.popup.close();
  }

  remove(): void {
    this.#isRemoved = true;
    this.close();
    for (const panel of this.#kept.values()) panel.remove();
  }
}
