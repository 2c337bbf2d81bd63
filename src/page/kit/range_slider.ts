import { Emitter } from '../base/halvoran/emitter';

export interface SliderMove {
  value: number;
  /** The middle of the handle, in pixels from the slider's left edge. */
  position: number;
  /** False when the program has set the value or the slider has been measured anew. */
  isByHand: boolean;
}

const handleWidth = 18;

/** A slider over a range input, whose bounds, step, value and disabled state it keeps. Every move tells who made it. */
export class RangeSlider extends Emitter<{ slide: [SliderMove]; slideEnd: [SliderMove] }> {
  #isPressed = false;
  readonly #ending = new AbortController();

  constructor(readonly input: HTMLInputElement) {
    super();
    input.type = 'range';
    input.classList.add('slider');
    const { signal } = this.#ending;
    input.addEventListener('input', () => this.#tell('slide', true), { signal });
    input.addEventListener('pointerdown', ({ button }) => (this.#isPressed = !button && !input.disabled), { signal });
    for (const end of ['pointerup', 'pointercancel'] as const) input.addEventListener(end, this.#release, { signal });
    // By keyboard there is no release: each step is a finished move.
    input.addEventListener('change', () => this.#isPressed || this.#tell('slideEnd', true), { signal });
    this.#paint();
  }

  get value(): number {
    return this.input.valueAsNumber;
  }

  setValue(value: number): void {
    this.input.valueAsNumber = value;
    this.#tell('slide', false);
  }

  /** Measures anew after the slider's width or bounds have changed. */
  refresh(): void {
    this.#tell('slide', false);
  }

  destroy(): void {
    this.#ending.abort();
    this.off();
  }

  /** After the browser's own `change`, which comes with the release and must not end the move twice. */
  readonly #release = (): void => {
    setTimeout(() => {
      if (!this.#isPressed || this.#ending.signal.aborted) return;
      this.#isPressed = false;
      this.#tell('slideEnd', true);
    });
  };

  #tell(event: 'slide' | 'slideEnd', isByHand: boolean): void {
    const share = this.#paint();
    const position = handleWidth / 2 + share * Math.max(0, this.input.clientWidth - handleWidth);
    this.trigger(event, { value: this.value, position, isByHand });
  }

  #paint(): number {
    const min = Number(this.input.min || 0);
    const max = Number(this.input.max || 100);
    const share = max > min ? (this.value - min) / (max - min) : 0;
    this.input.style.setProperty('--share', String(share));
    return share;
  }
}
