// `npm run kit`: serves the page that shows all controls, and renews it with each change.
import { createServer } from 'vite';
import { pageConfig } from './parts.js';

const server = await createServer({ configFile: false, ...pageConfig });
await server.listen();
console.log(`${server.resolvedUrls?.local[0]}kit.html`);
