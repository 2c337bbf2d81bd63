import type { AnyEntity } from '../../collection/entities';
import type { ApiResult } from '../../sync/service_types';
import type { NavigateOptions } from '../router/address_history';

/** Every event of the bus with what it carries: one line each. */
export interface BusEvents {
  'controller/load/view': [contentId: string, options?: Readonly<Record<string, unknown>>];
  'router/navigate': [fragment: string, options?: NavigateOptions];
  'router/navigate/save': [];
  'router/navigate/restore': [shouldNavigate?: boolean];
  'router/navigate/back': [];
  'entity/details/view': [entity: AnyEntity, options?: Readonly<Record<string, unknown>>];
  'entity/details/close': [];
  'people/sidebar/chat/open': [discussionId: string, flag?: boolean];
  'task:select': [selected?: Selected];
  'paperItem:select': [selected?: Selected];
  'projectBoardItem:select': [selected?: Selected];
  'app/content/updated': [content: { typeId: string; viewName?: string } & Readonly<Record<string, unknown>>];
  'app:network': [state: 'online' | 'offline'];
  'app:visibility': [isVisible: boolean];
  /** A new calendar day has begun, or the computer woke up in one. */
  'day:changed': [today: string];
  'alert/actionWillCloseView': [kind: 'sketch' | 'flowchart', answer: (shouldGoOn: boolean) => void];
  dependantTasksUpdated: [taskIds: readonly string[]];
  'keyhandler:toggle': [keys: { active: boolean }];
  'menu/notifications/open': [];
  /** The operating system opened an address of the program's own scheme. */
  'handle-deep-link': [url: string];
  'outbound_message_manager/sync:start': [];
  'outbound_message_manager/sync:end': [];
  'outbound_message_manager/update_sync_debugger': [];
  'inbound_message_manager/message': [];
  'inbound_message_manager/update_sync_debugger': [];
  setAppOnline: [];
  'pubnub_client/message': [message: unknown];
  'pubnub_client/disconnect': [];
  'pubnub_client/lost': [];
  'auth/logout': [];
  'api/400': [response: ApiResult];
  'api/401': [response?: ApiResult];
  'api/403': [response: ApiResult];
  'api/messages/404': [response: ApiResult];
  'undo_manager/enable': [];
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

export interface Selected {
  id?: string;
  shouldLookAt?: boolean;
  editorTabId?: string;
  contentId?: string;
}
