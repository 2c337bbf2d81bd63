import type { StoreDocument } from '../../shared/bridge/values';
import { isEqual, isRecord } from '../../shared/json';

/** What a query asks of one field. */
export type Condition =
  | { kind: 'equals'; field: string; value: unknown }
  | { kind: 'in'; field: string; values: unknown[] }
  | { kind: 'not'; field: string; value: unknown };

/** Throws for an operator that it does not know: a removal must never match more than was meant. */
export function parseQuery(query: object): Condition[] {
  return Object.entries(query).flatMap(([field, wanted]: [string, unknown]) => {
    if (field.startsWith('$')) throw new Error(`Unknown query operator ${field}`);
    if (!isRecord(wanted) || !Object.keys(wanted).some((key) => key.startsWith('$'))) {
      return [{ kind: 'equals', field, value: wanted } satisfies Condition];
    }
    return Object.entries(wanted).map(([operator, value]) => parseOperator(field, operator, value));
  });
}

function parseOperator(field: string, operator: string, value: unknown): Condition {
  if (operator === '$in' && Array.isArray(value)) return { kind: 'in', field, values: value };
  if (operator === '$ne') return { kind: 'not', field, value };
  throw new Error(`Unknown query operator ${operator}`);
}

export function isMatch(document: StoreDocument, conditions: readonly Condition[]): boolean {
  return conditions.every((condition) => {
    const value = document[condition.field];
    switch (condition.kind) {
      case 'equals':
        return isEqual(value, condition.value);
      case 'in':
        return condition.values.some((wanted) => isEqual(value, wanted));
      case 'not':
        return !isEqual(value, condition.value);
    }
  });
}

/** The ids of all documents that can match, where the query names them. */
export function listIds(conditions: readonly Condition[]): string[] | undefined {
  for (const condition of conditions) {
    if (condition.field !== '_id' || condition.kind === 'not') continue;
    const ids = condition.kind === 'in' ? condition.values : [condition.value];
    return [...new Set(ids.map(String))];
  }
  return undefined;
}
