/*
 * Answers with the task board that belongs to a map and creates it on the first request, handing
 * back what has to be delivered to others.
 */
import type { Core, Session } from '../core/core';
import { entityAnswer } from '../core/entity_answer';
import { held } from '../core/entity';
import { linkedProjectFields } from '../core/linked_project';
import type { LongText } from '../core/payload';
import { requireRight, requireSight } from '../core/rights';
import type { Delivery } from '../core/work';

/** The task board that holds the tasks of a map's branches; it is made when somebody first needs it. */
export function linkedProject(
  core: Core,
  session: Session,
  paperId: string,
): { text: LongText; deliveries: Delivery[] } {
  const paper = core.work(session).require('PAPER', paperId);
  requireSight(core.work(session), held('PAPER', paper), session.userId);
  let deliveries: Delivery[] = [];
  if (core.work(session).linked('PROJECT.parentBoardId', paperId).length === 0) {
    // Seeing the map is enough to open an existing board; making one needs the right to change the
    // map.
    requireRight(held('PAPER', paper), 'update', session.userId);
    deliveries = core.change(session, (work) => {
      // The board belongs to the map's maker, whoever asks first; the asker steps in if no maker
      // is stored.
      work.create('PROJECT', { ...linkedProjectFields(paper), createdBy: paper.createdBy ?? session.userId });
    });
  }
  // Looks again after the change, so one path serves old and new boards.
  const work = core.work(session);
  const [project] = work.linked('PROJECT.parentBoardId', paperId);
  if (!project) throw new Error('the linked task board is missing');
  return { text: entityAnswer(work, held('PROJECT', project), core.lastNumber(session.userId)), deliveries };
}
