import { updatePatch } from '../shared/derive/change';
import { legacyFeatures } from './core/account';
import type { Core } from './core/core';
import { tidy } from './core/rules/folder';
import { wordsOfStored } from './core/words';
import type { Account } from './http/accounts';
import { addProductTemplates } from './templates/product_templates';

/**
 * Gives the data what this version of the service adds, at each start. Clients that hold everything already learn of it
 * by their messages.
 */
export function upgradeData(core: Core): void {
  core.storage.noteWords(wordsOfStored);
  core.change({ userId: '' }, (work) => {
    const accounts = core.storage.findRecords('account', '');
    const userIds = accounts.map(({ text }) => (JSON.parse(text) as Account).userId);
    for (const template of addProductTemplates(work)) work.tell(userIds, 'RELOAD_ENTITY', template);
    const patches = [updatePatch('legacyFeatures', legacyFeatures)];
    work.apply(
      userIds.map((id) => ({ type: 'USER', id, patches })),
      { isWhole: true },
    );
    for (const userId of userIds) for (const folder of work.linked('FOLDER.user', userId)) tidy(work, folder);
  });
}
