// `npm start`: installs what is missing, builds what has changed, then becomes the program.
import { endWithNpm } from './end_with_npm.js';
import { setUp } from './setup.js';

setUp();
const { build } = await import('./build.js');
await build();
endWithNpm();
const program = new URL('../dist/main/main.js', import.meta.url).href;
await import(program);
