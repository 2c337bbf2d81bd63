import { closePopupOf, openPopover, type Popup } from '../../kit/popover';
import type { ShellEntityManager } from '../app/contracts';
import type { HeaderPanel, HeaderPanelName, HeaderPanels } from './panels';

/** The panels under the buttons of the header: one at a time, made when it opens. */
export class DropDowns {
  #open: { name: HeaderPanelName; popup: Popup; panel: HeaderPanel } | undefined;
  #place: [kind?: string, id?: string] = [];
  #request = 0;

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
    const panel = await this.panels[name]({ entityManager: this.entityManager });
    if (request !== this.#request || !button.isConnected) return panel.remove();
    panel.setOpenEntity?.(...this.#place);
    const popup = openPopover(panel.render().el, {
      anchor: button,
      placement: 'bottom-end',
      hasArrow: false,
      className: `header-drop-down header-${name}-drop-down`,
      label: button.ariaLabel ?? '',
      onClose: () => {
        if (this.#open?.panel === panel) this.#open = undefined;
        panel.remove();
      },
    });
    if (!popup) return panel.remove();
    this.#open = { name, popup, panel };
    for (const event of ['event:hide', 'event:viewContactInvite', 'view:closed'] as const) panel.on(event, popup.close);
    panel.show?.();
  }

  close(): void {
    this.#request++;
    this.#open?.popup.close();
  }
}
