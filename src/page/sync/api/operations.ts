import { type AnswerOf, type RequestOf, type RouteName } from '../../../shared/protocol/routes';
import type { Done, RequestHandle } from '../service_types';
import { type AnswerBody, type CallOptions, Common, type CommonOptions } from './common';

/** One call of the service: what it asks for, if anything, then the callback. */
export type Operation<N extends RouteName> = [RequestOf<N>] extends [undefined]
  ? (done?: Done<AnswerBody<AnswerOf<N>>>) => RequestHandle
  : (request: RequestOf<N>, done?: Done<AnswerBody<AnswerOf<N>>>) => RequestHandle;

type Handling = Pick<CallOptions<RouteName>, 'skipDefaultErrorHandling' | 'isLong' | 'isBare'>;

/** Errors of the call are shown by the caller alone. */
export const shownByCaller: Handling = { skipDefaultErrorHandling: true };
/** Asks only whether somebody answers. */
export const bare: Handling = { isBare: true };
/** Errors of the call are treated as everywhere. */
export const ordinary: Handling = {};
/** The answer has no end but that of what people have: a year of it takes minutes over a slow line. */
export const long: Handling = { isLong: true };

/** A client class with one operation for each of these routes. A class on top adds those that take their arguments otherwise. */
export function clientOf<N extends RouteName>(
  handlings: Readonly<Record<N, Handling>>,
): new (options: CommonOptions) => Common & { [K in N]: Operation<K> } {
  class Client extends Common {}
  for (const [name, handling] of Object.entries(handlings) as [N, Handling][]) {
    const operation = function (this: Common, ...args: [Done?] | [RequestOf<N>, Done?]): RequestHandle {
      const [first, second] = args;
      const [request, done] = typeof first === 'function' ? [undefined, first] : [first, second];
      return this.call(name, { ...handling, request, done });
    };
    Object.defineProperty(Client.prototype, name, { value: operation });
  }
  // The loop above has given the class what its type says.
  return Client as unknown as new (options: CommonOptions) => Common & { [K in N]: Operation<K> };
}
