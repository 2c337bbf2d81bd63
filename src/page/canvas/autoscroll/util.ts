import type { DragHandlers, DragOptions } from '../../kit/drag/drag';
import { Autoscroll, type ScrollOptions } from './autoscroll';

/**
 * Adds scrolling near edges to the options of a draggable or a sortable list; all that they held stays in force. Drop targets
 * and places in lists are looked up in each frame, so that nothing needs to be told of the scrolling.
 */
export function create<O extends DragHandlers>(
  scrolling: ScrollOptions,
  options: O,
): O & Pick<DragOptions, 'findPoint'> & { isScrolling: false } {
  let run: Autoscroll | undefined;
  return {
    ...options,
    // Lists would otherwise scroll by themselves as well.
    isScrolling: false,
    findPoint: (point) => run?.findPoint(point) ?? point,
    onStart(drag) {
      options.onStart?.(drag);
      run = new Autoscroll(scrolling);
      run.start(drag);
    },
    onStep(drag) {
      run?.step(drag);
      options.onStep?.(drag);
    },
    onEnd(drag, outcome) {
      run?.stop();
      run = undefined;
      options.onEnd?.(drag, outcome);
    },
  };
}
