import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../tools/bench/figure';
import { DocStore } from './doc_store';

test('figures of the local stores', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'stores-'));
  const stores = new DocStore(folder);
  await stores.loadDatabase('TASK');
  const documents = Array.from({ length: 50_000 }, (_value, n) => ({ _id: `id${n}`, title: 'x'.repeat(250), n }));
  await stores.insert('TASK', documents);
  expect((await stores.find('TASK', {})).parts.length).toBeGreaterThan(10);

  report({
    name: 'read 50,000 stored documents',
    value: await medianMs(5, () => stores.find('TASK', {})),
    unit: 'ms',
    limit: 300,
    yardstick: {
      name: 'with each one parsed',
      value: await medianMs(5, () => stores.find('TASK', { _id: { $ne: 'none' } })),
    },
    minRatio: 1.2,
  });
  const edits = documents.slice(0, 1000);
  const store = (document: { _id: string }): Promise<void> =>
    stores.update('TASK', { _id: document._id }, document, { upsert: true });
  report({
    name: 'store 1,000 edits',
    value: await medianMs(5, () => Promise.all(edits.map(store))),
    unit: 'ms',
    limit: 150,
    yardstick: {
      name: 'one after another',
      value: await medianMs(1, async () => {
        for (const document of edits) await store(document);
      }),
    },
    minRatio: 1,
  });
  stores.close();
  rmSync(folder, { recursive: true });
});
