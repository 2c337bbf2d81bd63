import { afterEach, expect, test, vi } from 'vitest';
import { LocalService } from './local_service';

const { execPath } = process;
afterEach(() => {
  process.execPath = execPath;
});

test('a service that could not be started holds up no end', async () => {
  const log = { info: vi.fn(), error: vi.fn() };
  const service = await LocalService.create({ program: '', dataFolder: '', origin: '', log });
  process.execPath = '/missing/node';
  await expect(service.start()).rejects.toThrow('ENOENT');
  await service.stop();
});
