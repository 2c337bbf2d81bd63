import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../alert/alert';

/** Some systems end lines in a way of their own, and some add or cut the last end. */
const comparable = (text: string): string => text.replace(/\r\n?/g, '\n').trim();

/** Of all kinds. */
let latest: object | undefined;

/**
 * One kind of thing that people copy here, such as branches. The system's clipboard alone tells what was copied last: it gets the
 * words, and only while it still holds them does a paste mean the thing itself.
 */
export class OwnCopies<T> {
  #copy: { content: T; words: string; owner: object } | undefined;

  /** Whatever the clipboard may hold by now. */
  get last(): T | undefined {
    return this.#copy?.content;
  }

  /** A menu has no copy event whose data it could fill. The owner is whose data it is: somebody who signs in later gets the words. */
  keep(content: T, words: string, owner: object, data?: DataTransfer): void {
    latest = this.#copy = { content, words: comparable(words), owner };
    if (data) data.setData('text/plain', words);
    else void writeWords(words);
  }

  /** What a paste of these words means. */
  find(words: string, owner: object): T | undefined {
    const copy = this.#copy;
    const isMeant = copy && copy === latest && copy.owner === owner && copy.words === comparable(words);
    return isMeant ? copy.content : undefined;
  }
}

/** The words of these things and of all below them, with a tab for each level. */
export const writeOutline = <T>(
  things: readonly T[],
  wordsOf: (thing: T) => string,
  childrenOf: (thing: T) => readonly T[],
  indent = '',
): string =>
  things
    .flatMap((thing) => [
      indent + wordsOf(thing).replaceAll('\n', `\n${indent}`),
      writeOutline(childrenOf(thing), wordsOf, childrenOf, `${indent}\t`),
    ])
    .filter(Boolean)
    .join('\n');

// Where the page is not served securely there is no clipboard to ask.

async function writeWords(words: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(words);
  } catch {
    tellNoAccess();
  }
}

/** For a menu, which has no paste event to read. Where there is nothing to paste, it tells why. */
export async function readWords(): Promise<string | undefined> {
  try {
    const words = await navigator.clipboard.readText();
    if (words.trim()) return words;
    Alert.info(i18n.getSingular('There is no text to paste. Images are pasted with the keyboard.'));
  } catch {
    tellNoAccess();
  }
  return undefined;
}

const tellNoAccess = (): void =>
  Alert.warn(i18n.getSingular('Give Zuvo access to your clipboard in your browser settings to enable this feature.'));
