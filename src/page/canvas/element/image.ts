// In no screen of the program.
import { BoxElement } from './box_element';
import { notNegative, type Setting } from './settings';

/**
 * `setAttributeNS` needs this namespace for the `xlink:` prefix.
 */
const xlink = 'http://www.w3.org/1999/xlink';

export class Image extends BoxElement {
  declare readonly href: Setting<string>;
  declare readonly preserveAspectRatio: Setting<string | null>;

  static {
    this.define({
      width: { initial: 0, check: notNegative('Image', 'width') },
      height: { initial: 0, check: notNegative('Image', 'height') },
      href: {
        initial: '',
        isAskedByEmpty: true,
        // Written with its namespace, because a plain `setAttribute('xlink:href', …)` would leave
        // the link outside of it. An empty text never arrives here: `href('')` asks for the link
        // instead of clearing it.
        write: (image, url) => image.el.setAttributeNS(xlink, 'xlink:href', String(url)),
      },
      preserveAspectRatio: { initial: null, isAskedByEmpty: true },
    });
  }

  override get elementType(): string {
    return 'image';
  }
}
