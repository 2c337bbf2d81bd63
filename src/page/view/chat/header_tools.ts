import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { type MenuEntry, openMenu } from '../../kit/menu';
import type { Discussion } from '../../model/discussion';
import type { ShellEntityManager } from '../app/contracts';
import { drawTool } from '../common/tool_button';
import { canWrite } from '../discussion/rights';
import { meetingEntries } from '../video_meeting/video_meeting_start_meeting';

export const drawCloseSidebar = (): TemplateResult =>
  drawTool('close', i18n.getSingular('Close'), () => Events.trigger('people/sidebar/close'), {
    className: 'close-btn',
  });

/** What the heads of all chats have: favourite, meeting, the menu, and the way out. */
export function drawChatTools(
  store: ShellEntityManager,
  discussion: Discussion,
  entries: () => MenuEntry[],
): TemplateResult {
  const isFavourite = discussion.isFavourite(store);
  const label = isFavourite ? i18n.getSingular('Remove from favorites') : i18n.getSingular('Add to favorites');
  const toggle = (): unknown => store.user?.setDiscussionFavourite(store, discussion.id, !isFavourite);
  const meetings = canWrite(store, discussion) ? meetingEntries(store, discussion) : [];
  const menu = (icon: string, title: string, make: () => MenuEntry[], className: string): TemplateResult =>
    drawTool(icon, title, (button) => openMenu(button, make(), { placement: 'bottom-end' }), { className });
  return html`${drawTool(isFavourite ? 'favourite' : 'star', label, toggle, { className: 'toggle-favourite' })}
  ${meetings.length ? menu('video', i18n.getSingular('Start a video meeting'), () => meetings, 'start-video-meeting') : nothing}
  ${menu('more', i18n.getSingular('More'), entries, 'toggle-more-popover')}${drawCloseSidebar()}`;
}
