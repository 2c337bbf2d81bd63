/*
 * Turns the error of a failed message into a sentence for the person. Code and reason must both
 * match for a specific text; any other pair, or a result without an error, gets the general one.
 */
import { i18n } from '../../../shared/i18n/current';
import type { MessageResult } from '../../../shared/protocol/message';

/** Why the service has generated nothing. */
export function aiRefusalText({ error }: MessageResult): string {
  if (error?.code === 'PERMISSION_DENIED' && error.reasonCode === 'API_LIMIT_REACHED') {
    return i18n.getSingular('Service is temporarily limited. Please try again later');
  }
  if (error?.code === 'BAD_REQUEST' && error.reasonCode === 'CONTENT_UNSAFE') {
    return i18n.getSingular(
      'Oops, our AI generated content based on an irrelevant or sensitive topic. Please change your input and try again',
    );
  }
  return i18n.getSingular('An unexpected error occurred. Please try again later.');
}
