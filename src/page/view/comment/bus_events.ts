export {};

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** Asks the comment with this id to be edited. */
    'paperComment:startEdit': [commentId: string];
    'paper:handleEditCitationButtonClick': [attachmentId: string];
  }
}
