/*
 * Leads a person through the dialogs that make, copy, share and set up boards, and answers with
 * the board made, if any. The longer ways run inside one helper that loads the dialogs, blurs the
 * screen and tells when all dialogs are being ended. Loops bring the person back to the choice or
 * the settings after a step that made nothing. Making a board and opening it are separate steps:
 * the plain makers leave the opening to their caller, while duplicating and working from templates
 * go through a helper that does both.
 */
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { lazy } from '../../base/lazy';
import { openDialog } from '../../base/overlay/dialog';
import { blurBehind, dialogs as allDialogs } from '../../base/overlay/modal';
import { Paper } from '../../model/paper';
import { Project } from '../../model/project';
import type { ShellEntityManager } from '../app/contracts';
import type { FadeOption } from './board_dialog';
import { dropMember } from './changes';
import { type CreateOptions, type CreateRequest, readRequest } from './create_options';
import type { CreateBoard } from './create_dialog';
import { whenFilled } from './filling';
import { importMaps } from './import_flow';
import { type AnyBoard, isSharedTemplate, kindOf, openBoard } from './kinds';
import type { ViewPicker } from './view_picker';

// The ways through the dialogs of boards, from the first one to the last. They outlive the screen that began them.

const code = lazy(() => import('./dialogs'));
/**
 * Loaded apart from the other dialogs, so its code is fetched only when somebody asks for an AI
 * map.
 */
const brainstorm = lazy(() => import('../ai/create_brainstorm'));

/**
 * Undefined means that there is no board to go on with: the person cancelled, or the way ended in
 * something else, such as an import or the opening of a shared template.
 */
type Made = Promise<AnyBoard | undefined>;

/** The screen stays blurred from one dialog to the next. */
async function blurred<T>(run: (dialogs: typeof code.now, ended: AbortSignal) => Promise<T>): Promise<T> {
  // Loading comes before the blur, so a failed load rejects without leaving the screen blurred.
  const dialogs = await code.load();
  const endBlur = blurBehind();
  const ending = new AbortController();
  // The controller serves twice: its signal tells the running steps to stop, and the object itself
  // is the context by which `off` finds this listener again. As each call has its own, a nested
  // call takes away only its own listener.
  allDialogs.on('ending', () => ending.abort(), ending);
  // `finally` takes away listener and blur whether the steps succeed or fail, and passes their
  // result or error on.
  return run(dialogs, ending.signal).finally(() => {
    allDialogs.off(undefined, undefined, ending);
    endBlur();
  });
}

// Making a board. The caller files and opens it.

export const createBoard = (entityManager: ShellEntityManager, kind: BoardKind, options: CreateOptions = {}): Made =>
  blurred(async (dialogs) => (await openDialog(new dialogs.CreateBoard(entityManager, kind, options)))?.board);

/** For the shell, which holds the dialog itself. */
export const makeCreateDialog =
  (kind: BoardKind) =>
  async (request: CreateRequest & { entityManager: ShellEntityManager }): Promise<CreateBoard> =>
    new (await code.load()).CreateBoard(request.entityManager, kind, readRequest(kind, request));

export const makeViewPicker = async (): Promise<ViewPicker> => new (await code.load()).ViewPicker();

export const createAiMap = (entityManager: ShellEntityManager, fade: FadeOption = {}): Made =>
  blurred(async () => {
    // Loaded within the blur, so the screen is already blurred while this code is on its way.
    const { CreateBrainstorm } = await brainstorm.load();
    const dialog = new CreateBrainstorm({ ...fade, entityManager, title: i18n.getSingular('New AI map') });
    return (await openDialog(dialog))?.board;
  });

