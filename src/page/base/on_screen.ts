import type { AnyEntity } from '../collection/entities';
import type { EntityTab } from './entity_tab';
import { Events } from './halvoran/events';
import { contains } from './overlay/layers';

/** What a panel at the right edge shows, from the moment when it comes in until it goes out. */
export interface ShownEntity {
  readonly entity: AnyEntity;
  readonly tab: EntityTab | undefined;
}

export interface OnScreen {
  /** In the details panel, which lies over any screen. */
  readonly details: ShownEntity | undefined;
  /** In the sidebar that maps and whiteboards have for what is selected on them. */
  readonly sidebar: ShownEntity | undefined;
  readonly hasGuide: boolean;
  /** The sheet of a sketch that would be lost with it. */
  readonly unsavedSketch: Element | undefined;
}

const nothing: OnScreen = { details: undefined, sidebar: undefined, hasGuide: false, unsavedSketch: undefined };
const current = { ...nothing };

/** What lies over or beside the screen at this moment. Ask here; classes and ids are for style sheets. */
export const onScreen: OnScreen = current;

/** For the shell alone. */
export function tellOnScreen(changes: Partial<OnScreen> = nothing): void {
  Object.assign(current, changes);
  Events.trigger('screen:changed');
}

/** Before something goes: if an unsaved sketch would go too, the shell asks. What is only a part of the page names itself. */
export function askForSketch(answer: (shouldGoOn: boolean) => void, part?: Element): void {
  const { unsavedSketch } = current;
  if (unsavedSketch && (!part || contains(part, unsavedSketch))) Events.trigger('alert/actionWillCloseView', answer);
  else answer(true);
}

/** The same for whoever waits for the answer. */
export const mayLoseSketch = (): Promise<boolean> => new Promise((resolve) => askForSketch(resolve));
