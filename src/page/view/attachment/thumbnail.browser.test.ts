import { expect, test, vi } from 'vitest';
import { Thumbnail } from './thumbnail';

const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACADs=';

test.each([
  ['a picture', pixel, true],
  ['a picture that fails', 'data:image/png,broken', false],
  ['no picture', undefined, false],
])('an attachment with %s: its row is marked only when there is something to see', async (_name, url, isMarked) => {
  const row = document.createElement('div');
  row.className = 'attachment-thumb';
  const thumbnail = new Thumbnail({ thumbnailUrl: url });
  row.append(thumbnail.render().el);
  await new Promise((done) => setTimeout(done, 50));
  await vi.waitFor(() =>
    expect([row.matches('.has-thumb'), row.querySelector('.thumb img') !== null]).toEqual([isMarked, isMarked]),
  );
  thumbnail.remove();
});
