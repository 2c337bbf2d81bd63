import type { DataFaultKind } from '../../../shared/data_faults';
import type { AnyEntity } from '../../collection/entities';
import type { Group } from '../../model/group';
import type { VideoMeeting } from '../../model/video_meeting';
import type { ApiResult } from '../../sync/service_types';
import type { DialogOptionsByName } from '../../view/app/dialogs';
import type { MemberImport } from '../../view/app/launchers';
import type { EntityTab } from '../entity_tab';
import type { ContentOptions } from '../router/content_options';
import type { ContentId } from '../router/content_id';
import type { NavigateOptions } from '../router/address_history';

/** The events of the ground with what they carry. A feature declares those that it raises in its own `bus_events.ts`. */
export interface BusEvents {
  'controller/load/view': [contentId: ContentId, options?: ContentOptions];
  'router/navigate': [fragment: string, options?: NavigateOptions];
  'router/navigate/save': [under?: string];
  'router/navigate/restore': [shouldNavigate?: boolean];
  'router/navigate/back': [];
  /** Another thing lies over or beside the screen: `onScreen` tells what. */
  'screen:changed': [];
  /** A panel has come in at an edge of the open board, or details where there were none. */
  'board:narrowed': [];
  'entity/details/view': [entity: AnyEntity | undefined, options?: ContentOptions];
  'entity/details/close': [];
  /** Asks the shell to close the details panel. */
  'close/entity/details': [];
  'entity/details/opened': [];
  'entity/details/closed': [];
  'newSidebar/show': [
    entity: AnyEntity,
    options?: { editorTabId?: EntityTab | undefined; runAnimation?: boolean; takesFocus?: boolean | undefined },
  ];
  'newSidebar/hide': [isAnimated?: boolean];
  'menu/sidebar/open': [];
  'menu/sidebar/close': [];
  'menu/sidebar/opening': [width: number];
  'menu/sidebar/opened': [];
  'menu/sidebar/closing': [width: number];
  'menu/sidebar/closed': [];
  'people/sidebar/shown': [isMenuOpen: boolean];
  'people/sidebar/hidden': [isMenuOpen: boolean];
  'people/sidebar/chat/add': [];
  'people/sidebar/chat/replayOnboarding': [];
  /** These ask the shell for a dialog and carry its options. */
  'task/create/view': [options: DialogOptionsByName['taskCreate']];
  'group/create/view': [options: DialogOptionsByName['groupCreate']];
  'group/details/view': [group: Group];
  'project/create/view': [options: DialogOptionsByName['projectCreate']];
  'paper/create/view': [options: DialogOptionsByName['paperCreate']];
  'projectBoard/create/view': [options: DialogOptionsByName['projectBoardCreate']];
  'group/created': [group: Group];
  /** The colours of what is dragged to make a task or category; none for the look of the button. */
  'task:create:updateStyle': [style: string | null];
  'group:create:updateStyle': [style: string | null];
  'event:groups:collapse-all': [];
  'event:groups:expand-all': [];
  'layout:auto': [isOn: boolean];
  'shareOptions:import': [request: MemberImport];
  'people/sidebar/chat/open': [discussionId: string, flag?: boolean];
  'videoMeeting/open': [request: { videoMeeting: VideoMeeting }];
  /** The guide on screen goes on with `proceed` once it has closed; whoever stays in it doesn't. */
  'onboarding:quit': [proceed: () => void, stay?: () => void];
  /** For the shell: a guide has begun, or the last one on screen has ended. */
  'onboarding:running': [isRunning: boolean];
  /** A guide has gone from the screen. */
  'onboarding-removed': [seenInfoMessageKey: string];
  'task:select': [selected: Selected & { taskId: string | null; lookAtTask?: boolean; remote?: boolean }];
  /** On some maps several branches can be selected. */
  'paperItem:select': [
    selected: Selected & { paperItemId: string | readonly string[] | null; lookAtPaperItem?: boolean },
  ];
  'projectBoardItem:select': [
    selected: Selected & { projectBoardItemId: string | null; lookAtProjectBoardItem?: boolean },
  ];
  'app/content/updated': [content: { typeId: string; viewName?: string; opts: Readonly<Record<string, unknown>> }];
  'app:network': [state: 'online' | 'offline'];
  /** All data has been loaded anew. What screens show has followed; what they fetch by themselves did not come with it. */
  'app:reloaded': [];
  /** The service can do other things than it said last. */
  'abilities:changed': [];
  /** Why local changes can't be written at present; nothing once all are. */
  'stores:failing': [reason: DataFaultKind | undefined];
  /** Whether there are edits that are neither on this disk nor with the service. */
  'edits:unsafe': [isAnyUnsafe: boolean];
  /** Whether files are being uploaded that nothing names yet: they would end with this page. */
  'files:on-the-way': [isAny: boolean];
  'app:visibility': [isVisible: boolean];
  /** The window is about to go: what waits for a pause in the typing must be written now. */
  'app:closing': [];
  /** The local clock was set, or the computer has slept: the service has to be asked for its time again. */
  'clock:set': [];
  /** The computer, or this page, has stood still for a while. */
  'computer:woke': [];
  /** A new calendar day has begun, or the computer woke up in one, or in another time zone: dates and times are read otherwise. */
  'day:changed': [today: string];
  'alert/actionWillCloseView': [answer: (shouldGoOn: boolean) => void];
  dependantTasksUpdated: [taskIds: readonly string[]];
  'navigation-mode:show': [];
  'navigation-mode:changed': [];
  'keyhandler:toggle': [keys: { active: boolean }];
  'menu/notifications/open': [];
  /** The operating system opened an address of the program's own scheme. */
  'handle-deep-link': [url: string];
  'google-oauth:finished': [error: string | undefined, accessToken?: string];
  'outbound_message_manager/sync:start': [];
  'outbound_message_manager/sync:end': [];
  'outbound_message_manager/update_sync_debugger': [];
  'inbound_message_manager/message': [];
  'inbound_message_manager/update_sync_debugger': [];
  setAppOnline: [];
  'pubnub_client/message': [message: unknown];
  'pubnub_client/connect': [];
  'pubnub_client/disconnect': [];
  'pubnub_client/lost': [];
  /** The stream gives no sign of life, and no error either. */
  'pubnub_client/silent': [];
  /** The service answers over new connections: what still waits for an answer over an older one may wait for ever. */
  'network:renewed': [];
  'auth/logout': [];
  'api/400': [response: ApiResult];
  'api/401': [response?: ApiResult];
  'api/403': [response: ApiResult];
  'api/messages/404': [response: ApiResult];
  'undo_manager/enable': [boardId: string];
  'undo_manager/disable': [];
  'undo_manager/beginEdit': [];
  'undo_manager/endEdit': [];
  'undo_manager/undo': [];
  'undo_manager/redo': [];
  'undo_manager/clear': [];
  'undo_manager/undo_state': [state: { undo: boolean; redo: boolean }];
  'undo_manager/undo_redo_start': [];
  'undo_manager/undo_redo_end': [];
  'clipboard:permissions:changed': [change: unknown];
}

/** Without an id the selection ends. */
export interface Selected {
  contentId?: string;
}
