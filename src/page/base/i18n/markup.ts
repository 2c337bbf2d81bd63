import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';

/** Texts and numbers are escaped; only a template, such as a link, brings markup of its own. */
export type MarkupValues = Readonly<Record<string, string | number | TemplateResult>>;

/** A translated text whose own tags count as markup: `<strong>{{name}}</strong> has left`. */
export function singularMarkup(source: string, values: MarkupValues = {}): TemplateResult {
  return fillTemplate(i18n.findSingular(source), values);
}

/** The form belongs to the value `count`. */
export function pluralMarkup(
  singular: string,
  plural: string,
  values: MarkupValues & { count: number },
): TemplateResult {
  return fillTemplate(i18n.findPlural(singular, plural, values.count), values);
}

interface TextTemplate {
  strings: TemplateStringsArray;
  names: string[];
}

/** One list of strings for each text: by it the page knows a template again and updates it in place. */
const textTemplates = new Map<string, TextTemplate>();

function fillTemplate(text: string, values: MarkupValues): TemplateResult {
  let template = textTemplates.get(text);
  if (template === undefined) textTemplates.set(text, (template = splitText(text)));
  return html(
    template.strings,
    ...template.names.map((name) => (Object.hasOwn(values, name) ? values[name] : `{{${name}}}`)),
  );
}

function splitText(text: string): TextTemplate {
  const pieces = text.split(/\{\{([^{}]+)\}\}/);
  const strings = pieces.filter((_piece, index) => index % 2 === 0);
  return {
    strings: Object.assign(strings, { raw: strings.slice() }),
    names: pieces.filter((_piece, index) => index % 2 === 1),
  };
}
