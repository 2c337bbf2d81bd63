import { PaperItem } from '../paper_item';
import type { PaperItemAttributes } from './record';

/** The central idea, the root of a map. */
export class Idea extends PaperItem {
  constructor(attributes?: PaperItemAttributes) {
    super(attributes && { ...attributes, type: 'mainidea' }, {
      boxShape: null,
      width: 130,
      height: 80,
      nodeHeight: 'medium-h',
    });
  }
}
