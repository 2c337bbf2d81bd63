import { extensionOf, hasImageExtension } from '../../../shared/file_names';

export { hasImageExtension as filenameHasImageExt };

/** What every browser engine decodes and draws. Vector drawings are asked for by their own type. */
const pictureTypes = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp', 'image/bmp', 'image/avif']);

export const isFileImage = ({ type }: Blob): boolean => pictureTypes.has(type);

/** In lower case; "ukn" when the name has none. */
export const getFileExt = (filename: string): string => extensionOf(filename) || 'ukn';

/** The system knows no type for many files. */
export const getFileContentType = ({ type }: Blob): string => type || 'application/octet-stream';
