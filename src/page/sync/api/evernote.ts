/*
 * Adds to the generated notebook call two calls that take their ids as separate arguments.
 */
import type { RequestHandle } from '../service_types';
import type { CallOptions } from './common';
import { clientOf, ordinary } from './operations';

/** The bridge to the user's notebooks. */
export class Evernote extends clientOf({ getNotebooks: ordinary }) {
  checkMapping(noteGuid: string, done?: CallOptions<'checkMapping'>['done']): RequestHandle {
    return this.call('checkMapping', { params: { noteGuid }, done });
  }

  /**
   * Both ids go into the path; without isRetried the call is made once.
   */
  sendToEvernote(taskId: string, notebookId: string, done?: CallOptions<'sendToEvernote'>['done']): RequestHandle {
    return this.call('sendToEvernote', { params: { taskId, notebookId }, done });
  }
}
