import { drawingType } from '../../../shared/pictures';

/** One smaller copy of a picture, and where an attachment notes its address and size. */
export interface ImageFileSize {
  id: string;
  /** In pixels. */
  size: number;
  /** A centred square crop. */
  forceSquare?: boolean;
  urlProperty: string;
  dimensionProperties?: { height: string; width: string };
}

export interface PictureCopy {
  file: File;
  height: number;
  width: number;
}

interface Size {
  width: number;
  height: number;
}
interface CopyPlan extends Size {
  /** The part of the picture that is drawn onto the whole copy. */
  part: Size & { x: number; y: number };
}

/** Along the longer side. A drawing is sharp at any size, and so is its copy, also enlarged on a whiteboard. */
const drawingPoints = 1600;

/** How large a copy gets, and what it shows. */
export function planCopy({ width, height }: Size, { size, forceSquare = false }: ImageFileSize): CopyPlan {
  if (forceSquare && width !== height) {
    const side = Math.min(width, height);
    const part = { x: Math.round((width - side) / 2), y: Math.round((height - side) / 2), width: side, height: side };
    const copySide = [width, height].find((length) => length < size) ?? size;
    return { width: copySide, height: copySide, part };
  }
  const part = { x: 0, y: 0, width, height };
  // The height counts first: a wide picture may stay wider than the bound.
  const scale = size / (height > size ? height : Math.max(width, size));
  const scaled = (length: number): number => Math.max(1, Math.floor(length * scale));
  return { width: scaled(width), height: scaled(height), part };
}

/** Rejects when the file can't be read as a picture. */
export async function createFileForExtraSize({
  mainFile,
  data,
}: {
  mainFile: File;
  data: ImageFileSize;
}): Promise<PictureCopy> {
  try {
    const picture = await decode(mainFile);
    const { naturalWidth: width, naturalHeight: height } = picture;
    if (/[./]gif$/i.test(mainFile.name) && !data.forceSquare) {
      // A drawn copy would stand still.
      return { file: copyFile(mainFile, mainFile, data, 'gif'), width, height };
    }
    const plan = planCopy({ width, height }, data);
    const points = mainFile.type === drawingType && !data.forceSquare ? drawingPoints : 0;
    const drawn = await draw(picture, plan, Math.max(1, points / Math.max(plan.width, plan.height)));
    return { file: copyFile(mainFile, drawn, data, 'png'), width: plan.width, height: plan.height };
  } catch (error) {
    throw new Error('Failed to upload file', { cause: error });
  }
}

/** Named and declared as what it is, whatever the original was. */
function copyFile({ name }: File, content: Blob, { id }: ImageFileSize, extension: string): File {
  const dot = name.lastIndexOf('.');
  const stem = dot > 0 ? name.slice(0, dot) : name;
  return new File([content], `${stem}_${id}.${extension}`, { type: `image/${extension}`, lastModified: Date.now() });
}

async function decode(file: File): Promise<HTMLImageElement> {
  const address = await dataUrlOf(file);
  const picture = await pictureAt(address);
  if (file.type !== drawingType) return picture;
  // A drawing that says no size would take that of the canvas, and its copy would show a corner of it.
  const size = `width="${picture.naturalWidth}" height="${picture.naturalHeight}"`;
  const sized = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><image ${size} href="${address}"/></svg>`;
  return pictureAt(`data:${drawingType},${encodeURIComponent(sized)}`);
}

async function pictureAt(address: string): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = address;
  await picture.decode();
  return picture;
}

/** Drawings from other kinds of addresses may not be read back from a canvas. */
function dataUrlOf(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => typeof reader.result === 'string' && resolve(reader.result));
    reader.addEventListener('error', () => reject(reader.error ?? new Error('The file can not be read')));
    reader.readAsDataURL(file);
  });
}

function draw(picture: HTMLImageElement, plan: CopyPlan, scale: number): Promise<Blob> {
  const { part } = plan;
  const [width, height] = [Math.ceil(plan.width * scale), Math.ceil(plan.height * scale)];
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (context) context.imageSmoothingQuality = 'high';
  context?.drawImage(picture, part.x, part.y, part.width, part.height, 0, 0, width, height);
  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('The canvas gave no picture'))));
  });
}
