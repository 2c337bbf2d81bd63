/*
 * Fixes the browse dialog to mind maps by passing 'PAPER'.
 */
import { BrowseDialog, type BrowseOptions } from './browse_dialog';

export class Papers extends BrowseDialog {
  constructor(options: BrowseOptions) {
    super('PAPER', options);
  }
}
