import { isRecord } from '../../../shared/json';
import { conf } from '../../base/conf';
import { View } from '../../base/halvoran/view';

type Message = Readonly<Record<string, unknown>>;

export interface ChooserFrameOptions {
  /** The page of the service's site that holds the chooser's script. */
  name: 'dropbox' | 'google-drive';
  title: string;
  /** Sent to that page once it has said `{ type: 'ready' }`. */
  request: Message;
  /** Hears each `{ type: 'answer', … }`. What it holds comes from outside. */
  onAnswer: (answer: Message) => void;
  /** The page did not come. */
  onFailure: () => void;
}

const longestWaitMs = 20_000;

/** Scripts of Dropbox and Google never run beside the bridge: they stand in a frame of another origin, and only messages cross. */
export class ChooserFrame extends View {
  constructor({ name, title, request, onAnswer, onFailure }: ChooserFrameOptions) {
    const frame = document.createElement('iframe');
    super(frame);
    const address = new URL(`${conf.services.webapp.url}/choosers/${name}`);
    if (address.origin === location.origin) throw new Error('A chooser must not have the origin of the page');
    frame.sandbox.value = 'allow-scripts allow-same-origin allow-forms allow-popups';
    Object.assign(frame, { className: 'chooser-frame', title, src: address.href });
    const stopWaiting = this.after(longestWaitMs, onFailure);
    const listen = ({ source, origin, data }: MessageEvent): void => {
      if (source !== frame.contentWindow || origin !== address.origin || !isRecord(data)) return;
      stopWaiting();
      if (data['type'] === 'ready') frame.contentWindow?.postMessage({ type: 'choose', ...request }, address.origin);
      else if (data['type'] === 'answer') onAnswer(data);
    };
    addEventListener('message', listen);
    this.own(() => removeEventListener('message', listen));
  }
}
