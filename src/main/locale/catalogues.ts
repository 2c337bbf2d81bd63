import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { po } from 'gettext-parser';
import type { Catalogue } from '../../shared/i18n/catalogue';
import { parsePluralRule } from '../../shared/i18n/plural_rule';

/** The catalogues of a folder, by locale. One that can't be read is reported and left out: its texts stay English. */
export function generateLocalesData(folder: string, reportError: (text: string) => void): Record<string, Catalogue> {
  const localesData: Record<string, Catalogue> = {};
  for (const file of readdirSync(folder).filter((name) => name.endsWith('.po'))) {
    try {
      localesData[basename(file, '.po')] = readCatalogue(join(folder, file));
    } catch (error) {
      reportError(`The catalogue ${file} can't be read: ${String(error)}`);
    }
  }
  return localesData;
}

function readCatalogue(path: string): Catalogue {
  const { headers, translations } = po.parse(readFileSync(path));
  const pluralForms = headers['Plural-Forms'] ?? 'nplurals=2; plural=(n != 1);';
  parsePluralRule(pluralForms);
  const messages: Record<string, string[]> = {};
  for (const message of Object.values(translations[''] ?? {})) {
    const isReviewed = !message.comments?.flag?.includes('fuzzy');
    if (message.msgid !== '' && isReviewed && message.msgstr.some((text) => text !== '')) {
      messages[message.msgid] = message.msgstr;
    }
  }
  return { pluralForms, messages };
}
