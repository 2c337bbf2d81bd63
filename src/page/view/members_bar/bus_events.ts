import type { BoardKind } from '../../../shared/derive/permissions';
import type { Avatar } from '../avatar/avatar';

type AvatarNews = [avatar: Avatar, event: unknown];

/** What a guided tour asks of a screen, or is told by it. */
export interface TourRequest {
  event: {
    type: BoardKind;
    action: string;
    callbackDelay?: number;
    /** What is to be clicked, and the class that it has while it is switched on. */
    target?: string | HTMLElement;
    targetIsActiveClass?: string;
  };
  cb?: () => void;
}

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'event:onboarding': [request: TourRequest];
    'paper:trigger:add:member:click': [];
    'paper:add:member:click': [];
    'project:add:member:click': [];
    'project_board:add:member:click': [];
    'paper:members:modal:closed': [];
    'project:members:modal:closed': [];
    'project_board:members:modal:closed': [];
    /** A face of the members' list is dragged onto tasks. */
    'member:tap': AvatarNews;
    'member:drag:start': AvatarNews;
    'member:drag:drag': AvatarNews;
    'member:drag:end': AvatarNews;
    'member:drag:cancel': AvatarNews;
    'member:release': AvatarNews;
  }
}
