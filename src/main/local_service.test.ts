import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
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

test('a service may take any time to carry data over while it tells of each portion, and none to be silent', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'service-'));
  const program = join(dataFolder, 'service.mjs');
  const asked = join(dataFolder, 'asked');
  // In place of the real one: it tells of as many portions as the test asks for.
  writeFileSync(
    program,
    `import { readFileSync, rmSync } from 'node:fs';
    setInterval(() => {
      let count = 0;
      try {
        count = Number(readFileSync(${JSON.stringify(asked)}, 'utf8'));
      } catch {}
      if (count > 0) rmSync(${JSON.stringify(asked)});
      for (; count > 0; count--) console.log('{"isUpgrading":true}');
    }, 5);`,
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const ended = vi.fn<(text: string) => void>();
  const service = await LocalService.create({
    program,
    dataFolder,
    origin: '',
    log: { info: () => undefined, error: ended },
  });
  onTestFinished(async () => {
    vi.useRealTimers();
    await service.stop();
    rmSync(dataFolder, { recursive: true });
  });
  let hear: ((state: string) => void) | undefined;
  const next = (): Promise<string> => new Promise((resolve) => (hear = resolve));
  service.onUpgrade((state) => hear?.(state));
  service.start();
  // The first three are nothing to speak of.
  for (const count of [4, 1, 1]) {
    const told = next();
    writeFileSync(asked, String(count));
    expect(await told).toBe('running');
    vi.advanceTimersByTime(14_000);
  }
  expect(ended).not.toHaveBeenCalled();
  const told = next();
  vi.advanceTimersByTime(1000);
  expect(await told).toBe('halted');
  expect(ended).toHaveBeenCalledWith('The local service ended with SIGKILL');
});

test.each([
  ['missing', false],
  ['damaged', false],
  ['full', true],
])('a service that ends with the fault "%s" is started again by itself: %s', async (kind, isStarted) => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'service-'));
  const program = join(dataFolder, 'service.mjs');
  writeFileSync(program, `console.log('{"kind":"${kind}","path":""}');`);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const ended = new Promise<void>((resolve) => {
    const log = { info: () => undefined, error: () => resolve() };
    void LocalService.create({ program, dataFolder, origin: '', log }).then((service) => {
      onTestFinished(async () => {
        vi.useRealTimers();
        await service.stop();
        rmSync(dataFolder, { recursive: true });
      });
      service.start();
    });
  });
  await ended;
  // A backup may be on its way to where data are missing.
  expect(vi.getTimerCount()).toBe(Number(isStarted));
});
