/** A record of a local store. Its reader turns it into the record's own type. */
export type StoreDocument = Record<string, unknown>;

/** Some of the documents of a local store. */
export interface StorePart {
  /** Once `read` needs no wait any more. */
  arrived(): Promise<void>;
  /** Can be called at any time, once. What has not arrived is waited for, and the page stands still. */
  read(): StoreDocument[];
}

export interface StoreUpdateOptions {
  /** Inserts the update record when no document matches. */
  upsert?: boolean;
}

/** What a local database held is gone: it has begun anew. */
export interface StoreLoss {
  /** Where the damaged file lies now; none when it was missing or empty. */
  keptFile?: string;
}

/** Whether the service on this machine is carrying over the data of an earlier version, or has stopped before the end. */
export type UpgradeState = 'running' | 'done' | 'halted';

export interface OsData {
  /** `darwin`, `win32`, `linux` or another identifier. */
  platform: string;
  /** The folder of the page's images, with forward slashes only. */
  assetPath: string;
}

/** One language that the program offers. */
export interface Language {
  locale: string;
  /** The language's own name. */
  label: string;
  /** From a date format to the one to use instead in this language. */
  dateFormats?: Record<string, string>;
  editorLocale?: string;
  editorSpellcheckLocale?: string;
}

export interface MeetingRequest {
  videoMeetingId: string;
  url: string;
  confirmCloseMessage: string;
}

export interface SignInRequest {
  type: 'facebook' | 'apple';
  /** Base address of the sign-in service. */
  authUrl: string;
}
