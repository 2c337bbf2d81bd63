/** Answers which of a message's forms belongs to a count. */
export type PluralRule = (count: number) => number;

/**
 * One parsed piece of a rule, as a function of the count. Conditions give 1 or 0, as in C, so they
 * can be used in arithmetic.
 */
type Term = (count: number) => number;

/** From weakest to strongest; operators of one row bind alike. */
const operators: Record<string, (a: number, b: number) => number>[] = [
  { '||': (a, b) => Number(a !== 0 || b !== 0) },
  { '&&': (a, b) => Number(a !== 0 && b !== 0) },
  { '==': (a, b) => Number(a === b), '!=': (a, b) => Number(a !== b) },
  {
    '<=': (a, b) => Number(a <= b),
    '>=': (a, b) => Number(a >= b),
    '<': (a, b) => Number(a < b),
    '>': (a, b) => Number(a > b),
  },
  { '+': (a, b) => a + b, '-': (a, b) => a - b },
  { '*': (a, b) => a * b, '/': (a, b) => Math.trunc(a / b), '%': (a, b) => a % b },
];

/** Reads the rule of a message file, such as `nplurals=2; plural=(n != 1);`. Throws for a text that is none. */
export function parsePluralRule(pluralForms: string): PluralRule {
  const parts = /^\s*nplurals\s*=\s*(\d+)\s*;\s*plural\s*=([^;]+)(?:;\s*)?$/.exec(pluralForms);
  if (parts?.[1] === undefined || parts[2] === undefined) throw new Error(`No plural rule: ${pluralForms}`);
  const formCount = Number(parts[1]);
  const find = parseExpression(parts[2]);
  // Keeps the answer within the declared forms: with nplurals=2 a result of 5 becomes 1, and -1
  // becomes 0.
  return (count) => Math.min(Math.max(find(count), 0), formCount - 1);
}

/**
 * Recursive descent over the tokens. The nested functions share `next`, the place of the first
 * unread token, and each leaves it just behind what it has read. Nothing of the text is ever run
 * as code.
 */
function parseExpression(text: string): Term {
  // Signs of two characters are tried before single ones, so `<=` isn't split. The final `\S`
  // turns any stray character into a token, which is then refused instead of skipped.
  const tokens = text.match(/\d+|[a-z]+|\|\||&&|[=!<>]=|\S/g) ?? [];
  let next = 0;

  function take(token: string): void {
    if (tokens[next] !== token) throw new Error(`Expected ${token} in the plural rule: ${text}`);
    next++;
  }

  function parseChoice(): Term {
    const test = parseBinary(0);
    if (tokens[next] !== '?') return test;
    next++;
    const yes = parseChoice();
    take(':');
    const no = parseChoice();
    // Nested choices group to the right: `n==1 ? 0 : n==2 ? 1 : 2` gives 1 for a count of 2.
    return (count) => (test(count) === 0 ? no(count) : yes(count));
  }

  function parseBinary(strength: number): Term {
    // Beyond the last row nothing binds more tightly except a single operand.
    const row = operators[strength];
    if (row === undefined) return parseUnary();
    let left = parseBinary(strength + 1);
    for (;;) {
      const token = tokens[next];
      // Only own members count, or a word such as `constructor` would be found on the prototype.
      const operate = token === undefined || !Object.hasOwn(row, token) ? undefined : row[token];
      if (operate === undefined) return left;
      next++;
      // `left` is reassigned below, so the closure needs its present value under another name;
      // otherwise it would call itself without end. Rows group to the left: `n-2-1` for 5 is 2.
      const [before, after] = [left, parseBinary(strength + 1)];
      left = (count) => operate(before(count), after(count));
    }
  }

  function parseUnary(): Term {
    const token = tokens[next++];
    if (token === 'n') return (count) => count;
    if (token !== undefined && /^\d+$/.test(token)) return () => Number(token);
    if (token === '!') {
      const term = parseUnary();
      return (count) => Number(term(count) === 0);
    }
    if (token !== '(') throw new Error(`Unexpected ${token ?? 'end'} in the plural rule: ${text}`);
    const term = parseChoice();
    take(')');
    return term;
  }

  const term = parseChoice();
  // A complete expression may be followed by leftovers, as in `n n`.
  if (next < tokens.length) throw new Error(`Unexpected ${tokens[next]} in the plural rule: ${text}`);
  return term;
}
