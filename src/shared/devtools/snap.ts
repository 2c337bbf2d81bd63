/**
 * The browser of a snap can't write to hidden folders of the home, where user data usually lie, and its temporary folder
 * is nobody else's. Answers where it may write, and nothing for other browsers.
 */
export const folderOfSnap = (executable: string, home: string): string | undefined =>
  executable.includes('/snap/bin/') ? `${home}/snap/chromium/common` : undefined;
