// `npm run service`: the local service alone, for all who start their window with `npm start -- --service URL`.
import { endWithNpm } from './end_with_npm.js';
import { setUp } from './setup.js';

// Only drawn exports need a browser, and a server seldom has one.
setUp({ needsBrowser: false });
const { build } = await import('./build.js');
// It also hands the page to those who open a share link.
await build(['service', 'page']);
endWithNpm();
const program = new URL('../dist/service/main.js', import.meta.url).href;
await import(program);
