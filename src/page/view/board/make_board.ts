/*
 * Makes a new board of any of the three kinds from a plan, and sees its contents through to the
 * end. The adder for the kind puts the board into the store, invitations follow, and a plan with a
 * source then queues an import message. Until that message is answered the board is marked as
 * waiting, and the mark lives in memory, so resumeFillings sets it again from the unanswered
 * messages after a restart. A refused import ends the wait too, but leaves the board without the
 * source's contents and tells the person.
 */
import { getRandomAvatarPaletteId } from '../../../shared/avatar_palette';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import type { DefaultView } from '../../../shared/protocol/fields/project';
import type { ClientMessageRecord, MessageResult } from '../../../shared/protocol/message';
import { Alert } from '../../base/alert/alert';
import { conf } from '../../base/conf';
import { serverNow } from '../../base/server_time/server_time';
import { genKey } from '../../../shared/rich_text';
import { increment, track } from '../../base/tracking/tracking';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import { getOwnerPermissions } from '../../model/permissions/permissions';
import type { Project } from '../../model/project';
import type { ProjectBoard } from '../../model/project_board';
import type { ShellEntityManager } from '../app/contracts';
import { signedInUser } from '../common/signed_in';
import { type Invitee, sendInvites } from '../members/invites';
import { awaitContents } from './filling';
import { type AnyBoard, findBoard, kindOf } from './kinds';

/**
 * One shape serves all kinds, and each adder reads only the fields that concern it. The how of a
 * source chooses between the two import messages of a kind, 'copy' or 'template'.
 */
export interface BoardPlan {
  name: string;
  description?: string | null;
  isTemplate?: boolean;
  /** Where its contents come from. */
  source?: { id: string; how: 'template' | 'copy' } | undefined;
  invitees?: readonly Invitee[];
  /** Of a mind map without a source. */
  style?: string | null | undefined;
  /** Of a task board. */
  defaultView?: DefaultView | null | undefined;
  includeCompletedTasks?: boolean | undefined;
  /** Where nobody was asked whether the tasks are to be one's own. */
  assignToNobody?: boolean;
  /** Of a whiteboard: the task board that its tasks go to. */
  defaultProjectId?: string | undefined;
}

/** The board is there at once. The service hears of it first, then of its members, then of its contents. */
export function makeBoard(entityManager: ShellEntityManager, kind: BoardKind, plan: BoardPlan): AnyBoard {
  const board = adders[kind](entityManager, plan);
  sendInvites(entityManager, board, plan.invitees ?? [], { isDuringCreation: true });
  // A map with a source gets no central idea here, as its items are to come with the import;
  // leaveEmpty adds one if that is refused. The other kinds simply start empty without a source.
  if (plan.source) askForContents(entityManager, board, plan.source, plan);
  else if (board instanceof Paper) addCentralIdea(entityManager, board);
  return board;
}

/**
 * The creator is at once createdBy, ownerUserId and the sole first member, with the ADMIN group.
 * The same type goes into the attributes and into getOwnerPermissions, so the permissions fit a
 * template or a normal board. A description left out becomes null.
 */
function commonAttributes(store: EntityStore, kind: BoardKind, { name, description = null, isTemplate }: BoardPlan) {
  const user = signedInUser(store);
  const { id } = user;
  const type = isTemplate ? ('TEMPLATE' as const) : ('NORMAL' as const);
  const owner = { _id: crypto.randomUUID(), userId: id, addedBy: id, addedAt: serverNow() };
  return {
    name,
    description,
    type,
    createdBy: id,
    ownerUserId: id,
    members: [{ ...owner, permissionGroup: 'ADMIN' as const }],
    permissions: getOwnerPermissions(user, kind, { type }),
  };
}

