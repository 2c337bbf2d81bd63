import { join } from 'node:path';
import { emojiPictures } from './emoji/pictures.js';
import { startChunks } from './start_chunks.js';

export const root = join(import.meta.dirname, '..');

/** The page, also served by the development server. @type {import('vite').InlineConfig} */
export const pageConfig = {
  root: join(root, 'src/page'),
  publicDir: join(root, 'public'),
  base: '/',
  plugins: [emojiPictures(), startChunks()],
  build: {
    outDir: join(root, 'dist/page'),
    emptyOutDir: false,
    target: 'chrome133',
    // Share links open in Safari, too.
    cssTarget: ['chrome133', 'safari26'],
    modulePreload: { polyfill: false },
    // A strict content policy lets no `data:` style sheets and scripts pass.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 10_000,
    // On a slow machine the first start would answer with advice on plugins.
    rolldownOptions: { checks: { bundlerTimings: false } },
  },
};

/** With what it starts beside itself. @param {string} name @param {string[]} others @returns {import('vite').InlineConfig} */
function nodeProgram(name, others = []) {
  return {
    root,
    publicDir: false,
    build: {
      ssr: true,
      rollupOptions: { input: [`src/${name}/main.ts`, ...others].map((file) => join(root, file)) },
      outDir: join(root, `dist/${name}`),
      emptyOutDir: true,
      target: 'node20',
      minify: false,
      sourcemap: true,
    },
  };
}

/** What `dist` is made of. @type {Record<string, { sources: string[], config: import('vite').InlineConfig }>} */
export const parts = {
  main: { sources: ['src/main', 'src/shared'], config: nodeProgram('main') },
  service: {
    sources: ['src/service', 'src/shared'],
    config: nodeProgram('service', ['src/service/exports/exporter.ts']),
  },
  page: {
    sources: ['src/page', 'src/shared', 'public', 'tools/emoji/pictures.js', 'tools/start_chunks.js'],
    config: pageConfig,
  },
  /** The window layer's script beside the page. */
  shell: {
    sources: ['src/page/base/shell'],
    config: {
      root,
      publicDir: false,
      build: {
        lib: {
          entry: join(root, 'src/page/base/shell/shell.ts'),
          formats: ['iife'],
          name: 'shell',
          fileName: () => 'shell.js',
        },
        outDir: join(root, 'dist/shell'),
        emptyOutDir: true,
        target: 'chrome133',
      },
    },
  },
};
