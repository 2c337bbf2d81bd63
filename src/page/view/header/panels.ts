import type { View } from '../../base/halvoran/view';
import { lazy } from '../../base/lazy';
import type { ShellEntityManager } from '../app/contracts';

export interface HeaderPanelEvents {
  /** Both close the drop-down. */
  'event:hide': [];
  'event:viewContactInvite': [];
}

/** What a drop-down of the header shows. It may be as high as `var(--room)`. */
export interface HeaderPanel extends View<HeaderPanelEvents> {
  /** It stands on the screen now. */
  show?(): void;
  /** It has left the screen, and comes back at the next opening. One without this is made anew. */
  hide?(): void;
  /** The kind of the open board or "PLANNER", told before the first drawing. */
  setOpenEntity?(kind?: string, id?: string): void;
}

export type HeaderPanelName = 'search' | 'video-meetings' | 'notifications';
type MakePanel = (options: { entityManager: ShellEntityManager }) => HeaderPanel | Promise<HeaderPanel>;
export type HeaderPanels = Readonly<Record<HeaderPanelName, MakePanel>>;

const search = lazy(() => import('../search/search'));
const meetings = lazy(() => import('../video_meeting/video_meeting_header'));
const notifications = lazy(() => import('../notifications/notifications'));

export const headerPanels: HeaderPanels = {
  'video-meetings': async (options) => new (await meetings.load()).VideoMeetingHeader(options),
  notifications: async (options) => new (await notifications.load()).Notifications(options),
  search: async (options) => new (await search.load()).Search(options),
};
