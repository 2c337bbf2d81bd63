/*
 * Builds the application menu as plain data: menus whose entries have a fixed id and a label
 * translated during the call. A template therefore keeps its language, and Menu calls
 * getTemplate() again after a switch. Ids are the same in every language, and Menu.getMenuItem()
 * returns the first match over all submenus, so an id used twice would hide the later entry.
 */
import { editingKeys, type EditingRole, type MenuItemTemplate } from '../platform/menu_item_template';
import type { Translator } from '../locale/locale';

/**
 * Menu holds one such object and passes it at every rebuild, so these values outlast a change of
 * language. The name isn't translated: it labels the first menu as it is and fills {{name}} in the
 * quit entry.
 */
export interface MenuOptions {
  /** The application's name. */
  name: string;
  /** Developer aids stay out of the production build. */
  isProduction: boolean;
  /** None where the program can't update itself. */
  checkForUpdates: (() => void) | undefined;
}

/** The window presses these keys for the entry: what has its own ways with them, as maps do, then does the same. */
const editing = (role: EditingRole): Partial<MenuItemTemplate> => ({
  role,
  accelerator: `CmdOrCtrl+${editingKeys[role]}`,
  registerAccelerator: false,
});

/** The application menu in the current language. */
export function getTemplate(i18n: Translator, options: MenuOptions): MenuItemTemplate[] {
  // One object serves every gap. It has no id, so a search by id passes over it.
  const separator: MenuItemTemplate = { type: 'separator' };
  const { name, isProduction, checkForUpdates } = options;
  // Entries that don't apply are left out, not greyed: an empty list is spread in their place.
  // Without checkForUpdates the first menu holds just the quit entry and no stray separator; with
  // it there are three items.
  return [
    {
      id: 'application',
      label: name,
      submenu: [
        ...(checkForUpdates
          ? [
              { id: 'check-for-updates', label: i18n.getSingular('Check for updates'), click: checkForUpdates },
              separator,
            ]
          : []),
        { id: 'quit', label: i18n.getSingular('Quit {{name}}', { name }), role: 'quit', accelerator: 'CmdOrCtrl+Q' },
      ],
    },
    {
      id: 'edit',
      label: i18n.getSingular('Edit'),
      submenu: [
        { id: 'undo', label: i18n.getSingular('Undo'), ...editing('undo') },
        { id: 'redo', label: i18n.getSingular('Redo'), ...editing('redo') },
        separator,
        { id: 'cut', label: i18n.getSingular('Cut'), ...editing('cut') },
        { id: 'copy', label: i18n.getSingular('Copy'), ...editing('copy') },
        { id: 'paste', label: i18n.getSingular('Paste'), ...editing('paste') },
        { id: 'select-all', label: i18n.getSingular('Select all'), ...editing('selectAll') },
      ],
    },
    {
      id: 'view',
      label: i18n.getSingular('View'),
      submenu: [
        { id: 'reload', label: i18n.getSingular('Reload'), role: 'reload' },
        ...(isProduction
          ? []
          : [
              {
                id: 'developer-tools',
                label: i18n.getSingular('Developer tools'),
                role: 'toggleDevTools',
              } satisfies MenuItemTemplate,
            ]),
        separator,
        { id: 'reset-zoom', label: i18n.getSingular('Actual size'), role: 'resetZoom' },
        { id: 'zoom-in', label: i18n.getSingular('Zoom in'), role: 'zoomIn' },
        { id: 'zoom-out', label: i18n.getSingular('Zoom out'), role: 'zoomOut' },
        separator,
        { id: 'full-screen', label: i18n.getSingular('Full screen'), role: 'togglefullscreen' },
      ],
    },
    {
      id: 'window',
      label: i18n.getSingular('Window'),
      submenu: [
        { id: 'minimize', label: i18n.getSingular('Minimize'), role: 'minimize' },
        { id: 'close', label: i18n.getSingular('Close'), role: 'close' },
      ],
    },
  ];
}
