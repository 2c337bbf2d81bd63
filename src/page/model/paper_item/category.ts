import { PaperItem } from '../paper_item';
import type { PaperItemAttributes } from './record';

/** A region drawn around some items. */
export class Category extends PaperItem {
  constructor(attributes?: PaperItemAttributes) {
    super(attributes && { ...attributes, type: 'category' }, { boxShape: null, width: 130, height: 80 });
  }
}
