import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { ChromiumWindow } from './chromium_window';
import { Connection } from '../../../shared/devtools/connection';

test('who gets a window that has been closed meanwhile hears of it', async () => {
  const targetInfo = { targetId: 'window', type: 'page', url: 'about:blank' };
  const window = new ChromiumWindow(
    new Connection(new PassThrough(), new PassThrough()),
    { sessionId: 'session', targetInfo, waitingForDebugger: true },
    { url: 'about:blank', pageOrigin: 'http://zuvo.example', shellSource: '', quit: () => undefined },
  );
  window.markClosed();
  const onClosed = vi.fn();
  window.on('closed', onClosed);
  await vi.waitFor(() => expect(onClosed).toHaveBeenCalledOnce());
});
