export const isMac = (): boolean => navigator.userAgent.includes('Mac');

const keys = {
  cut: ['⌘X', 'CTRL+X'],
  copy: ['⌘C', 'CTRL+C'],
  paste: ['⌘V', 'CTRL+V'],
  bookmark: ['⌘D', 'CTRL+D'],
  undo: ['⌘Z', 'CTRL+Z'],
  redo: ['⇧⌘Z', 'CTRL+Y'],
} as const;

/** As menus write it. */
export const shortcut = (name: keyof typeof keys): string => keys[name][isMac() ? 0 : 1];
