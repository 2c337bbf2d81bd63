import { expect, test } from 'vitest';
import '../css/index.css';
import { hideMissingPictures } from './missing_pictures';

test('a picture that is missing shows what lies below, until it gets an address that loads', async () => {
  hideMissingPictures();
  const picture = document.body.appendChild(new Image());
  const look = (): string => getComputedStyle(picture).visibility;
  picture.src = 'data:image/png,none';
  await expect.poll(look).toBe('hidden');
  picture.src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;
  await expect.poll(look).toBe('visible');
});
