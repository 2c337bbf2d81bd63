/*
 * Asks a real shell for a map and looks at the options sent out with `app/content/updated`. They
 * carry the `MindMap` view, while the caller's own object must still have `paperId` as its only
 * key.
 */
import { expect, test } from 'vitest';
import { Events } from '../../base/halvoran/events';
import { startScreen } from '../../test_screen';
import { MindMap } from '../paper/mindmap';
import { maps } from './map_screen';

test('a map tells its view to those who follow the content, not to those who asked for it', async () => {
  await maps.load();
  const screen = await startScreen();
  const options = { paperId: screen.aMap().paper.id };
  const records: Readonly<Record<string, unknown>>[] = [];
  const app = screen.showShell();
  app.listenTo(Events, 'app/content/updated', ({ opts }) => records.push(opts));
  app.renderContent('paper', options);
  await expect.poll(() => records.length).toBe(1);
  expect(records[0]?.['mindmap']).toBeInstanceOf(MindMap);
  expect(Object.keys(options)).toEqual(['paperId']);
});
