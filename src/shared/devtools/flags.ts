export interface PipedBrowser {
  profileFolder: string;
  /** What the browser takes for the addresses of hosts, as in "MAP name:80 127.0.0.1:4000". */
  hostRules: readonly string[];
  /** The system's root user runs it. */
  isRoot: boolean;
}

/** What every browser is started with that is driven through its debugging pipe, with a window or without. */
export function pipedBrowserFlags({ profileFolder, hostRules, isRoot }: PipedBrowser): string[] {
  return [
    // It ends when the pipe closes, and so with this program, however that dies.
    '--remote-debugging-pipe',
    // With an administrator's rights, browsers on Windows start themselves anew, and the new one hasn't got the pipe.
    '--do-not-de-elevate',
    '--edge-skip-compat-layer-relaunch',
    `--user-data-dir=${profileFolder}`,
    `--host-resolver-rules=${hostRules.join(', ')}`,
    '--no-first-run',
    '--disable-extensions',
    '--password-store=basic',
    // The browser refuses to start for the root user with its sandbox on.
    ...(isRoot ? ['--no-sandbox'] : []),
  ];
}
