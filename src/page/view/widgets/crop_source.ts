const maxWidth = 1000;

/** A decoded picture whose pixels may be read, as an element with an address. */
export interface CropSource {
  image: HTMLImageElement;
  /** Forgets the data behind the address. */
  release(): void;
}

/** Reads a picture and makes it no wider than a thousand pixels. Rejects when it can't be reached or is none. */
export async function readCropSource(source: Blob | string): Promise<CropSource> {
  const read = typeof source === 'string' ? await fetchPicture(source) : await decode(source);
  const { naturalWidth: width, naturalHeight: height } = read.image;
  if (width <= maxWidth) return read;

  const surface = drawn(read.image, maxWidth, Math.max(1, Math.round((height * maxWidth) / width)));
  read.release();
  // Without loss: the crop is encoded in its own type later.
  return decode(await encode(surface, 'image/png'));
}

/** All of a picture, as the crop step would give it: no larger, and without what a camera has noted in it. */
export async function readWhole(data: Blob): Promise<Blob> {
  const source = await readCropSource(data);
  const surface = drawn(source.image, source.image.naturalWidth, source.image.naturalHeight);
  source.release();
  return encode(surface, data.type);
}

function drawn(image: HTMLImageElement, width: number, height: number): HTMLCanvasElement {
  const surface = Object.assign(document.createElement('canvas'), { width, height });
  surface.getContext('2d')?.drawImage(image, 0, 0, width, height);
  return surface;
}

async function fetchPicture(address: string): Promise<CropSource> {
  const data = await download(address);
  if (data) return decode(data);
  // A foreign place may be shown, though not read from: only as a picture, and only when it allows that.
  return { image: await load(address), release: () => {} };
}

async function download(address: string): Promise<Blob | undefined> {
  try {
    // What the page holds of it already may come without the leave to read it.
    const answer = await fetch(address, { cache: 'reload' });
    return answer.ok ? await answer.blob() : undefined;
  } catch {
    return undefined;
  }
}

async function decode(data: Blob): Promise<CropSource> {
  const address = URL.createObjectURL(data);
  const release = (): void => URL.revokeObjectURL(address);
  try {
    return { image: await load(address), release };
  } catch (error) {
    release();
    throw error;
  }
}

async function load(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  image.src = address;
  await image.decode();
  if (!image.naturalWidth) throw new Error('The picture has no size');
  return image;
}

/** The type of the answer is the one that was really written: no browser writes all that it reads. */
export function encode(surface: HTMLCanvasElement, type: string): Promise<Blob> {
  return new Promise((resolve, reject) => {
    const done = (blob: Blob | null): void => {
      if (blob) resolve(blob);
      else reject(new Error('The picture could not be written'));
    };
    surface.toBlob(done, type, 0.92);
  });
}
