// `npm start`: installs what is missing, builds what has changed, then becomes the program.
import { setUp } from './setup.js';

setUp();
const { build } = await import('./build.js');
await build();
if (process.env['npm_lifecycle_event'] === 'start') endWithParent();
const program = new URL('../dist/main/main.js', import.meta.url).href;
await import(program);

/** A signal to npm ends npm and its shell, but doesn't reach this process. */
function endWithParent() {
  const parent = process.ppid;
  const timer = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(timer);
    process.kill(process.pid, 'SIGTERM');
  }, 250);
  timer.unref();
}
