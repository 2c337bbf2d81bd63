import { expect, test } from 'vitest';
import { Events } from '../../base/halvoran/events';
import { SyncDebugger } from './sync_debugger';

test('counts follow the queues, and only a new count flashes', () => {
  const messageQueue = [{ sent: true }, { sent: false }];
  const view = new SyncDebugger();
  view.setOutboundMessageManager({ messageQueue });
  document.body.append(view.render().el);
  const counts = [...view.el.querySelectorAll<HTMLElement>('span')];
  const texts = (): string[] => counts.map((count) => count.textContent ?? '');
  expect(texts()).toEqual(['1', '2', '0', '']);
  for (const count of counts) for (const flash of count.getAnimations()) flash.cancel();
  messageQueue.push({ sent: true });
  Events.trigger('outbound_message_manager/update_sync_debugger');
  expect(texts()).toEqual(['1', '3', '0', '']);
  expect(counts.map((count) => count.getAnimations().length)).toEqual([0, 1, 0, 0]);
  view.remove();
});
