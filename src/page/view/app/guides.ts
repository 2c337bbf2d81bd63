import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { onScreen } from '../../base/on_screen';
import type { Guide } from '../onboarding/guide';
import type { App } from './app';

interface Guided {
  maybeRenderOnboarding?(isReplay?: boolean): void;
}

/** A guide explains the mode on screen: whoever stays in it stays there. */
export function afterGuide(run: () => void): void {
  if (onScreen.hasGuide) Events.trigger('onboarding:quit', run);
  else run();
}

/** Every guide that can be seen again, whether or not it was seen. Those of the open screen can be started. */
export function listGuides(app: App): Guide[] {
  const { content, currentContentView: mode } = app;
  const inMode = (name: string): Guided | undefined => (mode === name ? content : undefined);
  const onTaskBoard = (name: string): Guided | undefined => (app.openProject ? inMode(name) : undefined);
  const guide = (label: string, place: string, host: Guided | undefined): Guide => {
    const start = (): void =>
      afterGuide(() => {
        // The bubbles would lie over the menu, from which the help was opened.
        Events.trigger('menu/sidebar/close');
        host?.maybeRenderOnboarding?.(true);
      });
    return { label, place, ...(host?.maybeRenderOnboarding && { start }) };
  };
  const taskBoards = i18n.getSingular('Task Boards');
  return [
    guide(i18n.getSingular('Mind Map'), i18n.getSingular('On every Mind Map'), app.openPaper ? content : undefined),
    guide(i18n.getSingular('Canvas'), i18n.getSingular('Task Boards, Canvas'), onTaskBoard('visual')),
    guide(i18n.getSingular('Workflow'), i18n.getSingular('Task Boards, Workflow'), onTaskBoard('column')),
    guide(i18n.getSingular('Gantt chart'), i18n.getSingular('Task Boards, Gantt'), onTaskBoard('gantt')),
    guide(
      i18n.getSingular('Urgency lists'),
      i18n.getSingular('Menu, Urgency lists'),
      onTaskBoard('list') ?? inMode('overview-list'),
    ),
    guide(
      i18n.getSingular('Invite your team'),
      taskBoards,
      app.openProject ? app.header.getSubHeaderView() : undefined,
    ),
    guide(i18n.getSingular('My Planner'), i18n.getSingular('Menu, My Planner'), inMode('overview-action-zone')),
    {
      label: i18n.getSingular('Chat'),
      place: i18n.getSingular('People'),
      start: () => afterGuide(() => app.sidePanels.onReplayChatOnboarding()),
    },
  ];
}
