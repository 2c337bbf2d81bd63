import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findFreePort, LocalService } from './local_service';

test('programs that start at the same time with the same last port each get one of their own', async () => {
  const last = await findFreePort();
  const log = { info: () => undefined, error: () => undefined };
  const services = await Promise.all(
    Array.from({ length: 3 }, () => {
      const dataFolder = mkdtempSync(join(tmpdir(), 'service-'));
      onTestFinished(() => rmSync(dataFolder, { recursive: true }));
      writeFileSync(join(dataFolder, 'port'), String(last));
      return LocalService.create({ program: '', dataFolder, origin: '', log });
    }),
  );
  const addresses = new Set(services.map(({ address }) => address));
  for (const service of services) await service.stop();
  expect(addresses.size).toBe(3);
  expect(addresses).toContain(`127.0.0.1:${last}`);
});
