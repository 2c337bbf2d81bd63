/*
 * Turns an untyped search result into a `StockPhoto` whose fields can be read without further
 * checks. Missing or unusable texts and addresses become empty strings, or the thumb where one is
 * needed for display; a result without an id or a usable thumb gives undefined.
 */
import { textIn } from '../../../../shared/json';
import { isWebAddress } from '../../../base/text/web_address';

/** A photo as the photo library describes it. */
export interface StockPhoto {
  id: string;
  urls: { thumb: string; small: string; regular: string; full: string; raw: string };
  user: { first_name: string; last_name: string; links: { html: string } };
  width: number;
  height: number;
  /** What it shows, in words. */
  alt_description?: string;
}

type Fields = Readonly<Record<string, unknown>>;
/**
 * Gives an empty object for anything missing, null or not an object, so nested reads such as
 * `user.links.html` cannot fail on an incomplete result.
 */
const fieldsOf = (value: unknown, name: string): Fields => {
  const found: unknown = typeof value === 'object' && value ? Reflect.get(value, name) : undefined;
  return typeof found === 'object' && found ? { ...found } : {};
};
const textOf = (fields: Fields, name: string): string => textIn(fields, name) ?? '';
/** Never an address that runs something. */
const addressOf = (fields: Fields, name: string): string => {
  const text = textOf(fields, name);
  return isWebAddress(text) ? text : '';
};

/** None without a name and something to show. */
export function parseStockPhoto(value: unknown): StockPhoto | undefined {
  // Wrapping the value lets `fieldsOf` check the outermost level too: null ends up without an id
  // and is turned down below.
  const photo = fieldsOf({ value }, 'value');
  const urls = fieldsOf(value, 'urls');
  const user = fieldsOf(value, 'user');
  const id = textOf(photo, 'id');
  const thumb = addressOf(urls, 'thumb');
  if (!id || !thumb) return undefined;
  // Only real finite numbers count: 400 stays 400, while the string "400" or a missing size gives
  // 0.
  const sizeOf = (name: 'width' | 'height'): number => (Number.isFinite(photo[name]) ? Number(photo[name]) : 0);
  return {
    id,
    urls: {
      thumb,
      small: addressOf(urls, 'small') || thumb,
      regular: addressOf(urls, 'regular') || thumb,
      full: addressOf(urls, 'full'),
      raw: addressOf(urls, 'raw'),
    },
    user: {
      first_name: textOf(user, 'first_name'),
      last_name: textOf(user, 'last_name'),
      links: { html: addressOf(fieldsOf(user, 'links'), 'html') },
    },
    width: sizeOf('width'),
    height: sizeOf('height'),
    ...(textOf(photo, 'alt_description') && { alt_description: textOf(photo, 'alt_description') }),
  };
}
