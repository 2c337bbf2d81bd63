import { changesBoard } from '../../shared/derive/board';
import type { Patch } from '../../shared/protocol/patch';
import { held, type Step } from './entity';
import { afterBoard, stampBoard } from './rules/board';
import { afterElement, afterGroup, afterPaperItem } from './rules/contents';
import { afterDiscussion, afterDiscussionMessage } from './rules/discussion';
import { afterFolder } from './rules/folder';
import { afterReminder, judgeDateReminder } from './rules/reminder';
import { afterDependency, afterTask } from './rules/task';
import { afterMeeting } from './rules/meeting';
import { afterTeam, afterUser } from './rules/user';
import type { Work } from './work';
import { forgetWriting } from './writing';

/**
 * What the service draws from a change, in the transaction of that change. Clients make the same changes to their own
 * copies only and never send them; both sides call the functions in `shared/derive`. People who no longer see
 * the thing may still have records about it, such as a reminder: these must not tell them of the change.
 */
export function rulesAfter(work: Work, step: Step, patches?: readonly Patch[]): void {
  switch (step.kind) {
    case 'TASK':
      afterTask(work, step.before, step.after);
      break;
    case 'DEPENDENCY':
      afterDependency(work, step.before, step.after);
      break;
    case 'GROUP':
      afterGroup(work, step.before, step.after);
      break;
    case 'PROJECT':
    case 'PAPER':
    case 'PROJECT_BOARD':
      afterBoard(work, step);
      break;
    case 'PAPER_ITEM':
      afterPaperItem(work, step.before, step.after);
      break;
    case 'PROJECT_BOARD_ITEM':
      afterElement(work, step.before, step.after);
      break;
    case 'DISCUSSION':
      afterDiscussion(work, step.before, step.after);
      break;
    case 'DISCUSSION_MESSAGE':
      afterDiscussionMessage(work, step.before, step.after);
      break;
    case 'USER':
      afterUser(work, step.before, step.after);
      break;
    case 'REMINDER':
      afterReminder(work, step.before, step.after);
      break;
    case 'DATE_REMINDER':
      judgeDateReminder(work, step.after);
      break;
    case 'USER_GROUP':
      afterTeam(work, step.before, step.after);
      break;
    case 'VIDEO_MEETING':
      afterMeeting(work, step.before, step.after);
      break;
    case 'FOLDER':
      afterFolder(work, step.before, step.after);
      break;
    case 'NOTIFICATION':
    case 'TASK_FEED_ITEM':
    case 'USER_TASK_DATA':
    case 'IMPORT_JOB':
    case 'EXPORT_JOB':
    case 'FROG':
      break;
  }
  if (step.before?.deleted && !step.after.deleted) forgetWriting(work, held(step.kind, step.after));
  if (!patches || changesBoard(patches)) stampBoard(work, step);
}
