import type { Commands, Notifications, Requests } from './channels';

/** The path of the WebSocket that carries all page channels; its query holds the secret of this start. Long lists lie below it. */
export const bridgePath = '/bridge';

/**
 * Page to main process. Each frame is one JSON text; frames are handled in the order sent.
 * Only requests carry an `id`, and get one answer with the same `id`.
 */
export type PageFrame = CommandFrame | RequestFrame;
export interface CommandFrame {
  channel: keyof Commands;
  payload: unknown[];
}
export interface RequestFrame {
  channel: keyof Requests;
  payload: unknown[];
  id: number;
}

/** Main process to page. */
export type HostFrame = AnswerFrame | ListFrame | FailureFrame | NotificationFrame;
export interface AnswerFrame {
  id: number;
  result?: unknown;
}
/**
 * A long list of documents is fetched: that takes a quarter of the time that frames take. Below this address lie its parts by number.
 * Each is a JSON list, short enough to be read without holding up the page. They are gone soon after the last one.
 */
export interface ListFrame {
  id: number;
  list: string;
  partCount: number;
}
export interface FailureFrame {
  id: number;
  failure: string;
}
export interface NotificationFrame {
  channel: keyof Notifications;
  payload: unknown[];
}
