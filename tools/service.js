// `npm run service`: the local service alone, for example for `npm start -- --service URL`.
import { spawn } from 'node:child_process';
import { setUp } from './setup.js';

setUp();
const { build } = await import('./build.js');
const given = process.argv.slice(2);
const isAsking = given.some((arg) => arg.startsWith('--set-password'));
// The service hands the page to those who open a share link.
await build(isAsking ? ['service'] : ['service', 'page']);
const defaults = { '--data': '.cache/service', '--port': '8080', '--origin': 'http://halvoran.localhost' };
const missing = Object.entries(defaults).filter(([name]) => !given.some((arg) => arg.split('=')[0] === name));
// It ends when its input closes, so that it never outlives this process.
const child = spawn(process.execPath, ['dist/service/main.js', '--with-parent', ...missing.flat(), ...given], {
  stdio: [isAsking ? 'inherit' : 'pipe', 'inherit', 'inherit'],
});
child.on('exit', (code) => (process.exitCode = code ?? 1));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill('SIGTERM'));
