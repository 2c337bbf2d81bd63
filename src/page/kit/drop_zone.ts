export interface DropZoneOptions {
  onFiles: (files: File[]) => void;
  /** Asked for each drag: without the right, files are refused. */
  mayDrop?: () => boolean;
  /** Refused files come all the same: `onFiles` says why. */
  tellsWhy?: boolean | undefined;
}

/** Takes files that are dragged in from outside; carries the class "drag-over" meanwhile. Answers how to end that. */
export function makeDropZone(
  el: HTMLElement,
  { onFiles, mayDrop = () => true, tellsWhy = false }: DropZoneOptions,
): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  const mark = (isOver: boolean): void => void el.classList.toggle('drag-over', isOver);
  const accept = (event: DragEvent): void => {
    if (!event.dataTransfer?.types.includes('Files')) return;
    // A zone within this one has taken them.
    if (event.defaultPrevented) return mark(false);
    event.preventDefault();
    const isAllowed = mayDrop();
    event.dataTransfer.dropEffect = isAllowed || tellsWhy ? 'copy' : 'none';
    mark(isAllowed);
  };
  el.addEventListener('dragenter', accept, { signal });
  el.addEventListener('dragover', accept, { signal });
  el.addEventListener(
    'dragleave',
    // Leaving for an element within is no leaving.
    ({ relatedTarget }) => !(relatedTarget instanceof Node && el.contains(relatedTarget)) && mark(false),
    { signal },
  );
  el.addEventListener(
    'drop',
    (event) => {
      const files = event.defaultPrevented ? [] : readFiles(event.dataTransfer);
      accept(event);
      mark(false);
      if (files.length && (tellsWhy || mayDrop())) onFiles(files);
    },
    { signal },
  );
  return () => {
    ending.abort();
    mark(false);
  };
}

/** Folders come as files that can't be read: they are left out. */
function readFiles(data: DataTransfer | null): File[] {
  return [...(data?.items ?? [])].flatMap((item) => {
    const file = item.kind === 'file' && !item.webkitGetAsEntry()?.isDirectory ? item.getAsFile() : null;
    return file ? [file] : [];
  });
}

/** A file dropped beside every zone would otherwise replace the whole page. Called once, at the start. */
export function ignoreStrayDrops(): void {
  for (const type of ['dragover', 'drop'] as const) {
    window.addEventListener(type, (event) => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'none';
    });
  }
}

/** Opens the system's file dialog; nothing chosen gives an empty list. */
export function chooseFiles({ accept = '', isMultiple = true } = {}): Promise<File[]> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', accept, multiple: isMultiple });
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  });
}

const uploadsAtOnce = 5;

/** Runs a task for every item, five at a time, and answers when all have ended. A failed one keeps no other from running. */
export async function runFiveAtOnce<T, R>(
  items: readonly T[],
  run: (item: T, index: number) => Promise<R>,
): Promise<PromiseSettledResult<R>[]> {
  const results: PromiseSettledResult<R>[] = [];
  const queue = items.entries();
  const work = async (): Promise<void> => {
    for (const [index, item] of queue) {
      const [result] = await Promise.allSettled([run(item, index)]);
      results[index] = result;
    }
  };
  await Promise.all(Array.from({ length: uploadsAtOnce }, work));
  return results;
}
