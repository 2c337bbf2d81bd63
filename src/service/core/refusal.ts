import type { ServiceError } from '../../shared/protocol/routes';

/** An expected no to a request or message: it changes nothing and goes back with its status and code. */
export class Refusal extends Error {
  readonly status: number;
  readonly error: ServiceError;

  constructor(status: number, code: string, more: Omit<ServiceError, 'code'> = {}) {
    super(code);
    this.name = 'Refusal';
    this.status = status;
    this.error = { code, ...more };
  }
}

export const denied = (reasonCode?: string): Refusal =>
  new Refusal(403, 'PERMISSION_DENIED', reasonCode === undefined ? {} : { reasonCode });
export const notFound = (): Refusal => new Refusal(404, 'NOT_FOUND');
export const invalid = (errorText?: string): Refusal =>
  new Refusal(422, 'INVALID_REQUEST', errorText === undefined ? {} : { errorText });
/** What only an outside service could do. */
export const notAvailable = (): Refusal => new Refusal(501, 'NOT_AVAILABLE');
