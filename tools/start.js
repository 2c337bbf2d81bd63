// `npm start`: installs what is missing, builds what has changed, then becomes the program.
import { setUp } from './setup.js';

setUp();
const { build } = await import('./build.js');
await build();
const program = new URL('../dist/main/main.js', import.meta.url).href;
await import(program);