/** Whoever cancels the second step is back at the choice. */
export const chooseNewBoard = (
  entityManager: ShellEntityManager,
  entityType: BoardKind,
  {
    showBlankBoards,
    prefilledUsers,
  }: Pick<CreateOptions, 'prefilledUsers'> & { showBlankBoards?: boolean | undefined } = {},
): Made =>
  blurred(async ({ BoardChooser }, ended) => {
    // Only the first chooser may fade in. On later rounds the screen is still blurred from the
    // round before.
    for (let showFade = true; ; showFade = false) {
      const choice = await openDialog(new BoardChooser({ entityManager, entityType, showBlankBoards, showFade }));
      // Closing the chooser itself is the one cancel that leaves the whole way.
      if (!choice) return undefined;
      if (choice.wantsImport) {
        // A successful import ends here with undefined, since it hands no board to the caller. A
        // cancelled one leads back to the chooser, unless all dialogs are being ended.
        if ((await importMaps(entityManager, { showFade: false })) || ended.aborted) return undefined;
        continue;
      }
      // A template wins over a blank choice. The people and `showFade` stand after the spread, so
      // nothing in the choice can override them.
      const options = {
        ...(choice.template ? fromTemplate(choice.template) : choice.blank),
        prefilledUsers,
        showFade: false,
      };
      // Both ways call `blurred` again inside this one. The outer blur is held until the loop
      // ends, so the screen doesn't clear between the dialogs.
      const board = await (choice.blank?.ai
        ? createAiMap(entityManager, options)
        : createBoard(entityManager, entityType, options));
      // Without the check of the signal, ending all dialogs would look like a cancelled second
      // step and open the chooser once more.
      if (board || ended.aborted) return board;
    }
  });

/**
 * For a whiteboard both values are undefined. A map gives only its theme, a project only its
 * default view.
 */
const looksOf = (board: AnyBoard): CreateOptions => ({
  style: board instanceof Paper ? board.getThemeId() : undefined,
  defaultView: board instanceof Project ? board.get('defaultView') : undefined,
});

/**
 * `templateId` marks a board begun from a template, whereas duplicates and saved templates pass
 * `sourceId`.
 */
const fromTemplate = (template: AnyBoard): CreateOptions => ({
  ...looksOf(template),
  templateId: template.id,
  name: template.getName(),
  description: template.getDescription(),
});

// Making a board from another one, and opening it

async function createAndOpen(entityManager: ShellEntityManager, like: AnyBoard, options: CreateOptions): Made {
  // The looks of the model board come first, so the given options win. Saving a `radial` map as a
  // template passes the style `radial` together with the type `TEMPLATE`.
  const board = await createBoard(entityManager, kindOf(like), { ...looksOf(like), ...options });
  if (board) openBoard(board);
  return board;
}

/**
 * The new board opens by itself once made; a caller that opens the answer too would do it twice.
 */
export const duplicateBoard = (entityManager: ShellEntityManager, board: AnyBoard, fade: FadeOption = {}): Made =>
  createAndOpen(entityManager, board, { ...fade, sourceId: board.id, showIncludeCompletedTasksCheckbox: true });

export const saveAsTemplate = (entityManager: ShellEntityManager, board: AnyBoard, fade: FadeOption = {}): Made =>
  createAndOpen(entityManager, board, {
    ...fade,
    type: 'TEMPLATE',
    sourceId: board.id,
    showIncludeCompletedTasksCheckbox: true,
  });

/** A template of somebody else is looked at first. */
export async function startFromTemplate(entityManager: ShellEntityManager, template: AnyBoard): Made {
  // A template that isn't a shared one is used at once.
  if (!isSharedTemplate(template, entityManager.user))
    return createAndOpen(entityManager, template, fromTemplate(template));
  openBoard(template);
  // Nothing has been made yet, so there is no board to answer with.
  return undefined;
}

