import type { ApiResult, Done, RequestHandle } from './service_types';

/** The answer of a call. While it runs, its handle stands among the open ones, so that it can be ended. */
export async function answerTo<Body>(
  call: (done: Done<Body>) => RequestHandle,
  open: Set<RequestHandle>,
): Promise<ApiResult<Body>> {
  let handle: RequestHandle | undefined;
  try {
    return await new Promise<ApiResult<Body>>((resolve) => {
      handle = call(resolve);
      open.add(handle);
    });
  } finally {
    if (handle) open.delete(handle);
  }
}
