import { updatePatch } from '../../shared/derive/change';
import { missingIn } from '../../shared/missing_in';
import { addContacts } from '../core/client/custom/members';
import { type BoardKind, type Held, isBoard } from '../core/entity';
import { kindOfWord } from '../core/core';
import { admitGuest, endVisit, guestsToForget, requirePublicBoard } from '../core/guests';
import { invalid, notFound, Refusal } from '../core/refusal';
import { requireRight, requireSight } from '../core/rights';
import { isGuest, readersByMap, readersOf, sightOf } from '../core/sight';
import type { Work } from '../core/work';
import type { Accounts } from '../http/accounts';
import type { Handlers } from '../http/call';
import { hashPassword } from '../http/secrets';
import type { Streams } from '../http/streams';

const maxContacts = 20;
/** Letters that come along with an invitation, as its screen has it: they are stored for each of the people. */
const maxWords = 500;

function findBoard(work: Work, word: string, id: string): Held<BoardKind> {
  const one = work.get(id);
  if (!one || one.kind !== kindOfWord(word) || !isBoard(one) || one.entity.deleted) throw notFound();
  return one;
}

/** People, and boards that are open to everybody. */
export const sharingHandlers = (accounts: Accounts, streams: Streams): Handlers => ({
  addUserContacts: ({ core, session: { userId }, values, push }) => {
    const emails = values.texts('contactEmails');
    if (emails.length > maxContacts) throw invalid('contactEmails');
    const assignToTaskId = values.optionalId('assignToTaskId');
    const data = { emails, ...(assignToTaskId && { assignToTaskId }) };
    const words = values.optionalText('customInviteMessage')?.trim().slice(0, maxWords);
    // Without the client: it leaves out what it has made itself, and holds none of these messages.
    push(core.change({ userId }, (work) => addContacts(work, data, words)));
    return undefined;
  },
  updateUserName: ({ core, session, values, push }) => {
    const fullname = values.text('fullname').trim();
    if (fullname === '' || fullname.length > 127) throw invalid('fullname');
    const { userId } = session;
    push(core.change(session, (work) => work.update('USER', userId, [updatePatch('fullname', fullname)])));
    return undefined;
  },
  updateMarketingEmailsV2: ({ core, session, values, push }) => {
    const { userId } = session;
    const { email } = core.work(session).require('USER', userId);
    const account = accounts.find(email);
    if (account) accounts.save(email, { ...account, marketingEmails: values.flag('marketingEmails') });
    const patches = [updatePatch('needToUpdateMarketingEmailsV2', false)];
    push(core.change(session, (work) => work.update('USER', userId, patches)));
    return undefined;
  },
  updatePublicBoardPassword: async ({ core, session, params, values, left, push }) => {
    const requireBoard = (): Held<BoardKind> => {
      const board = findBoard(core.work(session), params.word, params.id);
      requireSight(core.work(session), board, session.userId);
      requireRight(board, 'update/visibility', session.userId);
      return board;
    };
    requireBoard();
    const password = values.text('password');
    const hash = password === '' ? undefined : await hashPassword(password.slice(0, 1024), left);
    // The right may have gone while the password was worked on.
    const board = requireBoard();
    const { storage } = core;
    push(
      storage.transaction(() => {
        const readersNow = (work: Work): string[] => [...readersOf(work, board), ...readersByMap(work, board)];
        const readers = readersNow(core.work(session));
        storage.writeRecord('board-password', params.id, hash);
        // Whoever knew the old password has to give the new one.
        for (const { key } of storage.findRecords('board-access', `${params.id}/`)) {
          storage.writeRecord('board-access', key, undefined);
        }
        const patches = [updatePatch('publicPasswordSet', hash !== undefined)];
        return core.change(session, (work) => {
          work.update(board.kind, params.id, patches);
          work.tell(missingIn(readersNow(work), readers), 'DELETE_ENTITY', { type: board.kind, id: params.id });
          work.reloadByMap(board, missingIn(readers, readersByMap(work, board)));
        });
      }),
    );
    return undefined;
  },
  authenticatePublicBoard: async ({ core, session, params, values, left }) => {
    const board = findBoard(core.work(session), params.word, params.id);
    const sight = sightOf(core.work(session), board, session.userId);
    if (sight === 'no') throw notFound();
    const { storage } = core;
    const stored = storage.readRecord('board-password', params.id);
    // Members need none, others have given it, and it may have been taken away while somebody was typing it.
    if (sight === 'yes' || stored === undefined) return undefined;
    // Everybody can be as many guests, and have as many accounts, as they like: their guesses count together.
    if (!(await accounts.tryPassword(params.id, values.text('password'), stored, left))) {
      throw new Refusal(422, 'AUTHENTICATION_FAILED');
    }
    // By now another password may count.
    if (storage.readRecord('board-password', params.id) === stored) {
      storage.writeRecord('board-access', `${params.id}/${session.userId}`, '1');
    }
    return undefined;
  },
  visitPublicBoard: ({ core, session, values, request, push }) => {
    const work = core.work(session);
    const board = requirePublicBoard(work, values.id('entityId'));
    // A page that is loaded anew keeps its guest, with the name and the password that they gave.
    const isBack = isGuest(work.find('USER', session.userId)) && sightOf(work, board, session.userId) !== 'no';
    if (isBack) return { authToken: String(request.headers['x-auth-token']) };
    for (const id of guestsToForget(work, board, streams.presenceOf)) push(core.change({ userId: id }, endVisit));
    const userId = core.environment.newId();
    push(core.change({ userId }, (admission) => admitGuest(admission, board)));
    return { authToken: accounts.newToken(userId) };
  },
  checkForPublicVisibility: ({ core, params }) => {
    const one = core.work({ userId: '' }).get(params.id);
    const isKind = one?.kind === kindOfWord(params.word);
    return !!one && isKind && isBoard(one) && sightOf(core.work({ userId: '' }), one, '') !== 'no';
  },
});
