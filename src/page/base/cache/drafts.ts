const prefix = 'draft ';

/** What was typed and not yet sent, under a name of the input's choice. It survives a restart and ends at sign-out. */
export function readDraft(userId: string | undefined, name: string): string {
  return localStorage.getItem(keyOf(userId, name)) ?? '';
}

/** Without a text the draft is forgotten. */
export function writeDraft(userId: string | undefined, name: string, text: string | undefined): void {
  if (!text) return localStorage.removeItem(keyOf(userId, name));
  try {
    localStorage.setItem(keyOf(userId, name), text);
  } catch (error) {
    // A full storage must not stop the typing.
    console.error('HV: a draft could not be kept', error);
  }
}

export function forgetDrafts(): void {
  for (const key of Object.keys(localStorage)) if (key.startsWith(prefix)) localStorage.removeItem(key);
}

/** By person: nobody finds those of another who signs in after them. */
const keyOf = (userId: string | undefined, name: string): string => `${prefix}${userId ?? ''} ${name}`;
