/** Whether something like an e-mail address stands anywhere in the text. */
export const isEmail = (text: string): boolean => /[^@]@[^@]+\.[a-z]{2}/i.test(text);
