import { Events } from '../../../base/halvoran/events';

let wantedPaperId: string | undefined;

/** Opens the idea bank of a map. One that is not on screen is opened, and finds the request when it has loaded. */
export function requestIdeaBank(paperId: string): void {
  wantedPaperId = paperId;
  Events.trigger('papers:toggleIdea');
  if (wantedPaperId) Events.trigger('controller/load/view', 'paper', { paperId });
}

/** True once for each request. */
export function takeIdeaBankRequest(paperId: string): boolean {
  if (wantedPaperId !== paperId) return false;
  wantedPaperId = undefined;
  return true;
}
