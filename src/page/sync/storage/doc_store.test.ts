/*
 * Runs the key/value store against an in-memory bridge and checks both what callers get back and
 * which documents are then held. Each test starts with a fresh bridge and a loaded store. Several
 * start calls without awaiting the one before, since the outcome under overlap is what they check.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { KeyValueStore } from './doc_store';
import { MemoryBridge } from './memory_bridge';

describe('the key/value store', () => {
  let bridge: MemoryBridge;
  let store: KeyValueStore;

  beforeEach(async () => {
    vi.spyOn(console, 'log').mockReturnValue();
    vi.spyOn(console, 'error').mockReturnValue();
    bridge = new MemoryBridge();
    store = new KeyValueStore(() => bridge);
    // The bridge fails requests to a database that was never loaded, so this comes before any read
    // or write.
    await store.setup();
  });

  it('keeps one record for a key, also when two new values are on their way', async () => {
    await Promise.all([store.set('locale', 'de'), store.set('locale', 'fr')]);
    await store.set('channelId', 'secret');

    // The two upserts run in call order: the first inserts, the second finds that document and
    // replaces it. One locale and one channelId make two.
    expect(bridge.documents('STORE')).toHaveLength(2);
    expect(await store.get('locale')).toBe('fr');
    expect(await store.get('clientId')).toBeUndefined();
    expect(JSON.stringify(vi.mocked(console.log).mock.calls)).not.toContain('secret');
  });

  it('never holds the token as it is, and reads one that a former version left so', async () => {
    const signIn = { token: 'token-123', service: 'http://service/auth' };
    await store.set('authToken', signIn);
    expect(JSON.stringify(bridge.documents('STORE'))).not.toContain('token-123');
    expect(await store.get('authToken')).toEqual(signIn);

    bridge.databases.get('STORE')?.clear();
    // Written past `set`, so the value is a bare string, and the token comes back without a
    // service.
    bridge.databases.get('STORE')?.set('x', { key: 'authToken', value: 'plain' });
    expect(await store.get('authToken')).toEqual({ token: 'plain' });
  });

  it('stays signed out when that comes while the token is still being protected', async () => {
    // Null needs no protecting and is stored at once. The first call resumes holding turn 1 while
    // the counter is at 2, and writes nothing.
    await Promise.all([store.set('authToken', { token: 'token-123' }), store.set('authToken', null)]);

    expect(await store.get('authToken')).toBeNull();
  });

  it('marks writes in progress on disk until the last has ended, and only then lets the page go', async () => {
    const closes = vi.fn();
    store.setDbUpdateInProgress();
    store.setDbUpdateInProgress();
    await store.whenMarked();
    expect(bridge.valueOf('dbUpdateInProgress')).toBe(true);
    store.unsetDbUpdateInProgress();
    expect(store.getDbUpdatesInProgress(closes)).toBe(1);
    store.unsetDbUpdateInProgress();
    // No write is left, but the false mark isn't stored yet, so the waiter is registered a second
    // time; hence two calls below.
    expect(store.getDbUpdatesInProgress(closes)).toBe(0);
    expect(closes).not.toHaveBeenCalled();
    await vi.waitFor(() => expect(closes).toHaveBeenCalledTimes(2));

    expect(bridge.valueOf('dbUpdateInProgress')).toBe(false);
    expect(store.getDbUpdatesInProgress(closes)).toBe(0);
  });

  it('forgets everything at a sign-out but an interrupted write', async () => {
    await store.set('clientId', 'c1');
    await store.set('dbUpdateInProgress', true);
    await store.clear();

    expect(bridge.documents('STORE')).toMatchObject([{ key: 'dbUpdateInProgress', value: true }]);
  });

  it('tells a store that cannot be read from one without the value', async () => {
    // This failure is raised before the check for a loaded database, so `get` rejects with it too.
    const broken = new MemoryBridge({ failureOf: () => new Error('disk') });
    const unreadable = new KeyValueStore(() => broken);

    await expect(unreadable.setup()).rejects.toThrow('disk');
    await expect(unreadable.get('authToken')).rejects.toThrow('disk');
  });
});
