/** Cut between two characters, with a sign that there was more. */
export function shortened(text: string, longest: number): string {
  if (text.length <= longest) return text;
  const letters = Array.from(text);
  return letters.length > longest ? `${letters.slice(0, longest - 1).join('')}…` : text;
}
