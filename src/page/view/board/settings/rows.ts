/*
 * Builds the rows that need more than a plain attribute of the board, next to a few that do not.
 * Each function takes the form, reads the present value from the board or the store and returns
 * templates whose write functions change it. Where the value goes differs: attributes are written
 * to the board through form.field, the theme to the user, the folder to the folder entities, and
 * Live Share through its own functions.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import {
  DefaultPermissionGroupAddMembers,
  DefaultPermissionGroupDeleteEntities,
  Visibilities,
} from '../../../../shared/protocol/fields/entries';
import { type Theme, Themes } from '../../../../shared/protocol/fields/user';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import {
  getDefaultPermissionGroupAddMemberLabel,
  getDefaultPermissionGroupDeleteEntityLabel,
  getVisibilityLabel,
} from '../../../model/board_labels';
import type { Project } from '../../../model/project';
import { User } from '../../../model/user';
import { updateUser } from '../../../model/user_state';
import {
  liveShareRole,
  mayFollow,
  maySwitchLiveShare,
  setFollowing,
  startLiveShare,
  stopLiveShare,
} from '../live_share';
import { moveToFolder } from '../move_to_folder';
import type { SettingsForm } from './form';

/** What the ordinary members may do. */
export const drawMemberRights = (form: SettingsForm): TemplateResult[] => [
  form.select({
    ...form.field('defaultPermissionGroupAddMembers'),
    label: i18n.getSingular('Adding people'),
    value: form.board.attributes.defaultPermissionGroupAddMembers,
    values: Object.values(DefaultPermissionGroupAddMembers),
    textOf: getDefaultPermissionGroupAddMemberLabel,
  }),
  form.select({
    ...form.field('defaultPermissionGroupDeleteEntities'),
    label: i18n.getSingular('Deleting'),
    value: form.board.attributes.defaultPermissionGroupDeleteEntities,
    values: Object.values(DefaultPermissionGroupDeleteEntities),
    textOf: getDefaultPermissionGroupDeleteEntityLabel,
  }),
];

export function drawTaskBoardRows(form: SettingsForm, project: Project): TemplateResult[] {
  // The empty key labels a board on which no view is stored. It is missing from the values below,
  // so it cannot be picked there.
  const views = {
    CANVAS: i18n.getSingular('Canvas'),
    WORKFLOW: i18n.getSingular('Workflow'),
    GANTT: i18n.getSingular('Gantt'),
    '': i18n.getSingular('Not chosen'),
  };
  return [
    form.select({
      ...form.field('visibility'),
      label: i18n.getSingular('Visibility'),
      note: project.isPublic() ? i18n.getSingular('Anybody who has the link can read it.') : undefined,
      value: project.get('visibility'),
      values: Object.values(Visibilities),
      textOf: getVisibilityLabel,
    }),
    form.select<keyof typeof views>({
      name: 'defaultView',
      label: i18n.getSingular('Default view'),
      value: project.get('defaultView') ?? '',
      values: ['CANVAS', 'WORKFLOW', 'GANTT'],
      textOf: (view) => views[view],
      // The type of view still includes the empty string, which is stored as null.
      write: (view) => form.field('defaultView').write(view || null),
    }),
    form.switch({
      ...form.field('allowWorkflowSubCategories'),
      label: i18n.getSingular('Sub-categories in the Workflow view'),
      value: project.get('allowWorkflowSubCategories') ?? false,
    }),
    drawTheme(form, project),
  ];
}

/** It is the person's own, and kept with them. */
function drawTheme(form: SettingsForm, { id }: Project): TemplateResult {
  const { store } = form;
  // 'account' means that the person has set no theme for this board, so the one of their account
  // applies; the note then tells which that is.
  const value = store.user?.getProjectSettings2(id)?.theme ?? 'account';
  const theme = User.GetThemeLabel(store.user?.get('theme') ?? 'DEFAULT');
  return form.select<Theme | 'account'>({
    name: 'theme',
    label: i18n.getSingular('Your color theme'),
    note: value === 'account' ? i18n.getSingular('Your account theme is {{theme}}.', { theme }) : undefined,
    value,
    values: ['account', ...Object.values(Themes)],
    textOf: (key) => (key === 'account' ? i18n.getSingular('Account theme') : User.GetThemeLabel(key)),
    // Goes into the user's settings under the id of this board, so nobody else's view changes.
    // Choosing 'account' writes null in place of a theme.
    write: (key) =>
      updateUser(
        store,
        new PatchBuilder().updateByKey('projectSettings2', id, 'theme', key === 'account' ? null : key).getPatches(),
      ),
  });
}

/**
 * The membership is stored in the folders and not on the board. Moving a board from folder A to B
 * therefore changes two entities: A loses the entry and B gets it at its end.
 */
export function drawFolder(form: SettingsForm): TemplateResult {
  const { store, board } = form;
  const folders = store.getCollection('FOLDER');
  // Falls back to 'No folder' for the empty choice and for an id that the collection does not
  // have.
  const nameOf = (id: string): string => folders.get(id)?.get('name') ?? i18n.getSingular('No folder');
  return form.select({
    name: 'folder',
    label: i18n.getSingular('Folder'),
    value: board.getFolder(store)?.id ?? '',
    values: ['', ...folders.orderByName().pluck('_id')],
    textOf: nameOf,
    // For the empty choice no folder is found, so the board is taken out of its folder and put
    // into no other.
    write: (id) => moveToFolder(store, [board], folders.get(id)),
  });
}

/**
 * The role of the current user drives the row: it sets the switch, the note and the button ahead
 * of the switch. The switch is on as soon as somebody presents, so a bystander sees it on without
 * following.
 */
export function drawLiveShare(
  form: SettingsForm,
  { invite, close }: Record<'invite' | 'close', () => void>,
): TemplateResult {
  const { store, board, variant } = form;
  const role = liveShareRole(board, store.user?.id);
  // Undefined while nobody presents; the note then explains what Live Share does.
  const name = store.getCollection('USER').get(board.getPresentation()?.presenter)?.getDisplayName();
  const button = (label: string, run: () => void): TemplateResult =>
    html`<button type="button" class="btn small" @click=${run}>${label}</button>`;
  // Closes the settings after the change. Who may not follow gets no button, whichever role they
  // have.
  const follow = (label: string, isFollowing: boolean): unknown => {
    const run = (): void => {
      setFollowing(store, board, isFollowing);
      close();
    };
    return mayFollow(board) ? button(label, run) : nothing;
  };
  // All of them are built on each draw and one is taken by role. That costs little, as the
  // handlers run on a click only.
  const offers = {
    none: nothing,
    presenter: button(i18n.getSingular('Invite followers'), invite),
    bystander: follow(i18n.getSingular('Follow'), true),
    follower: follow(i18n.getSingular('Stop following'), false),
  };
  return form.switch(
    {
      name: 'presentation',
      label: i18n.getSingular('Live Share'),
      note:
        name && role !== 'presenter'
          ? i18n.getSingular('{{name}} is presenting.', { name })
          : i18n.getSingular('Members who follow you see what you see.'),
      value: role !== 'none',
      isDisabled: !maySwitchLiveShare(board, store.user?.id),
      // The classic variant starts without zooming; for a PAPER that leaves out the fields
      // autozoom and fullscreen.
      write: (isOn) =>
        isOn ? startLiveShare(store, board, { hasZooming: !variant.isClassic }) : stopLiveShare(store, board),
    },
    offers[role],
  );
}
