/** Ends when all pictures within can be drawn, or have failed. Those out of sight, which would wait until they are seen, load as well. */
export async function whenDecoded(root: ParentNode): Promise<void> {
  for (const picture of root.querySelectorAll('img')) picture.loading = 'eager';
  const pictures = root.querySelectorAll<HTMLImageElement>('img, image');
  await Promise.allSettled(Array.from(pictures, (picture) => picture.decode()));
}
