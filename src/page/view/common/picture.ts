/** Loads a picture and hands over its element, at once when the page already holds it. One that fails is never handed over. */
export function loadPicture(url: string, done: (picture: HTMLImageElement) => void): void {
  const picture = new Image();
  picture.alt = '';
  picture.draggable = false;
  picture.src = url;
  if (picture.complete && picture.naturalWidth > 0) done(picture);
  else picture.addEventListener('load', () => done(picture), { once: true });
}