/** Each is marked as loaded: the service can't be asked for a board that it has not heard of yet. */
const adders = {
  PAPER(entityManager: ShellEntityManager, plan: BoardPlan): Paper {
    // The source is looked up in the local store only. If it is not there, the looks fall back to
    // the style, though the import is still asked for by id.
    const source = entityManager.getCollection('PAPER').get(plan.source?.id)?.attributes;
    const style = plan.style ?? 'speed';
    // A source found wins over plan.style. Otherwise 'organic' gives themeId 'organic' and
    // layoutType 'PARTIAL', while no style at all gives themeId 'speed' and no layoutType.
    const looks = source
      ? pick(
          source,
          'themeId',
          'layoutType',
          'boardFontFamily',
          'backgroundColor',
          'dark',
          'captureMode',
          'branchThickness',
        )
      : { themeId: style, ...(style === 'organic' && { layoutType: 'PARTIAL' as const }) };
    const attributes = {
      ...commonAttributes(entityManager, 'PAPER', plan),
      ...looks,
      boardFontSize: source?.boardFontSize ?? 36,
      taskBarV2: true,
      thumbnailPalette: getRandomAvatarPaletteId(),
    };
    const paper = entityManager.addEntity({ entityType: 'PAPER', attributes });
    entityManager.setPaperLoaded(paper, conf.supportOffline);
    sendWebEvent('Paper', 'Create');
    track('paper create');
    increment('#paper created');
    return paper;
  },

  PROJECT(entityManager: ShellEntityManager, plan: BoardPlan): Project {
    const source = entityManager.getCollection('PROJECT').get(plan.source?.id);
    const hasSubCategories = source
      ? source.get('allowWorkflowSubCategories')
      : signedInUser(entityManager).get('defaultAllowWorkflowSubCategories');
    // Dates of dependent tasks update by themselves only on a board planned as 'GANTT' that is no
    // template. A plan without a defaultView becomes 'CANVAS' and so gets false.
    const attributes = {
      ...commonAttributes(entityManager, 'PROJECT', plan),
      defaultView: plan.defaultView ?? 'CANVAS',
      allowWorkflowSubCategories: hasSubCategories ?? false,
      autoUpdateDependantTaskDates: !plan.isTemplate && plan.defaultView === 'GANTT',
    };
    const project = entityManager.addEntity({ entityType: 'PROJECT', attributes });
    entityManager.setProjectLoaded(project, conf.supportOffline);
    sendWebEvent(plan.isTemplate ? 'Templates' : 'Project', 'Create');
    track('project create');
    increment('#projects created');
    return project;
  },

  PROJECT_BOARD(entityManager: ShellEntityManager, plan: BoardPlan): ProjectBoard {
    const source = entityManager.getCollection('PROJECT_BOARD').get(plan.source?.id)?.attributes;
    // The looks and voting come from the source if the store has it, but defaultProjectId comes
    // from the plan alone: a copy does not take over the source's task board.
    const attributes = {
      ...commonAttributes(entityManager, 'PROJECT_BOARD', plan),
      ...(source && pick(source, 'backgroundColor', 'boardFontFamily', 'voting')),
      defaultProjectId: plan.defaultProjectId ?? null,
    };
    const whiteboard = entityManager.addEntity({ entityType: 'PROJECT_BOARD', attributes });
    entityManager.setProjectBoardLoaded(whiteboard, conf.supportOffline);
    return whiteboard;
  },
};

/**
 * Skips undefined values, so the new record has no key for them; null, false and 0 are copied as
 * they are.
 */
function pick<T extends object, K extends keyof T>(record: T, ...names: K[]): Partial<Pick<T, K>> {
  const picked: Partial<Pick<T, K>> = {};
  for (const name of names) if (record[name] !== undefined) picked[name] = record[name];
  return picked;
}

function addCentralIdea(store: EntityStore, paper: Paper): PaperItem {
  const user = signedInUser(store);
  const text = paper.getName();
  const font = user.getSetting('defaultFontFamily');
  const styles = [...(font ? [`fontfamily-${font}`] : []), 'fontsize-36', 'verylarge'];
  // Each style covers the whole text: for a board named 'Plan', every range has offset 0 and
  // length 4. The text of the block and that of the item must stay the same string, or the ranges
  // no longer fit.
  const inlineStyleRanges = styles.map((style) => ({ offset: 0, length: text.length, style }));
  const block = { key: genKey(), text, type: 'unstyled', depth: 0, inlineStyleRanges, entityRanges: [], data: {} };
  return store.addEntity({
    entityType: 'PAPER_ITEM',
    populateCreatedByObject: true,
    attributes: {
      type: 'mainidea',
      paperId: paper.id,
      createdBy: user.id,
      relative: { x: 500, y: 500 },
      width: 130,
      height: 80,
      text,
      richText: { entityMap: {}, blocks: [block] },
    },
  });
}

