import { i18n } from '../../../shared/i18n/current';
import type { NotificationData } from '../../../shared/protocol/fields/notification';

/** Source texts by what happened; those of a started meeting by its service. */
export type Sentences = Readonly<Record<string, string>>;

/** The placeholders hold markup. */
export function sentenceOf(
  sentences: Sentences,
  { type = '', videoServiceType }: NotificationData,
  placeholders: Record<string, string>,
): string | undefined {
  const key = type === 'VIDEO_MEETING_STARTED' ? (videoServiceType ?? '') : type;
  const source = Object.hasOwn(sentences, key) ? sentences[key] : undefined;
  return source && i18n.getSingular(source, placeholders);
}

export function actorOf(data: NotificationData): string {
  if (data.type === 'MEMBER_ADDED') return data.addedByUserEntityXml ?? '';
  return (data.type === 'INVITE_TO_PRESENTATION' ? data.presenterUserEntityXml : data.sourceUserEntityXml) ?? '';
}
