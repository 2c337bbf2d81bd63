/*
 * Maps the calls by which clients start, fetch messages and follow a stream onto the core of each
 * call. What the core answers for lists and entities is wrapped in JsonText, while `realtime`
 * hands the response to Streams and answers `handled`.
 */
import type { InitRequest } from '../../shared/protocol/routes';
import { notFound } from '../core/refusal';
import type { Accounts } from './accounts';
import { handled, JsonText } from './answers';
import type { Handlers } from './call';
import type { Streams } from './streams';

/** The calls by which clients keep in step; their batches are applied in turns. */
export function syncHandlers(accounts: Accounts, streams: Streams, writeLog: (text: string) => void) {
  return {
    register: ({ core, session }) => core.register(session),
    init: ({ core, session, values }) => {
      const lists = ['projectIds', 'paperIds', 'projectBoardIds', 'discussionIds', 'taskIds', 'paperItemIds'] as const;
      const request: InitRequest = Object.fromEntries(lists.map((name) => [name, values.ids(name)]));
      return new JsonText(core.init(session, request));
    },
    getMessages: ({ core, session, values }) => {
      // This is what makes presenceOf answer 1 for seven minutes to somebody without a stream.
      streams.noteAsking(session.userId);
      return new JsonText(core.getMessages(session, values.number('start'), values.optionalNumber('end')));
    },
    getEntity: ({ core, session, params }) => new JsonText(core.getEntity(session, params.word, params.id)),
    status: () => ({
      status: 'AVAILABLE',
      capabilities: ['CSV_EXPORT', 'DOC_EXPORT', 'PPT_EXPORT', 'PDF_EXPORT', 'IMAGE_EXPORT'],
    }),
    getServerTime: () => ({ serverTime: new Date().toISOString() }),
    log: ({ values }) => {
      writeLog(values.text('logsString'));
      return undefined;
    },
    realtime: ({ core, params, request, response }) => {
      // The session comes from the channel in the path, so its token is checked here before a
      // stream opens.
      const session = core.sessionOfChannel(params.channelId);
      if (!session || !accounts.isValid(session.tokenHash)) throw notFound();
      // Without the header this is NaN, which fails `last > 0` like 0 does, and only new messages
      // follow. After 41 the stream goes on with 42.
      const last = Number(request.headers['last-event-id']);
      streams.open(session, response, last > 0 ? last : undefined);
      return handled;
    },
  } satisfies Handlers;
}
