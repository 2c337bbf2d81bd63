import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { report } from '../../../../tools/bench/figure';
import { settle } from '../../base/halvoran/settle';
import { drags } from '../../kit/drag/drag';
import { nextFrame, TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { boardKinds, refOf } from '../folder/boards';
import { Home } from './home';

test('figures of a home with 5,000 boards in 300 folders', { timeout: 120_000 }, async () => {
  await page.viewport(1440, 900);
  const screen = await startScreen();
  const members = ['Ben', 'Cleo', 'Dan', 'Eve'].map((name) => screen.aUser(name));
  settle(() => {
    const boards = Array.from({ length: 5000 }, (_, at) =>
      screen.aBoard(boardKinds[at % 3] ?? 'PAPER', { name: `Board ${at}` }, { members }),
    );
    for (let at = 0; at < 300; at++) {
      screen.put('FOLDER', {
        name: `Folder ${at}`,
        documents: boards.filter((_, index) => index % 300 === at).map(refOf),
      });
    }
  });
  await nextFrame();

  let start = performance.now();
  const home = screen.show(new Home({ entityManager: screen.entityManager }));
  home.loadView('all');
  await nextFrame();
  await nextFrame();
  report({ name: 'the home stands', value: performance.now() - start, unit: 'ms', limit: 500 });

  let value = NaN;
  home.listenToDom(window, 'pointermove', () => (start = performance.now()), { capture: true });
  home.listenTo(drags, 'start', () => (value = (home.el.offsetHeight && performance.now()) - start));
  const mouse = new TestMouse();
  await mouse.press(home.el.querySelector('.document-list-item') ?? home.el);
  await mouse.move({ x: 100, y: 300 });
  expect(home.el.querySelectorAll('.droppable-active').length).toBeGreaterThan(300);
  await mouse.release();
  report({ name: 'a drag starts', value, unit: 'ms', limit: 50 });
});
