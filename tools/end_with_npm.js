import { existsSync, readFileSync } from 'node:fs';

/** A signal to npm ends npm and perhaps its shell, but doesn't reach this process. */
export function endWithNpm() {
  // On Windows a process keeps its parent's number for life, and asking for it takes long.
  if (!process.env['npm_lifecycle_event'] || process.platform === 'win32') return;
  const parents = findParents();
  const timer = setInterval(() => {
    if (findParents() === parents) return;
    clearInterval(timer);
    process.kill(process.pid, 'SIGTERM');
  }, 200);
  timer.unref();
}

/** The shell that npm starts this process with and, where the system tells, npm. */
function findParents() {
  const status = `/proc/${process.ppid}/status`;
  const npm = existsSync(status) ? /^PPid:\s*(\d+)/m.exec(readFileSync(status, 'utf8'))?.[1] : '';
  return `${process.ppid} ${npm}`;
}
