/**
 * Query values as the service reads them: a list as one pair for each element, `name[]`, and a record as one for each member,
 * `name[key]`. Null goes out as an empty value; what is undefined counts as not given.
 */
export function queryText(values: Readonly<Record<string, unknown>>): string {
  const pairs = new URLSearchParams();
  for (const [name, value] of Object.entries(values)) addPairs(pairs, name, value);
  return pairs.toString();
}

function addPairs(pairs: URLSearchParams, name: string, value: unknown): void {
  if (value === undefined) return;
  if (Array.isArray(value)) {
    for (const element of value) addPairs(pairs, `${name}[]`, element);
  } else if (typeof value === 'object' && value !== null) {
    for (const [key, member] of Object.entries(value)) addPairs(pairs, `${name}[${key}]`, member);
  } else if (value === null || typeof value === 'string') {
    pairs.append(name, value ?? '');
  } else {
    pairs.append(name, JSON.stringify(value));
  }
}
