/*
 * Works out category outlines in a worker, answering each request under its id.
 */
import { type CategoryOutlineRequest, computeOutline } from './category_outline';

addEventListener('message', ({ data: [id, request] }: MessageEvent<[string, CategoryOutlineRequest]>) => {
  postMessage([id, computeOutline(request)]);
});
