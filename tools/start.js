// `npm start`: installs what is missing, builds what has changed, then becomes the program.
import { existsSync, readFileSync } from 'node:fs';
import { setUp } from './setup.js';

setUp();
const { build } = await import('./build.js');
await build();
if (process.env['npm_lifecycle_event'] === 'start') endWithParent();
const program = new URL('../dist/main/main.js', import.meta.url).href;
await import(program);

/** A signal to npm ends npm and perhaps its shell, but doesn't reach this process. */
function endWithParent() {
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
