import type { Translator } from '../locale/locale';
import type { MenuItemTemplate } from '../platform/menu_item_template';
import type { Platform } from '../platform/platform';
import { getTemplate, type MenuOptions } from './common';

/** The application menu. It is built anew after every change of the language. */
export class Menu {
  #template: readonly MenuItemTemplate[] = [];

  constructor(
    readonly platform: Pick<Platform, 'setApplicationMenu'>,
    readonly options: MenuOptions,
  ) {}

  init(i18n: Translator): void {
    this.#template = getTemplate(i18n, this.options);
    this.platform.setApplicationMenu(this.#template);
  }

  /** Looks through the menus in their order; the menus themselves are no items. */
  getMenuItem(id: string): MenuItemTemplate | undefined {
    return this.#template.flatMap((menu) => menu.submenu ?? []).find((item) => item.id === id);
  }
}
