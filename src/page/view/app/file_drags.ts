import type { App } from './app';

const leavesAfterMs = 50;

/** Marks the page while something is dragged over it that may be dropped into one of its places for files. */
export function watchFileDrags(app: App): void {
  const { body } = document;
  let isWhiteboardElement = false;
  let dropRemoval: (() => void) | undefined;
  const leave = (): void => {
    if (isWhiteboardElement || dropRemoval) return;
    dropRemoval = app.after(leavesAfterMs, () => {
      dropRemoval = undefined;
      body.classList.remove('dz-drag-hover');
    });
  };
  app.listenToDom(body, 'dragstart', ({ target }) => {
    isWhiteboardElement = target instanceof Element && target.closest('.project-board-item') !== null;
  });
  app.listenToDom(body, 'dragend', () => {
    isWhiteboardElement = false;
    leave();
  });
  // Going from one element to the next, a drag enters the new one before it leaves the old one.
  app.listenToDom(body, 'dragover', () => {
    dropRemoval?.();
    dropRemoval = undefined;
  });
  app.listenToDom(body, 'dragenter', () => body.classList.add('dz-drag-hover'));
  app.listenToDom(body, 'dragleave', leave);
  app.listenToDom(body, 'drop', leave);
  app.own(() => body.classList.remove('dz-drag-hover'));
}
