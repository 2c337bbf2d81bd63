/*
 * Fixes the browse dialog to task boards by passing 'PROJECT'.
 */
import { BrowseDialog, type BrowseOptions } from './browse_dialog';

export class Projects extends BrowseDialog {
  constructor(options: BrowseOptions) {
    super('PROJECT', options);
  }
}
