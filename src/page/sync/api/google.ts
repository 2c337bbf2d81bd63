import { clientOf, ordinary } from './operations';

/** The bridge to the user's Google contacts. */
export class Google extends clientOf({ getGoogleContacts: ordinary }) {}
