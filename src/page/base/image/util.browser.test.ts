import { expect, test } from 'vitest';
import { loadImage } from './util';

const load = (url: string): Promise<(Error | undefined)[]> =>
  new Promise((resolve) => {
    const answers: (Error | undefined)[] = [];
    loadImage(url, (error) => {
      answers.push(error);
      // A second answer would come right after the first.
      setTimeout(() => resolve(answers), 50);
    });
  });

test('tells once whether a picture can be shown', async () => {
  const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACADs=';
  expect(await load(pixel)).toEqual([undefined]);
  expect(await load(pixel)).toEqual([undefined]);
  expect(await load('data:image/png,broken')).toEqual([
    new Error('An error occurred when loading image. url=data:image/png,broken.'),
  ]);
});
