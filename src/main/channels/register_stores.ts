/*
 * Ties the request channels to the stores and to the safe storage. What a handler returns is sent
 * to the page as the result, and what it throws as a failure.
 */
import type { Log } from '../daily_log';
import type { DocStore } from '../stores/doc_store';
import type { SafeStorage } from '../platform/platform';
import type { PageChannels } from './page_channels';

export function registerStoreChannels(channels: PageChannels, stores: DocStore): void {
  channels.onRequest('store-load', (name) => stores.loadDatabase(name));
  // Unlike 'store-find', this channel hands the page its list as parts, which it can load when it
  // needs them.
  channels.onRequest('store-read', (name) => stores.find(name, {}));
  channels.onRequest('store-find', (name, query) => stores.find(name, query));
  channels.onRequest('store-find-one', (name, query) => stores.findOne(name, query));
  // The answer of `update` is left out, so the page's completion is called without arguments.
  channels.onRequest('store-update', async (name, query, update, options) => {
    await stores.update(name, query, update, options);
    return undefined;
  });
  channels.onRequest('store-insert', (name, documents) => stores.insert(name, documents));
  channels.onRequest('store-remove', (name, query) => stores.remove(name, query));
  channels.onRequest('store-copy-aside', () => stores.copyAside());
}

export function registerSecretChannels(channels: PageChannels, safeStorage: SafeStorage, log: Log): void {
  channels.onRequest('protect-text', (text) => safeStorage.encryptString(text));
  channels.onRequest('unprotect-text', async (text) => {
    try {
      // The `await` is needed: without it a rejected promise would leave the function past the
      // `catch`.
      return await safeStorage.decryptString(text);
    } catch (error) {
      // Signing in again helps; a failure would keep the person out of the program for good.
      log.error(`A protected text could not be read: ${String(error)}`);
      return undefined;
    }
  });
}
