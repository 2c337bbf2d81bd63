import { nothing } from 'lit-html';
import { setCommittedValue } from 'lit-html/directive-helpers.js';
import { type ChildPart, Directive, directive, type PartInfo, PartType } from 'lit-html/directive.js';

/** Keeps an element in its place in a template, and brings it back when it stood elsewhere meanwhile. */
class SlotDirective extends Directive {
  constructor(part: PartInfo) {
    super(part);
    if (part.type !== PartType.CHILD) throw new Error('A slot stands between tags');
  }

  render(element: Element | undefined): unknown {
    return element ?? nothing;
  }

  override update(part: ChildPart, [element]: [Element | undefined]): unknown {
    if (element && element.parentNode !== part.parentNode) setCommittedValue(part, nothing);
    return this.render(element);
  }
}

export const slot = directive(SlotDirective);
