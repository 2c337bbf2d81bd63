import { localServiceOrigin } from './desktop_conf';

export const drawingType = 'image/svg+xml';
/**
 * The fields of an attachment with the copies that a page shows in place of a drawing, the best first. Their uploader makes them: the
 * drawing itself could keep every page busy that draws it.
 */
export const drawingCopies = ['mediumUrl', 'thumbnailUrl'];

/** Where the photo search, Dropbox and Google Drive keep pictures. The page draws none of any other place on the web. */
export const pictureHosts = [
  'https://images.unsplash.com',
  'https://plus.unsplash.com',
  'https://*.dropbox.com',
  'https://*.dropboxusercontent.com',
  'https://*.googleusercontent.com',
  'https://ssl.gstatic.com',
];

/** A file of the page or of the service. Its address can hold no contents, nor lead elsewhere. */
const isOwn = (address: string): boolean =>
  address.startsWith(`${localServiceOrigin}/`) || /^\/(?![/\\])[^\s\\]*$/.test(address);

/** An emoji stands for its picture. No address is that short and without a colon. */
const isEmoji = (text: string): boolean => text.length <= 32 && !/[\s:/\\]/.test(text);

/**
 * What may stand in a record as the address of a picture, which all who see the record draw. A drawing within the address
 * itself can keep a browser busy for ever.
 */
export const isPictureAddress = (address: string): boolean =>
  isOwn(address) || address.startsWith('https://') || isEmoji(address);

/** Whether the page draws it. */
export function isDrawnPicture(address: string): boolean {
  if (isOwn(address)) return true;
  const { protocol, hostname } = URL.canParse(address) ? new URL(address) : { protocol: '', hostname: '' };
  return pictureHosts.some((place) => {
    const host = place.slice('https://'.length);
    return protocol === 'https:' && (host.startsWith('*') ? hostname.endsWith(host.slice(1)) : hostname === host);
  });
}

/**
 * A picture whose contents stand in its address: text that was copied elsewhere has such ones, and notes of earlier versions. Nobody has
 * checked how large it is, so it is kept as it is until it has become a file, and never drawn. A drawing (SVG) can hold anything.
 */
export const isPictureWithin = (address: string): boolean =>
  /^data:image\/(?:png|jpeg|gif|webp);base64,/i.test(address);

export function readPictureWithin(address: string): { type: string; base64: string } {
  const [head = '', base64 = ''] = address.split(',');
  return { type: head.slice('data:'.length, head.indexOf(';')).toLowerCase(), base64 };
}
