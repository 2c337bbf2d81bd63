/*
 * Shows or removes one banner in its own region, depending on whether a board with an inactive
 * owner concerns the open screen.
 */
import { conf } from '../../base/conf';
import { InactiveOwnerBanner } from '../component_kit/inactive_owner_banner';
import type { App } from './app';
import type { Board } from './lookups';

/** Tells, on the home screen and on the board itself, about boards whose owner's account is inactive. */
export function updateInactiveOwnerBanner(app: App, typeId: string, currentBoard: Board | undefined): void {
  const { entityManager, regions } = app;
  const container = regions.inactiveOwnerBanner;
  const kinds = ['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const;
  // With 'all', one flagged board in any of the three collections is enough. Elsewhere only the
  // current board counts, and without one the banner is removed.
  const isDue =
    typeId === 'all'
      ? kinds.some((kind) =>
          entityManager.getCollection(kind).models.some(({ attributes }) => attributes.inactiveOwner),
        )
      : currentBoard?.attributes.inactiveOwner;
  if (isDue) app.renderComponent({ container, component: InactiveOwnerBanner, props: { currentBoard, conf } });
  else app.unmountComponent({ container });
}
