/*
 * Drives Streams with a stub for Core and a Writable that never finishes a write, so the client
 * never drains. Events of about 1 KB go out in full for 100 texts; of 10,000 they stop soon after
 * 256 KB, near 260. The spy comes after `open`, whose greeting isn't counted.
 */
import type { ServerResponse } from 'node:http';
import { Writable } from 'node:stream';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Core } from '../core/core';
import { Streams } from './streams';

test('What was changed together is written at once; what is very much waits on disk until a client has read', () => {
  const streams = new Streams({ lastNumber: () => 1, storage: { readMessages: () => [] } } as unknown as Core);
  onTestFinished(() => streams.close());
  const writtenOf = (count: number): number => {
    const response = Object.assign(new Writable({ write: () => undefined }), { writeHead: () => undefined });
    streams.open({ userId: 'ann' }, response as unknown as ServerResponse);
    const write = vi.spyOn(response, 'write');
    const texts = Array<string>(count).fill(JSON.stringify({ _id: 'x'.repeat(1000) }));
    streams.push([{ userId: 'ann', number: 2, texts }]);
    return write.mock.calls.length;
  };
  expect(writtenOf(100)).toBe(100);
  expect(writtenOf(10_000)).toBeLessThan(300);
});
