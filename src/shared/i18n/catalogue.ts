/** The messages of one locale as the page gets them. English needs none: its texts are the message ids. */
export interface Catalogue {
  /** The C-like rule of the message file, for example `nplurals=2; plural=(n != 1);`. */
  pluralForms: string;
  /** From a message id to its translated forms, in the order of the rule. */
  messages: Record<string, string[]>;
}
