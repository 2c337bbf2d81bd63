// In no screen of the program.
const longestLoadMs = 15_000;

/** Loads a picture, so that it shows at once later. Calls back once: with an error when it failed or took too long. */
export function loadImage(url: string, done: (error?: Error) => void): void {
  const image = new Image();
  let isDone = false;
  const finish = (error?: Error): void => {
    if (isDone) return;
    isDone = true;
    clearTimeout(timer);
    done(error);
  };
  const fail = (): void => finish(new Error(`An error occurred when loading image. url=${url}.`));
  const timer = setTimeout(fail, longestLoadMs);
  image.addEventListener('load', () => finish());
  image.addEventListener('error', fail);
  image.src = url;
  if (image.complete && image.naturalWidth > 0) finish();
}
