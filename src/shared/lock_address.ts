/**
 * Where a program listens as long as it has something for itself: others find it there, and the place is free when it
 * has ended, however it died. No system clears these places, and they are the same in every terminal. On macOS a program
 * that was killed leaves a file behind, at which nobody answers.
 */
export function lockAddress(name: string, platform: string, home: string): string {
  if (platform === 'win32') return `\\\\.\\pipe\\${name}`;
  if (platform === 'linux') return `\0${name}`;
  // Of a longer path than 103 bytes the end would be cut off.
  return `${home}/Library/Application Support/${name.slice(0, 20)}`;
}
