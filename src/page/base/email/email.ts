/** No letter that separates addresses in lists; "O'Neil" is one name, quotes around an address are not part of it. */
const address =
  /(?<![\w.+-])[^\s<>()[\]{},;:"'@]{1,64}(?:'[^\s<>()[\]{},;:"'@]{1,64})?@(?:[\p{L}\p{N}-]{1,63}\.)+\p{L}{2,24}/giu;

/** The e-mail addresses that a text holds, each once, in their order and in lower case as accounts are kept. */
export const splitTextToEmails = (text: string): string[] => [
  ...new Set([...text.matchAll(address)].map(([found]) => found.toLowerCase())),
];

/** What was meant for an address and is none, such as "ann@example". */
export const findMistypedEmails = (text: string): string[] =>
  text.replace(address, ' ').match(/(?<![^\s,;<>"'@])[^\s,;<>"'@]+@[^\s,;<>"']*/g) ?? [];
