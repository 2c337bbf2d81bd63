import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import type { EntityStore } from '../../collection/entities';
import type { MenuItem } from '../../kit/menu';
import { mayUpload } from '../attachment/rights';

export type AttachmentKind = 'computer' | 'dropbox' | 'google' | 'link' | 'sketch';

/** Where this person's attachments can come from with this service, as the entries of a menu. */
export function attachEntries(
  store: EntityStore,
  choose: (kind: AttachmentKind) => void,
  { without = [], isOnline = true }: { without?: readonly AttachmentKind[] | undefined; isOnline?: boolean } = {},
): MenuItem[] {
  const takesFiles = mayUpload(store);
  const sources: [kind: AttachmentKind, icon: string, label: string, isOffered: boolean][] = [
    ['computer', 'upload', i18n.getSingular('File from this computer'), takesFiles],
    ['dropbox', 'cloud', i18n.getSingular('Dropbox'), hasAbility('DROPBOX')],
    ['google', 'cloud', i18n.getSingular('Google Drive'), hasAbility('GOOGLE_DRIVE')],
    ['link', 'link', i18n.getSingular('Link'), true],
    ['sketch', 'draw', i18n.getSingular('Sketch'), takesFiles],
  ];
  return sources.flatMap(([kind, icon, label, isOffered]) => {
    const offline = !isOnline && kind !== 'link' && { isDisabled: true, title: i18n.getSingular('You are offline') };
    return isOffered && !without.includes(kind) ? { icon, label, run: () => choose(kind), ...offline } : [];
  });
}
