// Puts the code that every start needs into a few files. Left alone, the bundler cuts it into more than a hundred, by the screens
// that share each piece, and fetching those takes longer than running them.
import { join } from 'node:path';

const page = join(import.meta.dirname, '../src/page').replaceAll('\\', '/');

/** What `start.ts` loads, in the order in which it may: each stage must be able to run without the later ones. */
const stages = {
  ground: `${page}/start.ts`,
  guest: `${page}/controller/in_browser.ts`,
  alerts: `${page}/base/alert/alert.ts`,
  application: `${page}/controller/halvoran.ts`,
};

/** @param {string} name */
const isLaterStage = (name) => name !== 'ground' && Object.hasOwn(stages, name);

/** @returns {import('vite').Plugin} */
export function startChunks() {
  /** @type {Map<string, string>} */
  const stageOf = new Map();
  return {
    name: 'start-chunks',
    apply: 'build',
    config: () => ({
      build: {
        rolldownOptions: {
          output: {
            codeSplitting: {
              includeDependenciesRecursively: false,
              groups: [{ debugName: 'stages', name: (id) => stageOf.get(id) }],
            },
          },
        },
      },
    }),
    buildEnd() {
      for (const [stage, first] of Object.entries(stages)) {
        const ids = new Set([first]);
        for (const id of ids) for (const imported of this.getModuleInfo(id)?.importedIds ?? []) ids.add(imported);
        for (const id of ids) if (!stageOf.has(id)) stageOf.set(id, stage);
      }
      // The first waits for the later stages, which could never import from its file. The second is for browsers alone.
      stageOf.delete(stages.ground);
      stageOf.delete(stages.guest);
    },
    /** They are fetched and compiled while the first stage runs. */
    transformIndexHtml: (_html, { bundle = {} }) =>
      Object.values(bundle)
        .filter(
          (file) => file.type === 'chunk' && (isLaterStage(file.name) || file.facadeModuleId === stages.application),
        )
        .map(({ fileName }) => ({
          tag: 'link',
          attrs: { rel: 'modulepreload', crossorigin: true, href: `/${fileName}` },
          injectTo: 'head',
        })),
  };
}
