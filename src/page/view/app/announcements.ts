/*
 * Builds the announcement widget's options; the user's id goes in only if segmentation is on and a
 * user is given.
 */
import { conf } from '../../base/conf';
import type { User } from '../../model/user';

export interface AnnouncekitOpts {
  widget: string;
  name: 'zuvo';
  boosters: false;
  user?: { id: string };
}

export function getAnnouncekitOpts(user: Pick<User, 'id'> | undefined): AnnouncekitOpts {
  const segment = conf.enableAnnouncekitSegmentation && user ? { user: { id: user.id } } : {};
  return { widget: conf.services.announcements.url, name: 'zuvo', boosters: false, ...segment };
}
