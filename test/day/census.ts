import type { CDPSession, Page } from 'playwright';

export type Census = Record<string, number>;

interface HeapSnapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } };
  nodes: number[];
}

/** Runs before the page's own scripts, and notes the timers and frames that are still to come. */
const watchTimers = `(() => {
  const waiting = (globalThis.waitingTimers = new Set());
  const watch = (kind, start, stop, isOnce) => {
    const [startIt, stopIt] = [globalThis[start], globalThis[stop]];
    globalThis[start] = (run, ...rest) => {
      const id = startIt((...args) => {
        if (isOnce) waiting.delete(kind + id);
        run(...args);
      }, ...rest);
      waiting.add(kind + id);
      return id;
    };
    globalThis[stop] = (id) => {
      waiting.delete(kind + id);
      stopIt(id);
    };
  };
  watch('timer', 'setTimeout', 'clearTimeout', true);
  watch('timer', 'setInterval', 'clearInterval', false);
  watch('frame', 'requestAnimationFrame', 'cancelAnimationFrame', true);
})()`;

/**
 * Given all objects that the page holds. A handler is a record of the `Dispatcher`, which stands under the bus, the collections, the
 * models and the views alike.
 */
const countObjects = `function () {
  const count = (isOne) => this.filter(isOne).length;
  const observers = [ResizeObserver, MutationObserver, IntersectionObserver];
  const isNode = (one) => one instanceof Node && !Object.hasOwn(one, 'constructor');
  // Each template is prepared once, when it is first drawn; what it holds belongs to no page.
  const isDrawn = (node) => node.ownerDocument === document && !(node instanceof HTMLTemplateElement);
  const trees = new Set(this.filter((one) => isNode(one) && isDrawn(one)).map((node) => node.getRootNode()));
  let nodes = 0;
  for (const tree of trees) for (const walker = document.createNodeIterator(tree); walker.nextNode(); ) nodes++;
  return {
    'DOM nodes, in the page or held outside it': nodes,
    'handlers on the bus, collections, models and views': count((one) => Object.hasOwn(one, 'isGone') && Object.hasOwn(one, 'run')),
    views: count((one) => Object.hasOwn(one, 'el') && 'requestRender' in one),
    observers: count((one) => observers.some((kind) => one instanceof kind)),
    'timers, intervals and frames': waitingTimers.size,
  };
}`;

/** Counts what a page holds on to. */
export class CensusTaker {
  private constructor(readonly session: CDPSession) {}

  /** Loads the page anew. */
  static async of(page: Page): Promise<CensusTaker> {
    await page.addInitScript(watchTimers);
    await page.reload();
    return new CensusTaker(await page.context().newCDPSession(page));
  }

  async take(): Promise<Census> {
    const { session } = this;
    await session.send('Runtime.discardConsoleEntries');
    // What elements held goes one collection after them.
    for (let times = 0; times < 3; times++) await session.send('HeapProfiler.collectGarbage');
    // Its count of nodes takes in the drawings of icons, which the browser keeps and drops as it likes.
    const { jsEventListeners } = await session.send('Memory.getDOMCounters');
    const objectGroup = 'census';
    const { result: root } = await session.send('Runtime.evaluate', { expression: 'Object.prototype', objectGroup });
    const { objects } = await session.send('Runtime.queryObjects', {
      prototypeObjectId: root.objectId ?? '',
      objectGroup,
    });
    const { result, exceptionDetails } = await session.send('Runtime.callFunctionOn', {
      objectId: objects.objectId ?? '',
      functionDeclaration: countObjects,
      returnByValue: true,
    });
    await session.send('Runtime.releaseObjectGroup', { objectGroup });
    if (exceptionDetails) throw new Error(`The objects were not counted: ${result.description}`);
    return { 'DOM listeners': jsEventListeners, ...(result.value as Census) };
  }

  /** The bytes of all objects, lists and texts. Compiled code is left out: it grows for as long as the compiler finds work. */
  async weigh(): Promise<number> {
    const chunks: string[] = [];
    const add = ({ chunk }: { chunk: string }): void => void chunks.push(chunk);
    this.session.on('HeapProfiler.addHeapSnapshotChunk', add);
    await this.session.send('HeapProfiler.takeHeapSnapshot');
    this.session.off('HeapProfiler.addHeapSnapshotChunk', add);
    const { snapshot, nodes } = JSON.parse(chunks.join('')) as HeapSnapshot;
    const {
      node_fields: fields,
      node_types: [types],
    } = snapshot.meta;
    const [type, size] = [fields.indexOf('type'), fields.indexOf('self_size')];
    const isData = types.map((name) => /object$|closure|array|string|number/.test(name));
    let bytes = 0;
    for (let at = 0; at < nodes.length; at += fields.length)
      if (isData[nodes[at + type] ?? -1]) bytes += nodes[at + size] ?? 0;
    return bytes;
  }
}
