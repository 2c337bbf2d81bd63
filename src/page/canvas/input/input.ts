/*
 * Passes the gestures that a `Recognizer` finds on one element to handlers registered by name. The
 * recognizer starts with the constructor and calls `#tell`, which runs the matching handlers in
 * the order of their registration. After `remove` there is none until `on` makes a new one.
 */
import { v4 } from 'uuid';
import { type GestureEvent, type GestureName, Recognizer, type RecognizerSettings } from './recognizer';

export type GestureHandler = (event: GestureEvent, input: Input) => void;

interface Registration {
  eventType: string;
  names: readonly string[];
  handler: GestureHandler;
}

const defaults: RecognizerSettings = { holdTimeout: 400, dragMinDistance: 0, preventDefault: false };

/** The gestures of one element. Several names may be given at once, separated by blanks. */
export class Input {
  readonly id = v4();
  readonly config: RecognizerSettings;
  /**
   * Replaced, never changed in place: a handler may call `on` or `off` while `#tell` runs, and
   * that round still goes through the old list.
   */
  #listeners: readonly Registration[] = [];
  #recognizer: Recognizer | undefined;

  constructor(
    readonly el: HTMLElement | SVGElement,
    options: Partial<RecognizerSettings> = {},
  ) {
    this.config = { ...defaults, ...options };
    this.#setUp();
  }

  #setUp(): void {
    // Keeps a recognizer that is there, so that further calls of `on` don't listen twice.
    this.#recognizer ??= new Recognizer(this.el, this.config, (event) => this.#tell(event));
  }

  #tell(event: GestureEvent): void {
    for (const { names, handler } of this.#listeners) if (names.includes(event.type)) handler(event, this);
  }

  on(eventType: GestureName | (string & {}), handler: GestureHandler): this {
    this.#setUp();
    this.#listeners = [...this.#listeners, { eventType, names: eventType.split(' '), handler }];
    return this;
  }

  off(eventType: string, handler: GestureHandler): this {
    // Names must be given as they were to `on`: after `on('tap hold', f)`, `off('tap', f)` finds
    // nothing. A handler registered twice loses one registration for each call.
    const found = this.#listeners.find((each) => each.eventType === eventType && each.handler === handler);
    this.#listeners = this.#listeners.filter((each) => each !== found);
    return this;
  }

  offAll(): void {
    this.#listeners = [];
  }

  /** Ends all gestures; `on` begins anew. */
  remove(): this {
    this.offAll();
    this.#recognizer?.remove();
    this.#recognizer = undefined;
    return this;
  }

  enable(): void {
    // After `remove` there is nothing to switch, and the call is not remembered for the next
    // recognizer.
    if (this.#recognizer) this.#recognizer.isEnabled = true;
  }

  disable(): void {
    if (this.#recognizer) this.#recognizer.isEnabled = false;
  }

  isMouseAndNotLeftClick({ gesture }: GestureEvent): boolean {
    return gesture.startEvent.button !== 0;
  }
}
