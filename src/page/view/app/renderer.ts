import { type RendererHooks, rendererHooksName } from '../../../shared/protocol/renderer';
import { Events } from '../../base/halvoran/events';
import type { App } from './app';

const nextFrame = (): Promise<number> => new Promise(requestAnimationFrame);

/** Lets the service's browser take the picture of the board on screen, as soon as that is drawn. */
export function offerRendererHooks(app: App): void {
  const offer = (): void => {
    const hooks = app.content?.rendererHooks;
    if (!hooks) return;
    const prepare: RendererHooks['prepare'] = async (options) => {
      // Views hear of the window's new size after the next layout.
      await nextFrame().then(nextFrame);
      await hooks.prepare(options);
      await nextFrame().then(nextFrame);
    };
    Object.assign(globalThis, { [rendererHooksName]: { ...hooks, prepare } });
  };
  for (const event of ['app/content/updated', 'paper:viewLoaded', 'event:board-loaded'] as const) {
    app.listenTo(Events, event, () => void app.after(0, offer));
  }
}
