export type Trace = (text: string) => void;

/** For traces: an error with the place where it happened. */
export function textOf(value: unknown): string {
  if (value instanceof Error) return value.stack ?? value.message;
  if (typeof value === 'string') return value;
  return JSON.stringify(value, (_, member: unknown) => (member instanceof Error ? textOf(member) : member));
}