function askForContents(
  store: EntityStore,
  board: AnyBoard,
  { id, how }: NonNullable<BoardPlan['source']>,
  { includeCompletedTasks, assignToNobody }: BoardPlan,
): void {
  // Marks the board as waiting before the message is queued, so there is no moment in which it
  // looks complete while its contents are still to come.
  const processedCallback = followFilling(store, board);
  const send: EntityStore['queueCustomMessage'] = (message) =>
    store.queueCustomMessage({ ...message, processedCallback });
  const isCopy = how === 'copy';
  switch (kindOf(board)) {
    case 'PAPER': {
      const to = { destinationPaperId: board.id };
      return isCopy
        ? send({ messageType: 'IMPORT_PAPER_INTO_PAPER', data: { ...to, sourcePaperId: id } })
        : send({ messageType: 'IMPORT_TEMPLATE_INTO_PAPER', data: { ...to, templatePaperId: id } });
    }
    case 'PROJECT': {
      // includeCompletedTasks is left out only when undefined, so an explicit false is sent.
      // assignToNobody is sent only when true.
      const to = {
        destinationProjectId: board.id,
        ...(includeCompletedTasks !== undefined && { includeCompletedTasks }),
        ...(assignToNobody && { assignToNobody }),
      };
      return isCopy
        ? send({ messageType: 'IMPORT_PROJECT_INTO_PROJECT', data: { ...to, sourceProjectId: id } })
        : send({ messageType: 'IMPORT_TEMPLATE_INTO_PROJECT', data: { ...to, templateProjectId: id } });
    }
    case 'PROJECT_BOARD': {
      const to = { destinationProjectBoardId: board.id };
      return isCopy
        ? send({ messageType: 'IMPORT_PROJECT_BOARD_INTO_PROJECT_BOARD', data: { ...to, sourceProjectBoardId: id } })
        : send({ messageType: 'IMPORT_TEMPLATE_INTO_PROJECT_BOARD', data: { ...to, templateProjectBoardId: id } });
    }
  }
}

/** The board waits until the answer is given the result of its import. */
function followFilling(store: EntityStore, board: AnyBoard): (result: MessageResult) => void {
  const endWait = awaitContents(board);
  return ({ status, error }) => {
    // leaveEmpty runs before the wait ends, so whoever waits on whenFilled finds the refusal mark
    // and the central idea already in place. A status of 200 skips it, while 300 and above count
    // as refused.
    if (status >= 300) leaveEmpty(store, board, error?.code === 'BOARD_TOO_LARGE');
    endWait();
  };
}

/**
 * The counterpart of askForContents: it must know every message type sent there, or a board filled
 * by an unknown type would not go on waiting after a restart. Other messages, and boards that the
 * store lacks, give undefined.
 */
function findDestination(store: EntityStore, { type, data }: ClientMessageRecord): AnyBoard | undefined {
  if (type === 'IMPORT_TEMPLATE_INTO_PAPER' || type === 'IMPORT_PAPER_INTO_PAPER')
    return findBoard(store, 'PAPER', data.destinationPaperId);
  if (type === 'IMPORT_TEMPLATE_INTO_PROJECT' || type === 'IMPORT_PROJECT_INTO_PROJECT')
    return findBoard(store, 'PROJECT', data.destinationProjectId);
  if (type === 'IMPORT_TEMPLATE_INTO_PROJECT_BOARD' || type === 'IMPORT_PROJECT_BOARD_INTO_PROJECT_BOARD')
    return findBoard(store, 'PROJECT_BOARD', data.destinationProjectBoardId);
  return undefined;
}

/** After a restart, the boards whose contents the service has not copied yet go on waiting for them. */
export function resumeFillings(entityManager: ShellEntityManager): void {
  const outbound = entityManager.getOutboundMessageManager();
  for (const message of outbound.getUnansweredMessagesForUser(entityManager.user?.id ?? '')) {
    // A message that already has a callback is passed over. Following it again would replace the
    // board's importLoading, and those waiting for the event name of the first one would never
    // hear it.
    const board = !outbound.getMessageProcessedCallback(message._id) && findDestination(entityManager, message);
    if (board) outbound.setMessageProcessedCallback(message._id, followFilling(entityManager, board));
  }
}

/** The contents were refused. A map is of no use without its central idea. */
function leaveEmpty(store: EntityStore, board: AnyBoard, isTooLarge: boolean): void {
  board.marks.isImportRefused = true;
  // The idea is added only to a map with no items, so one that already has some doesn't get a
  // second, and a map deleted during the wait is left alone. The alert is shown in either case.
  const isBare = board instanceof Paper && !store.getCollection('PAPER_ITEM').filterByPaperId(board.id).length;
  if (isBare && !board.isDeleted()) addCentralIdea(store, board);
  const name = board.getName();
  Alert.error(
    isTooLarge
      ? i18n.getSingular('The contents of "{{name}}" could not be copied. There is too much of them for one copy.', {
          name,
        })
      : i18n.getSingular(
          'The contents of "{{name}}" could not be copied. What it was to be made from may have been deleted, or is no longer shared with you.',
          { name },
        ),
  );
}
