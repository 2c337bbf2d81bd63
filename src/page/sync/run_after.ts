/** For callers that pass callbacks to what works with promises. */
export async function runAfter(earlier: Promise<unknown>, callback: () => void): Promise<void> {
  await earlier;
  callback();
}
