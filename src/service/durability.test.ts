import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { build } from 'vite';
import type { ServiceReport } from '../shared/service_report';
import { type Json, TestClient } from './test_service';

/** Below the repository, where the program finds its packages. */
const folder = mkdtempSync(join(import.meta.dirname, '../../node_modules/.service-test-'));
let running: ChildProcess | undefined;

beforeAll(async () => {
  const root = join(import.meta.dirname, '../..');
  const output = { ssr: join(import.meta.dirname, 'main.ts'), outDir: folder, target: 'node20' };
  await build({ configFile: false, publicDir: false, logLevel: 'error', root, build: output });
});
afterAll(() => {
  running?.kill('SIGKILL');
  rmSync(folder, { recursive: true, force: true });
});

async function start(): Promise<string> {
  const program = spawn(process.execPath, [join(folder, 'main.js'), '--data', join(folder, 'data'), '--with-parent'], {
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  running = program;
  const port = await new Promise<number>((resolve) =>
    createInterface({ input: program.stdout }).on('line', (line) => {
      const told = JSON.parse(line) as ServiceReport;
      if ('port' in told) resolve(told.port);
    }),
  );
  return `http://127.0.0.1:${port}`;
}

async function kill(): Promise<void> {
  const program = running;
  if (!program || (program.exitCode ?? program.signalCode) !== null) return;
  const ended = new Promise((resolve) => program.once('exit', resolve));
  program.kill('SIGKILL');
  await ended;
}

test(
  'a service killed at any moment has applied every accepted message exactly once',
  { timeout: 180_000 },
  async () => {
    let ann = new TestClient(await start());
    const signup = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };
    ann.token = String((await ann.post('/auth/signup', signup)).body['authToken']);
    await ann.register();
    const taskId = await ann.createTask({ name: 'Count' });

    let count = 0;
    for (let round = 0; round < 8; round++) {
      const batches = Array.from({ length: 12 }, () => {
        const messages: Json[] = [];
        for (let index = 0; index < 10; index++) {
          messages.push({
            ...ann.message('UPDATE_ENTITY', { type: 'TASK', id: taskId, patches: [] }),
            _id: randomUUID(),
          });
        }
        return messages;
      });
      const accepted = new Set<Json[]>();
      const sending = Promise.allSettled(
        batches.map(async (batch) => {
          if ((await ann.sync(...batch)) === 204) accepted.add(batch);
        }),
      );
      await new Promise((resolve) => setTimeout(resolve, 3 + round * 7));
      await kill();
      await sending;

      const restarted = new TestClient(await start());
      ann = Object.assign(restarted, { token: ann.token, clientId: ann.clientId });
      // What was not confirmed comes again, as clients do.
      for (const batch of batches) if (!accepted.has(batch)) await ann.sync(...batch);
      count += batches.flat().length;
      const { body } = await ann.entity('tasks', taskId);
      expect(body['task']).toMatchObject({ version: 1 + count });
    }
  },
);

test(
  'uploads that a kill interrupts leave nothing behind, and accepted ones are whole',
  { timeout: 180_000 },
  async () => {
    await kill();
    let ann = new TestClient(await start());
    const signup = { fullname: 'Bob', email: 'bob@example.org', password: 'correct horse' };
    const token = String((await ann.post('/auth/signup', signup)).body['authToken']);
    const content = 'x'.repeat(2_000_000);
    const kept: string[] = [];
    /** One file after the other, until the service is gone. */
    const upload = async (client: TestClient): Promise<void> => {
      const request = { filename: 'a.png', filesize: content.length, contentType: 'image/png', public: true };
      const { url, form } = (await client.post('/api/v2/upload-locations', request)).body as unknown as Location;
      const body = new FormData();
      body.append('file', new Blob([content]));
      expect((await fetch(form.url, { method: 'POST', body })).status).toBe(204);
      kept.push(new URL(url).pathname);
      await upload(client);
    };
    for (let round = 0; round < 4; round++) {
      ann.token = token;
      const uploads = Promise.allSettled([upload(ann), upload(ann), upload(ann)]);
      const before = kept.length;
      await vi.waitUntil(() => kept.length > before + round, { interval: 7 });
      await kill();
      await uploads;
      ann = new TestClient(await start());
      expect(readdirSync(join(folder, 'data/uploads/unfinished'))).toEqual([]);
    }
    for (const path of kept) expect((await (await fetch(ann.url + path)).text()).length).toBe(content.length);
  },
);

interface Location {
  url: string;
  form: { url: string };
}

test('the service ends with the program that started it', async () => {
  const program = running;
  const ended = new Promise((resolve) => program?.once('exit', resolve));
  program?.stdin?.end();
  expect(await ended).toBe(0);
});

test(
  'whoever owns the data sets a forgotten password, while no service runs on them',
  { timeout: 180_000 },
  async () => {
    const setPassword = (input: string, data = 'data'): number | null => {
      const args = [join(folder, 'main.js'), '--data', join(folder, data), '--set-password', 'Lost@example.org'];
      return spawnSync(process.execPath, args, { input }).status;
    };
    await kill();
    const signup = { fullname: 'Lost', email: 'lost@example.org', password: 'forgotten one' };
    const { body } = await new TestClient(await start()).post('/auth/signup', signup);
    expect(setPassword('brand new one\nbrand new one\n')).toBe(1);
    await kill();
    const inputs = ['short\nshort\n', 'brand new one\nbrand new two\n', 'brand new one\nbrand new one\n'];
    expect(inputs.map((input) => setPassword(input))).toEqual([1, 1, 0]);
    expect([setPassword('', 'elsewhere'), existsSync(join(folder, 'elsewhere'))]).toEqual([1, false]);

    const client = new TestClient(await start());
    const logIn = async (password: string): Promise<number> =>
      (await client.post('/auth/login', { ...signup, password })).status;
    expect([await logIn('forgotten one'), await logIn('brand new one')]).toEqual([422, 200]);
    // The client must know its own ended sign-in from one that other data never had.
    const codes: unknown[] = [];
    for (const token of [String(body['authToken']), 'unknown']) {
      client.token = token;
      const { status, body: answer } = await client.post('/api/v2/register', {});
      codes.push(status, (answer['error'] as Json)['code']);
    }
    expect(codes).toEqual([401, 'SIGN_IN_ENDED', 401, 'AUTHENTICATION_REQUIRED']);
  },
);
