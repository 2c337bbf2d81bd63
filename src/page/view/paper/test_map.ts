import { vi } from 'vitest';
import type { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import { startScreen, type TestScreen } from '../../test_screen';
import { MindMap } from './mindmap';

/** The address of a picture, four times as wide as high. */
export const widePicture = new URL(import.meta.url).pathname.replace('test_map.ts', 'test_picture.svg');

export interface OpenMap {
  screen: TestScreen;
  map: MindMap;
  idea: PaperItem;
  /** A branch that somebody else adds; it is laid out at once. */
  add: (parent: PaperItem, text: string, given?: Partial<PaperItem['attributes']>) => PaperItem;
}

/** A map with its central idea "Garden" in the window. */
export async function openMap(
  given: Partial<Paper['attributes']> = {},
  role?: Parameters<TestScreen['aMap']>[1],
): Promise<OpenMap> {
  const screen = await startScreen();
  const layoutType = given.themeId === 'organic' ? 'PARTIAL' : 'FULL';
  const { paper, idea } = screen.aMap({ themeId: 'box', layoutType, ...given }, role);
  const map = screen.show(new MindMap({ model: paper, entityManager: screen.entityManager }));
  await vi.waitUntil(() => map.modelLoaded);
  const add: OpenMap['add'] = (parent, text, attributes) => {
    const item = screen.aBranch(parent, text, attributes);
    map.runLayout({ animate: false });
    return item;
  };
  return { screen, map, idea, add };
}
