import { PaperItem } from '../paper_item';
import type { PaperItemAttributes } from './record';

/** An idea that stands on its own on the map. */
export class FloatingIdea extends PaperItem {
  constructor(attributes?: PaperItemAttributes) {
    super(attributes && { ...attributes, type: 'floatingidea' }, { boxShape: null, width: 130, height: 80 });
  }

  hasTextAndImage(): boolean {
    return this.hasCoverImage() && this.hasText();
  }
}
