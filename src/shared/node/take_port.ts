import { createServer, type Server } from 'node:net';

/**
 * Takes a port of this machine for a server that is still to come: it listens on what this one answers. Fails when the wanted port is
 * not free; 0 wants any.
 */
export function takePort(wanted = 0): Promise<Server> {
  return new Promise((resolve, reject) => {
    // Whoever comes before that server is there has to come again.
    const server = createServer((socket) => socket.destroy()).once('error', reject);
    server.listen(wanted, '127.0.0.1', () => resolve(server));
  });
}
