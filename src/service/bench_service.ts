import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { Worker } from 'node:worker_threads';
import { build } from '../../tools/build';
import { root } from '../../tools/parts';
import type { ServiceReport } from '../shared/service_report';
import { type Json, TestClient } from './test_service';

/** Another client, in a thread of its own: what this one does would hold it up. */
const asking = `
  const { parentPort, workerData: { url, headers } } = require('node:worker_threads');
  let [longest, start] = [0, performance.now()];
  parentPort.on('message', () => {
    parentPort.postMessage(Math.max(longest, performance.now() - start));
    longest = 0;
  });
  (async () => {
    for (;;) {
      start = performance.now();
      await fetch(url, { headers }).then((answer) => answer.text()).catch(() => undefined);
      longest = Math.max(longest, performance.now() - start);
      await new Promise((next) => setTimeout(next, 50));
      start = performance.now();
    }
  })();
`;

/** The service as it runs with everybody, in a process of its own, for measurements of how long people wait. */
export class BenchService {
  url = '';
  readonly #folder = mkdtempSync(join(tmpdir(), 'service-bench-'));
  #process: ChildProcess | undefined;
  #asker: Worker | undefined;

  async start(): Promise<void> {
    await build(['service']);
    const args = [join(root, 'dist/service/main.js'), '--data', this.#folder, '--with-parent'];
    const program = spawn(process.execPath, args, { stdio: ['pipe', 'pipe', 'inherit'] });
    this.#process = program;
    const port = await new Promise<number>((resolve) =>
      createInterface({ input: program.stdout }).on('line', (line) => {
        const told = JSON.parse(line) as ServiceReport;
        if ('port' in told) resolve(told.port);
      }),
    );
    this.url = `http://127.0.0.1:${port}`;
  }

  async signUp(name: string): Promise<TestClient> {
    const client = new TestClient(this.url);
    const person = { fullname: name, email: `${name}@example.org`, password: 'correct horse' };
    client.token = String((await client.post('/auth/signup', person)).body['authToken']);
    await client.register();
    client.userId = String(((await client.init())['user'] as Json)['_id']);
    return client;
  }

  /** From now on somebody else asks every 50 ms. */
  async beginAsking(): Promise<void> {
    const { token, clientId } = await this.signUp('asker');
    const headers = { 'X-Auth-Token': token, 'X-Client-Id': clientId };
    this.#asker = new Worker(asking, { eval: true, workerData: { url: `${this.url}/api/v2/notifications`, headers } });
  }

  /** How long that one has waited since the last call. */
  async longestWait(): Promise<number> {
    const answer = new Promise<number>((resolve) => this.#asker?.once('message', resolve));
    this.#asker?.postMessage('');
    return answer;
  }

  async close(): Promise<void> {
    await this.#asker?.terminate();
    this.#process?.kill('SIGKILL');
    rmSync(this.#folder, { recursive: true, force: true });
  }
}
