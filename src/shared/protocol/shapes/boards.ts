import { isRecord } from '../../json';
import {
  type Check,
  type Checks,
  fields,
  flag,
  id,
  key,
  listOf,
  number,
  oneOf,
  optional,
  orNull,
  recordOf,
  relied,
  text,
} from '../check';
import {
  type BoardFields,
  type BoardMember,
  DefaultPermissionGroupAddMembers,
  DefaultPermissionGroupDeleteEntities,
  type Presentation,
  Visibilities,
} from '../fields/entries';
import { folderDocumentTypes } from '../fields/folder';
import { BoardPermissionGroups, LayoutTypes, LevelWidths, PaperTypes } from '../fields/paper';
import { DefaultViews, ProjectPermissionGroups, ProjectTypes } from '../fields/project';
import { ProjectBoardTypes } from '../fields/project_board';
import type { EntityFields } from '../kinds';
import {
  colour,
  filled,
  fontSize,
  idOrNull,
  instantOrNull,
  markupOrNull,
  permissions,
  picture,
  pictureOrNull,
  rank,
  stamp,
  textOrNull,
  texts,
} from './entries';

const share = fields<Presentation>({
  presenter: id,
  followers: relied(texts),
  selected: relied(texts),
  focused: optional(textOrNull),
  depth: optional(orNull(rank)),
  autohide: optional(flag),
  fullscreen: optional(flag),
  autozoom: optional(flag),
  view: optional(textOrNull),
});

/** Followers may still be coming and going when the presenter has ended it. */
const presentation: Check<Presentation | null> = {
  read: (value, ...how) => (isRecord(value) && !value['presenter'] ? null : orNull(share).read(value, ...how)),
  empty: null,
};

const board = <G extends string>(permissionGroup: Check<G>): Checks<BoardFields<G>> => ({
  name: relied(text),
  description: markupOrNull,
  members: relied(
    listOf(fields<BoardMember<G>>({ _id: text, userId: id, permissionGroup, addedBy: text, addedAt: stamp })),
  ),
  archived: relied(flag),
  archivedAt: relied(instantOrNull),
  archivedBy: idOrNull,
  defaultPermissionGroupDeleteEntities: oneOf(DefaultPermissionGroupDeleteEntities, 'YES'),
  defaultPermissionGroupAddMembers: oneOf(DefaultPermissionGroupAddMembers, 'YES'),
  visibility: relied(oneOf(Visibilities, 'PRIVATE')),
  publicPasswordSet: flag,
  presentation,
  createdBy: optional(id),
  ownerUserId: optional(id),
  inactiveOwner: optional(flag),
  permissions: optional(permissions),
  previewImageUrl: optional(pictureOrNull),
  thumbnailUrl: optional(pictureOrNull),
  caption: optional(markupOrNull),
  lastUpdatedBy: optional(idOrNull),
  lastUpdatedAt: optional(instantOrNull),
  language: optional(textOrNull),
  zuvoPartnerId: optional(textOrNull),
  url: optional(textOrNull),
  featured: optional(flag),
  documentCategoryIds: optional(texts),
  localUndoRedo: optional(flag),
});

export const project: Checks<EntityFields['PROJECT']> = {
  ...board(oneOf(ProjectPermissionGroups)),
  type: relied(oneOf(ProjectTypes, 'NORMAL')),
  defaultView: orNull(oneOf(DefaultViews)),
  parentBoardId: optional(idOrNull),
  allowWorkflowSubCategories: optional(flag),
  autoUpdateDependantTaskDates: optional(flag),
  themeId: optional(textOrNull),
};

export const paper: Checks<EntityFields['PAPER']> = {
  ...board(oneOf(BoardPermissionGroups)),
  type: optional(oneOf(PaperTypes)),
  publicPermissions: relied(
    filled(fields({ addBranch: relied(flag), comment: relied(flag), vote: relied(flag) }), {
      addBranch: false,
      comment: false,
      vote: false,
    }),
  ),
  themeId: textOrNull,
  levelWidths: recordOf(oneOf(Object.keys(LevelWidths) as (keyof typeof LevelWidths)[])),
  captureMode: flag,
  dark: flag,
  layoutType: orNull(oneOf(LayoutTypes)),
  voting: flag,
  backgroundColor: filled(colour, '#ffffff'),
  boardFontFamily: textOrNull,
  boardFontSize: orNull(fontSize),
  branchThickness: orNull(number(0, 1000)),
  freehand: flag,
  taskBarV2: optional(flag),
  thumbnailPalette: optional(textOrNull),
};

export const projectBoard: Checks<EntityFields['PROJECT_BOARD']> = {
  ...board(oneOf(BoardPermissionGroups)),
  type: optional(oneOf(ProjectBoardTypes)),
  defaultProjectId: idOrNull,
  backgroundColor: filled(colour, '#ffffff'),
  voting: flag,
  boardFontFamily: textOrNull,
};

export const folder: Checks<EntityFields['FOLDER']> = {
  name: relied(text),
  documents: relied(listOf(fields({ entityType: oneOf(folderDocumentTypes), entityId: key }))),
  coverImage: orNull(fields({ largeUrl: picture, smallUrl: pictureOrNull })),
  createdBy: optional(text),
  permissions: optional(permissions),
  lastUpdatedBy: optional(textOrNull),
  lastUpdatedAt: optional(instantOrNull),
};
