import { spawn } from 'node:child_process';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { Transform } from 'node:stream';
import { createFolder, endProcess, removeFolder } from './program';

export interface RunningService {
  port: number;
  /** Where people reach it, if not on this machine. */
  address?: string;
  end(): Promise<void>;
}

/** The local service alone, for programs that share it. */
export async function startService(args: readonly string[] = []): Promise<RunningService> {
  const folder = createFolder();
  const child = spawn(process.execPath, ['tools/service.js', '--data', folder, '--port', '0', ...args], {
    cwd: join(import.meta.dirname, '..'),
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  for await (const line of createInterface({ input: child.stdout })) {
    const port = /127\.0\.0\.1:(\d+)/.exec(line)?.[1];
    if (port === undefined) continue;
    child.stdout.resume();
    return {
      port: Number(port),
      end: async () => {
        await endProcess(child, 'SIGTERM');
        removeFolder(folder);
      },
    };
  }
  throw new Error('The service did not start');
}

/** The connection of one program to the service: it notes what is asked for, and can be cut. */
export class ServiceLine {
  /** Each request as method and path without its query. */
  readonly requests: string[] = [];
  /** The sign-ins that came with them. */
  readonly tokens = new Set<string | undefined>();
  /** How many bytes a second all connections together carry to the service. */
  rate = Infinity;
  #busyUntil = 0;
  #server: Server | undefined;
  #port = 0;
  readonly #sockets = new Set<Socket>();

  constructor(private readonly servicePort: number) {}

  get url(): string {
    return `http://127.0.0.1:${this.#port}`;
  }

  open(): Promise<void> {
    const server = createServer((socket) => this.#join(socket));
    this.#server = server;
    return new Promise((resolve) => {
      server.listen(this.#port, '127.0.0.1', () => {
        const address = server.address();
        if (typeof address === 'object' && address) this.#port = address.port;
        resolve();
      });
    });
  }

  async cut(): Promise<void> {
    const closed = new Promise((resolve) => this.#server?.close(resolve));
    for (const socket of this.#sockets) socket.destroy();
    await closed;
  }

  /** As after a change of the network: what is open passes nothing on any more, and nobody is told. New connections work. */
  fallSilent(): void {
    for (const end of this.#sockets) end.removeAllListeners('close').unpipe().pause();
  }

  #join(socket: Socket): void {
    const service = connect(this.servicePort, '127.0.0.1');
    socket.on('data', (data) => {
      const text = data.toString('latin1');
      for (const [, method, path] of text.matchAll(/(GET|POST) ([^ ?]+)(?:\?[^ ]*)? HTTP\/1\.1\r/g)) {
        this.requests.push(`${method} ${path}`);
      }
      for (const [, token] of text.matchAll(/\r\nx-auth-token: (\S+)/gi)) this.tokens.add(token);
    });
    for (const end of [socket, service]) {
      this.#sockets.add(end);
      end.on('error', () => undefined);
      end.on('close', () => {
        this.#sockets.delete(end);
        socket.destroy();
        service.destroy();
      });
    }
    socket.pipe(this.#slowly()).pipe(service).pipe(socket);
  }

  #slowly(): Transform {
    return new Transform({
      transform: (data: Buffer, _encoding, done) => {
        const now = Date.now();
        this.#busyUntil = Math.max(now, this.#busyUntil) + (1000 * data.length) / this.rate;
        if (this.#busyUntil - now < 1) done(null, data);
        else setTimeout(() => done(null, data), this.#busyUntil - now);
      },
    });
  }
}
