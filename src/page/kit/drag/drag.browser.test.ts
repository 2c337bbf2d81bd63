import { afterEach, expect, it } from 'vitest';
import { cdp } from 'vitest/browser';
import '../../css/index.css';
import { makeDraggable } from './drag';
import { makeDropTarget } from './drop_target';
import { makeSortable } from './sortable';

it('probe', async () => {
  const seen: string[] = [];
  document.body.innerHTML = '<div style="position:fixed;inset:0" id=x></div>';
  for (const t of ['pointerdown', 'pointermove', 'pointerup'])
    window.addEventListener(t, (e) => seen.push(`${t} ${(e as PointerEvent).clientX},${(e as PointerEvent).clientY}`));
  const session = cdp() as unknown as { send(m: string, p: object): Promise<void> };
  const send = (type: string, x: number, y: number) =>
    session.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', buttons: 1, clickCount: 1 });
  await send('mouseMoved', 100, 100);
  await send('mousePressed', 100, 100);
  await send('mouseMoved', 200, 300);
  await send('mouseReleased', 200, 300);
  await new Promise((d) => setTimeout(d, 100));
  console.log(seen.join('\n'), innerWidth, innerHeight, JSON.stringify([...document.body.computedStyleMap()].filter(([n]) => n.startsWith('--')).length));
});
