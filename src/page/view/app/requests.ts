import { Events } from '../../base/halvoran/events';
import { askForSketch, tellOnScreen } from '../../base/on_screen';
import type { App } from './app';
import { askBeforeLoss } from './unsaved_drawing';

/** What any screen may ask of the shell, without holding it. */
export function followRequests(app: App): void {
  const { launchers, sidePanels } = app;
  app.listenTo(Events, 'alert/actionWillCloseView', (answer) => askBeforeLoss(app, answer));

  app.listenTo(Events, 'onboarding:running', (hasGuide) => tellOnScreen({ hasGuide }));
  app.listenTo(Events, 'sketch:unsaved', (unsavedSketch) => tellOnScreen({ unsavedSketch }));
  app.own(() => tellOnScreen());

  app.listenTo(Events, 'close/entity/details', () => app.entityDetailsClose());
  // The bars round a map can be reached while a sketch lies over it.
  app.listenTo(Events, 'newSidebar/show', (entity, options) =>
    askForSketch((shouldGoOn) => shouldGoOn && app.renderSidebar(entity, options), app.regions.sidebarMount),
  );
  app.listenTo(Events, 'newSidebar/hide', (isAnimated) => app.removeSidebar(isAnimated));

  app.listenTo(Events, 'menu/sidebar/open', () => sidePanels.openSidebarMenu());
  app.listenTo(Events, 'menu/sidebar/close', () => sidePanels.closeSidebarMenu());
  app.listenTo(Events, 'people/sidebar/chat/open', () => sidePanels.showPeopleSidebar(true, false));
  // Both together would leave the screen no room in a small window: the one that was open gives way.
  const isSmall = (): boolean => innerWidth < 1240;
  const makeRoom = (): unknown => isSmall() && sidePanels.closeSidebarMenu(true);
  app.listenTo(Events, 'menu/sidebar/opening', () => isSmall() && Events.trigger('people/sidebar/close'));
  app.listenTo(Events, 'people/sidebar/opening', makeRoom);
  app.listenToDom(window, 'resize', () => document.querySelector('#people-sidebar.is-extended') && makeRoom());
  // So would a panel of the board beside details: menu and chat give way to both.
  app.listenTo(Events, 'board:narrowed', () => {
    if (!isSmall() || !document.querySelector('.has-edge-panel .side-panel')) return;
    makeRoom();
    Events.trigger('people/sidebar/close');
  });
  app.listenTo(Events, 'people/sidebar/chat/add', () => sidePanels.showPeopleSidebar(true, false));
  app.listenTo(Events, 'people/sidebar/chat/replayOnboarding', () => sidePanels.onReplayChatOnboarding());

  app.listenTo(Events, 'task/create/view', (options) => launchers.renderTaskCreate(options));
  app.listenTo(Events, 'group/create/view', (options) => launchers.renderGroupCreate(options));
  app.listenTo(Events, 'group/details/view', (group) => launchers.renderGroupEdit(group));
  app.listenTo(Events, 'project/create/view', (options) => launchers.renderProjectCreate(options));
  app.listenTo(Events, 'paper/create/view', (options) => launchers.renderPaperCreate(options));
  app.listenTo(Events, 'projectBoard/create/view', (options) => launchers.renderProjectBoardCreate(options));
  app.listenTo(Events, 'shareOptions:import', (request) => launchers.importMembers(request));
}
