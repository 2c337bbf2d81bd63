import type { User } from '../../model/user';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** With the pixels by which the sidebar grows or shrinks. */
    'people/sidebar/opening': [width: number];
    'people/sidebar/closing': [width: number];
    'people/sidebar/opened': [];
    'people/sidebar/closed': [];
    /** Not when an unsaved sketch is kept. `next` is what ends the open chat: it waits for the answer. */
    'people/sidebar/close': [next?: () => void];
    'people/sidebar/collapse': [];
    'people/sidebar/chat/addOrOpen': [user: User];
    'message:startEdit': [messageId: string];
  }
}
