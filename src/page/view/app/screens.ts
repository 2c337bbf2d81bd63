/*
 * Ties each content type to the screen that shows it, with its title and filters. Several types
 * may point to one `Screen`, which makes its main view, header content and sub-header from a
 * `Place`. A screen with `code` must have that loaded before its functions run, because they read
 * `now` without waiting. The main view comes before the sub-header, which is made with it in hand.
 * `satisfies` has the compiler demand an entry for each `ShownId`, while the table's declared type
 * allows a lookup by any string.
 */
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import type { View } from '../../base/halvoran/view';
import { type Lazy, lazy } from '../../base/lazy';
import type { ContentId } from '../../base/router/content_id';
import { Paper } from '../../model/paper';
import { FolderTrail } from '../home/folder_trail';
import { Home } from '../home/home';
import { Mobile } from '../welcome/mobile';
import { Welcome } from '../welcome/welcome';
import type { ContentView, FilterBar, ShellEntityManager, SubHeaderView } from './contracts';
import type { FilterControls } from './filter_controls';
import type { Board } from './lookups';
import { MapScreen, maps } from './map_screen';
import { NoticeScreen } from './notice_screen';
import type { ContentOptions } from '../../base/router/content_options';

/** What a screen and its headers are made from. */
export interface Place {
  entityManager: ShellEntityManager;
  typeId: string;
  options: ContentOptions;
  /**
   * Absent for a type whose filter bar isn't shown, so a view must do without it.
   */
  filterView?: FilterBar | undefined;
  /** The board that was asked for; only for screens of one board. */
  model?: Board | undefined;
}

/** One screen, with the functions that make its views. */
export interface Screen {
  icon: string;
  board?: BoardKind;
  hasUndo?: true;
  /** A drawing area that fills the sheet to its edges. */
  isCanvas?: true;
  /** Goes on from one of its content types to the next, by `loadView`. */
  isKept?: true;
  /** What must be loaded before its views are made. */
  code?: Lazy<unknown>;
  make(place: Place): ContentView;
  /**
   * Both header functions may be left out, and may also return undefined, as the home screen does
   * outside a folder.
   */
  makeHeaderContent?(place: Place): View | undefined;
  /**
   * `screen` is the view that `make` returned, so that the sub-header can work on it. It may be
   * undefined or of another class, which the function has to check where it matters.
   */
  makeSubHeader?(place: Place, screen: ContentView | undefined): SubHeaderView | undefined;
}

/**
 * Entries that share a screen can still differ: 'project-board' and 'project-board-item' are alike
 * except for `keepsFilters`.
 */
export interface ContentType {
  screen: Screen;
  /**
   * A function, so that the translation is looked up when the title is needed and not while this
   * table is being built.
   */
  title: () => string;
  /** The region of the filter bar stays open. */
  keepsFilters?: true;
  /** Absent: the bar in it is hidden. */
  filters?: FilterControls;
  /** Where the way back to the home screen leads nowhere new. */
  isHome?: true;
}

/**
 * Wrapped in a function, the import does not start merely because this module is loaded.
 */
const taskBoards = lazy(() => import('../project/screen'));
const taskBoard: Screen = {
  icon: 'task-board',
  board: 'PROJECT',
  code: taskBoards,
  // The arrow puts off reading `now` until the call. Written as `make: taskBoards.now.makeScreen`,
  // it would be read while this module loads, before the import has been made. The same holds for
  // the other screens with `code`.
  make: (place) => taskBoards.now.makeScreen(place),
  makeHeaderContent: (place) => taskBoards.now.makeBoardHeader(place),
  makeSubHeader: (place, screen) => taskBoards.now.makeSubHeader(place, screen),
};
const mindMap: Screen = {
  icon: 'mind-map',
  board: 'PAPER',
  hasUndo: true,
  isCanvas: true,
  code: maps,
  make: (place) => {
    // By its type the model may be any board or none, so it is tested before the view is made.
    // Without a model the message ends in "undefined".
    const { model } = place;
    if (!(model instanceof Paper)) throw new Error(`No mind map to show: ${model?.id}`);
    return new MapScreen({ ...place, model });
  },
  makeHeaderContent: (place) => maps.now.makeBoardHeader(place),
  // The sub-header works on the map's own view, so there is none if something else stands in its
  // place. The map is taken from that view rather than from the place, which keeps both on the
  // same one. The options are spread first, so the named fields win over options of the same name.
  makeSubHeader: ({ entityManager, options }, screen) =>
    screen instanceof MapScreen
      ? new maps.now.SubHeader({ ...options, entityManager, model: screen.model, paperWrapper: screen })
      : undefined,
};
const whiteboards = lazy(() => import('../project_board/screen'));
const whiteboard: Screen = {
  icon: 'whiteboard',
  board: 'PROJECT_BOARD',
  hasUndo: true,
  isCanvas: true,
  code: whiteboards,
  make: (place) => whiteboards.now.makeScreen(place),
  makeHeaderContent: (place) => whiteboards.now.makeBoardHeader(place),
  makeSubHeader: (place, screen) => whiteboards.now.makeSubHeader(place, screen),
};
const planner = lazy(() => import('../overview/screen'));
/**
 * Four content types share this object. As it is kept, going from the calendar to the lists is a
 * `loadView` on the same view.
 */
const overview: Screen = {
  icon: 'planner',
  isKept: true,
  code: planner,
  make: (place) => new planner.now.Overview(place),
  // Reads `contentTypes`, which is declared further down and itself refers to this screen. That
  // works because the lookup happens at the call, when both exist. A type that isn't in the table
  // gets an empty title.
  makeHeaderContent: ({ typeId }) => new planner.now.MainHeaderContent(contentTypes[typeId]?.title() ?? ''),
  makeSubHeader: (place, screen) => planner.now.makeSubHeader(place, screen),
};
/**
 * Has no `code`, since `Home` is imported at the top: it can be made without waiting for another
 * import.
 */
