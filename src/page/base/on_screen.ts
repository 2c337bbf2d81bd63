import type { AnyEntity } from '../collection/entities';
import type { EntityTab } from './entity_tab';
import { Events } from './halvoran/events';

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
  /** A sketch that would be lost with its sheet. */
  readonly hasUnsavedSketch: boolean;
}

const nothing: OnScreen = { details: undefined, sidebar: undefined, hasGuide: false, hasUnsavedSketch: false };
const current = { ...nothing };

/** What lies over or beside the screen at this moment. Ask here; classes and ids are for style sheets. */
export const onScreen: OnScreen = current;

/** For the shell alone. */
export function tellOnScreen(changes: Partial<OnScreen> = nothing): void {
  Object.assign(current, changes);
  Events.trigger('screen:changed');
}
