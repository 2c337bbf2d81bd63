// In no screen of the program.
/** What a drawing must have to take in the mixin. */
interface Styled<S> {
  style: S | null;
  tempStyle: S | null;
  updateToStyle(style: S | null): unknown;
  trigger(event: 'change:style', style: S | null): unknown;
}

/** A graphic style, which another one may stand in for: a task that is dragged over a category takes its colours meanwhile. */
export const Styleable = <S extends object>() => ({
  style: null as S | null,
  tempStyle: null as S | null,

  setStyle<T extends Styled<S>>(this: T, style: S | null): T {
    this.style = style;
    this.tempStyle = null;
    this.updateToStyle(style);
    return this;
  },

  getStyle(this: Pick<Styled<S>, 'style'>): S | null {
    return this.style;
  },

  /** The one to draw with. */
  getCurrentStyle(this: Pick<Styled<S>, 'style' | 'tempStyle'>): S | null {
    return this.tempStyle ?? this.style;
  },

  setTempStyle<T extends Styled<S>>(this: T, style: S): T {
    if (this.tempStyle === style) return this;
    this.tempStyle = style;
    this.updateToStyle(style);
    return this;
  },

  hasTempStyle(this: Pick<Styled<S>, 'tempStyle'>): boolean {
    return this.tempStyle !== null;
  },

  revertStyle<T extends Styled<S>>(this: T): T {
    this.tempStyle = null;
    this.updateToStyle(this.style);
    return this;
  },

  /** Replace it where a drawing redraws itself. */
  updateToStyle<T extends Pick<Styled<S>, 'trigger'>>(this: T, style: S | null): T {
    this.trigger('change:style', style);
    return this;
  },
});
