import { drawingCopies } from '../../../../shared/pictures';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { isEmojiAddress } from '../../../base/emoji/catalogue';
import { Events } from '../../../base/halvoran/events';
import type { View } from '../../../base/halvoran/view';
import { isWebAddress } from '../../../base/text/web_address';
import type { ShellEntityManager } from '../../app/contracts';
import type { Item } from '../elements';

type State =
  | { kind: 'asked'; done: Promise<void> }
  | { kind: 'known'; address: string; at: number }
  /** The service may not have had the element yet: a newer version of that is worth another try. */
  | { kind: 'failed'; tried: string };

/** An address that fails sooner than this has not simply run out. */
const freshMs = 60_000;
const tryOf = ({ id, attributes }: Item): string => `${id} ${attributes.version}`;

/** Where the pictures of elements are shown from. Stored files are private: the service gives addresses that hold for a while. */
export class Pictures {
  /** By the stored address, which copies of an element share. */
  readonly #states = new Map<string, State>();

  constructor(
    private readonly host: Pick<View, 'own' | 'listenTo' | 'isRemoved'>,
    private readonly entityManager: ShellEntityManager,
    private readonly redraw: () => void,
  ) {
    host.listenTo(Events, 'app:network', (network) => {
      if (network !== 'online') return;
      for (const [url, { kind }] of this.#states) if (kind === 'failed') this.#states.delete(url);
      redraw();
    });
  }

  /** What was just uploaded need not be fetched again. */
  know({ url }: AttachmentEntry, file: File): void {
    if (this.host.isRemoved) return;
    const address = URL.createObjectURL(file);
    this.host.own(() => URL.revokeObjectURL(address));
    this.#states.set(url, { kind: 'known', address, at: Infinity });
  }

  find(item: Item, entry: AttachmentEntry): { address: string } | 'waiting' | 'failed' {
    const { url, type } = entry;
    const state = this.#states.get(url);
    if (state?.kind === 'known') return state;
    if (state?.kind === 'asked') return 'waiting';
    if (state && (state.tried === tryOf(item) || state.tried === 'for good')) return 'failed';
    if (type === 'EMOJI') return isEmojiAddress(url) ? { address: url } : 'failed';
    if (type === 'UNSPLASH') return isWebAddress(url) ? { address: url } : 'failed';
    this.#states.set(url, { kind: 'asked', done: this.#ask(item, entry) });
    return 'waiting';
  }

  /** The browser could not show it. */
  fail({ url }: AttachmentEntry): void {
    const state = this.#states.get(url);
    if (state?.kind === 'known' && Date.now() - state.at > freshMs) this.#states.delete(url);
    else this.#states.set(url, { kind: 'failed', tried: 'for good' });
    this.redraw();
  }

  async whenAnswered(): Promise<void> {
    await Promise.all([...this.#states.values()].flatMap((state) => (state.kind === 'asked' ? [state.done] : [])));
  }

  async #ask(item: Item, { _id: attachmentId, url }: AttachmentEntry): Promise<void> {
    const tried = tryOf(item);
    const address = await new Promise<string | undefined>((resolve) => {
      const asked = { entityType: 'PROJECT_BOARD_ITEM', entityId: item.id, attachmentId } as const;
      const request = { ...asked, extraSizes: drawingCopies };
      this.entityManager.getAPI().getDownloadLocation(request, ({ body }) => resolve(body?.url));
    });
    this.#states.set(url, address ? { kind: 'known', address, at: Date.now() } : { kind: 'failed', tried });
    if (!this.host.isRemoved) this.redraw();
  }
}