/** One of our templates gives a board. A shared one gives a template of the person's own, which takes its place. */
export async function copyTemplate(entityManager: ShellEntityManager, template: AnyBoard): Made {
  if (template.isZuvoTemplate()) return createAndOpen(entityManager, template, fromTemplate(template));
  const options = { type: 'TEMPLATE', sourceId: template.id, importingSharedTemplate: true } as const;
  // `sourceId` together with the type `TEMPLATE` makes the result a template again, not a board
  // made from one.
  const copy = await createAndOpen(entityManager, template, options);
  if (!copy) return undefined;
  // The steps below depend on the filled copy: the mark of a refused import is read after this
  // wait, and the person leaves the shared template only after that.
  await whenFilled(copy);
  // Only with the copy in hand is the shared one given up.
  if (copy.marks.isImportRefused) return copy;
  dropMember(entityManager, template, entityManager.user?.id);
  // A false answer keeps the copy, which `createAndOpen` has already opened, for editing.
  if (!(await askToStartFrom(kindOf(copy)))) return copy;
  // Whoever cancels this second dialog still has the new template, so the copy is the answer then.
  return (await createAndOpen(entityManager, copy, fromTemplate(copy))) ?? copy;
}

/**
 * The texts are keyed by kind, so a new `BoardKind` without an entry here fails the type check at
 * `texts[kind]`.
 */
function askToStartFrom(kind: BoardKind): Promise<boolean> {
  const texts = {
    PAPER: {
      text: i18n.getSingular('Do you want to edit it or create a new Mind Map from it?'),
      confirmButtonText: i18n.getSingular('Create New Mind Map'),
    },
    PROJECT: {
      text: i18n.getSingular('Do you want to edit it or create a new Task Board from it?'),
      confirmButtonText: i18n.getSingular('Create New Task Board'),
    },
    PROJECT_BOARD: {
      text: i18n.getSingular('Do you want to edit it or create a new Whiteboard from it?'),
      confirmButtonText: i18n.getSingular('Create New Whiteboard'),
    },
  };
  const title = i18n.getSingular('You have created a new template');
  const cancelButtonText = i18n.getSingular('Edit');
  // Turns the callback of the alert into a promise, so that `copyTemplate` can wait for the answer
  // in line.
  return new Promise((answer) => {
    Alert.custom({ ...texts[kind], title, type: 'info', showCancelButton: true, cancelButtonText }, answer);
  });
}

// People and settings

export async function addPeople(
  entityManager: ShellEntityManager,
  model: AnyBoard,
  fade: FadeOption = {},
): Promise<void> {
  // Checked before the dialogs are loaded. From the settings this counts as a step that made no
  // board, so they come back after the warning.
  if (!model.hasMemberAddPermission()) {
    return Alert.warn(i18n.getSingular("You don't have the permission to add people to this board"));
  }
  const { AddMembers } = await code.load();
  await openDialog(new AddMembers({ ...fade, entityManager, model }));
}

export async function inviteFollowers(
  entityManager: ShellEntityManager,
  model: AnyBoard,
  fade: FadeOption = {},
): Promise<void> {
  const { InviteFollowers } = await code.load();
  await openDialog(new InviteFollowers({ ...fade, entityManager, model }));
}

/**
 * The settings dialog answers with one of these keys. Every entry must take the entity manager,
 * the board and the fade option in this order, and a board in its answer closes the settings for
 * good.
 */
const followUps = {
  addMembers: addPeople,
  addFollowers: inviteFollowers,
  duplicate: duplicateBoard,
  saveAsTemplate,
};
export type FollowUp = keyof typeof followUps;

/** The settings come back after each dialog that they lead to, unless it has made a board, which is then answered. */
export const openBoardSettings = (entityManager: ShellEntityManager, model: AnyBoard): Made =>
  blurred(async ({ BoardSettings }, ended) => {
    // Asked anew before each opening, because the board may have been deleted in the meantime, and
    // settings of a deleted board must not come back.
    for (let showFade = true; !model.isDeleted(); showFade = false) {
      const result = await openDialog(new BoardSettings({ entityManager, model, showFade }));
      if (!result) break;
      // The blur still stands, so the next dialog opens without a fade of its own.
      const made = await followUps[result.followUp](entityManager, model, { showFade: false });
      if (made) return made;
      // Adding people or a cancelled copy makes no board and leads back to the settings, but not
      // when all dialogs are being ended.
      if (ended.aborted) break;
    }
    return undefined;
  });