const home: Screen = {
  icon: 'home',
  isKept: true,
  make: (place) => new Home(place),
  // The trail needs a folder to lead to; without a `folderId`, or with an empty one, the header
  // gets no content from here.
  makeHeaderContent: ({ entityManager, options: { folderId } }) =>
    folderId ? new FolderTrail(entityManager, folderId) : undefined,
};
const welcome: Screen = { icon: 'home', make: (place) => new Welcome(place) };
const invites = lazy(() => import('../welcome/invite'));
const invite: Screen = { icon: 'email', code: invites, make: (place) => new invites.now.Invite(place) };

const pulseCode = lazy(() => import('../pulse/home'));
const pulse: Screen = {
  icon: 'pulse',
  code: pulseCode,
  make: (place) => new pulseCode.now.Home(place),
  makeHeaderContent: (place) => pulseCode.now.makeHeaderContent(place),
};

const teamsCode = lazy(() => import('../user_groups/user_groups'));
const teams: Screen = {
  icon: 'teams',
  isKept: true,
  code: teamsCode,
  make: ({ entityManager }) => new teamsCode.now.UserGroups(entityManager),
};
/**
 * One import holds both of the empty screens below.
 */
const noBoards = lazy(() => import('../menu/no_boards'));
const noPapers: Screen = {
  icon: 'mind-map',
  code: noBoards,
  make: ({ entityManager }) => new noBoards.now.NoPapers(entityManager),
};
const noProjects: Screen = {
  icon: 'task-board',
  code: noBoards,
  make: ({ entityManager }) => new noBoards.now.NoProjects(entityManager),
};

const mobile: Screen = {
  icon: 'home',
  // `api` and `device` follow the spread, so options of those names can't replace them.
  make: ({ entityManager, options }) =>
    new Mobile({ ...options, api: entityManager.getAPI(), device: conf.device ?? '' }),
};

/**
 * 'project' and 'first-project' refer to this same object, so a change made to it in place would
 * show in both.
 */
const boardFilters: FilterControls = { status: true, assignees: true, projects: false, planner: true };
/**
 * Shared by three overviews. The archive spreads it into a copy of its own and turns `status` off
 * there, which leaves the other three as they are.
 */
const overviewFilters: FilterControls = { status: true, assignees: false };

/**
 * `text('Home')` looks nothing up yet; each call of the function it returns asks for the text
 * anew.
 */
const text = (key: string) => (): string => i18n.getSingular(key);

/** The controller turns the others into one of these or shows them itself; the imports are dialogs over the home. */
type ShownId = Exclude<
  ContentId,
  'task' | 'chat' | `tavorell-${string}` | 'login' | 'signup' | 'two-factor-auth' | 'activation-required' | ''
>;

/** Every content type that can be asked for, with the screen that shows it. */
export const contentTypes: Readonly<Record<string, ContentType>> = {
  project: { screen: taskBoard, title: text('Task Board'), keepsFilters: true, filters: boardFilters },
  'project-board': { screen: whiteboard, title: text('Whiteboard') },
  'project-board-item': { screen: whiteboard, title: text('Whiteboard'), keepsFilters: true },
  paper: { screen: mindMap, title: text('Mind Map') },
  paperItem: { screen: mindMap, title: text('Mind Map'), keepsFilters: true },
  'overview-action-zone': { screen: overview, title: text('My Planner'), keepsFilters: true, filters: overviewFilters },
  'overview-calendar': { screen: overview, title: text('Calendar'), keepsFilters: true, filters: overviewFilters },
  'overview-list': { screen: overview, title: text('Urgency Lists'), keepsFilters: true, filters: overviewFilters },
  'overview-archived': {
    screen: overview,
    title: text('Archived tasks'),
    keepsFilters: true,
    filters: { ...overviewFilters, status: false },
  },
  all: { screen: home, title: text('Home'), isHome: true },
  'shared-with-me': { screen: home, title: text('Shared with me') },
  templates: { screen: home, title: text('Templates') },
  archive: { screen: home, title: text('Archive') },
  folders: { screen: home, title: text('Folders') },
  folder: { screen: home, title: text('Folder') },
  recent: { screen: home, title: text('Recently Opened') },
  pulse: { screen: pulse, title: text('Team Pulse') },
  'user-groups': { screen: teams, title: text('Teams') },
  // Where a new person is led after signing up.
  welcome: { screen: welcome, title: text('Welcome'), isHome: true },
  invite: { screen: invite, title: text('Invite') },
  'no-papers': { screen: noPapers, title: text('Mind Maps'), keepsFilters: true },
  'no-projects': { screen: noProjects, title: text('Task Boards'), keepsFilters: true },
  mobile: { screen: mobile, title: text('Zuvo') },
  'first-paper': { screen: mindMap, title: text('Mind Map') },
  'first-project': { screen: taskBoard, title: text('Task Board'), keepsFilters: true, filters: boardFilters },
} satisfies Record<ShownId, ContentType>;

/** Asked for by an address that nothing answers to. */
export const unknownContent: ContentType = {
  screen: {
    icon: 'search',
    // Names `unknownContent` within its own definition, which works because `make` runs only after
    // the constant has been assigned. The heading and the title thus come from one text.
    make: () =>
      new NoticeScreen({
        title: unknownContent.title(),
        icon: 'search',
        text: i18n.getSingular('There is nothing at this address.'),
      }),
  },
  title: text('Page not found'),
};
