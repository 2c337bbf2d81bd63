import { i18n } from '../../../shared/i18n/current';
import {
  type AnswerOf,
  type PathParamsOf,
  type RequestOf,
  type RouteName,
  routePath,
  routes,
} from '../../../shared/protocol/routes';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import type { ApiResult, Done, RequestHandle } from '../service_types';
import type { LocalStorage } from '../storage/local_storage';
import { queryText } from './query';
import { abortedResult, resultOf, strictResultOf } from './results';
import { type Outcome, transmit } from './transmission';

/** What a client needs of the service object that owns it; read anew for every request. */
export interface ServiceIdentity {
  readonly authToken: string | null;
  getClientId(): string;
  /** Shows a modal message. */
  showAlert(alert: { type: 'error'; text: string }): void;
}

export interface CommonOptions {
  url: string;
  sourceName: string;
  sourceVersion: string;
  agent: string;
  service: ServiceIdentity;
  storage?: LocalStorage | undefined;
}

export interface RequestOptions<Body = unknown> {
  type?: string | undefined;
  url: string;
  /** The query values of a GET; the body of any other method, as it is. */
  data?: Readonly<Record<string, unknown>> | string | undefined;
  contentType?: string | undefined;
  headers?: Readonly<Record<string, string>> | undefined;
  /** In milliseconds. */
  timeout?: number | undefined;
  /** Holds so much that it may take minutes over a slow line. All else is soon there, or its connection is dead. */
  isLong?: boolean | undefined;
  /**
   * Without headers of its own. For all others a browser first asks for leave, and that question keeps its connection also when the
   * request is broken off: one that has died is never given free.
   */
  isBare?: boolean | undefined;
  done?: Done<Body> | undefined;
  /** The caller shows its own messages. A 401 is told all the same. */
  skipDefaultErrorHandling?: boolean | undefined;
}

export interface RetryingOptions<Body = unknown> extends RequestOptions<Body> {
  /** Tries other methods than GET again, too. */
  allowRetries?: boolean | undefined;
  responseType?: 'json' | 'blob' | undefined;
  skipCacheBust?: boolean | undefined;
}

/** An answer of one of several forms may have the members of each; one without contents can still carry an error. */
export type AnswerBody<T> = [T] extends [undefined]
  ? unknown
  : [T] extends [boolean]
    ? T
    : (T extends unknown ? (form: T) => void : never) extends (form: infer All) => void
      ? All
      : never;

export interface CallOptions<N extends RouteName> extends Pick<
  RetryingOptions,
  'skipDefaultErrorHandling' | 'responseType' | 'skipCacheBust' | 'isLong' | 'isBare'
> {
  params?: PathParamsOf<N>;
  request?: RequestOf<N> | undefined;
  done?: Done<AnswerBody<AnswerOf<N>>> | undefined;
  /** Goes over the retrying path. */
  isRetried?: boolean;
}

interface Attempt {
  id: string;
  /** From 1 on; none on the simple path. */
  number?: number;
}

const errors = {
  CLIENT_NOT_REGISTERED: 'CLIENT_NOT_REGISTERED',
  CLIENT_NOT_REGISTERED_OR_CLIENT_CONCURRENTLY_SYNCING: 'CLIENT_NOT_REGISTERED_OR_CLIENT_CONCURRENTLY_SYNCING',
  MIN_VERSION: 'MIN_VERSION',
} as const;

const unregisteredCodes: readonly unknown[] = [
  errors.CLIENT_NOT_REGISTERED,
  errors.CLIENT_NOT_REGISTERED_OR_CLIENT_CONCURRENTLY_SYNCING,
];

/** Whether the service does not know this client any more; what it was sent is as good as before. */
export const isUnregistered = ({ body }: ApiResult): boolean => unregisteredCodes.includes(body?.error?.code);

const defaultTimeoutMs = 30_000;
const maxAttempts = 5;
const pauseBetweenAttemptsMs = 2000;
const bytesInMegabyte = 1024 * 1024;

/** Carries every call of one service role: headers, time limit, repeats, log, and what the whole program does about errors. */
export class Common {
  static readonly Errors = errors;
  /** Errors of these outside services are shown by their callers. */
  static readonly HANDLED_THIRD_PARTY_SERVICES: readonly string[] = ['EVERNOTE'];

  readonly url: string;
  readonly sourceName: string;
  readonly sourceVersion: string;
  readonly agent: string;
  readonly storage: LocalStorage | undefined;
  readonly service: ServiceIdentity;
  shownErrorAlert = false;

  constructor(options: CommonOptions) {
    for (const name of ['url', 'sourceName', 'sourceVersion', 'agent', 'service'] as const) {
      if (!options[name]) throw new Error(`${name} is required`);
    }
    this.url = options.url;
    this.sourceName = options.sourceName;
    this.sourceVersion = options.sourceVersion;
    this.agent = options.agent;
    this.storage = options.storage;
    this.service = options.service;
  }

  getUrl(): string {
    return this.url;
  }

  getAPIRoute(path: string): string {
    return this.url + path;
  }

  /** Makes the call of that name in the table of routes. */
  call<N extends RouteName>(name: N, options: CallOptions<N>): RequestHandle {
    const { params, request, isRetried = false, ...others } = options;
    const { method } = routes[name];
    const path = routePath(name, params ?? ({} as PathParamsOf<N>));
    const data = method === 'GET' || request === undefined ? { ...request } : JSON.stringify(request);
    const sent = { ...others, type: method, url: this.getAPIRoute(path), data };
    return isRetried ? this.betterRequest(sent) : this.request(sent);
  }

  /** Tries once. */
  request<Body>(options: RequestOptions<Body>): RequestHandle {
    const { authToken } = this.service;
    return this.#attempt(options, { id: crypto.randomUUID() }, (outcome) =>
      this.#finish(options, resultOf(outcome), authToken),
    );
  }

  /** Tries up to five times when nothing or a failure of the service came back. Can fetch raw data. */
  betterRequest<Body>(options: RetryingOptions<Body>): RequestHandle {
    const { type = 'GET', url, allowRetries = false } = options;
    const { authToken } = this.service;
    const requestId = crypto.randomUUID();
    let hasEnded = false;
    let running: RequestHandle | undefined;
    let pause: ReturnType<typeof setTimeout> | undefined;
    const end = (result: ApiResult): void => {
      if (hasEnded) return;
      hasEnded = true;
      clearTimeout(pause);
      this.#finish(options, result, authToken);
    };
    const attempt = (number: number): void => {
      running = this.#attempt(options, { id: `${requestId}-${number}`, number }, (outcome) => {
        const result = strictResultOf(outcome);
        const { status, aborted } = result;
        const hasFailed = !aborted && (status === 0 || status >= 500);
        if (!hasFailed || number === maxAttempts || (type !== 'GET' && !allowRetries)) {
          end(result);
          return;
        }
        console.log('API: request will retry', { requestId, type, url, attempts: number, responseStatus: status });
        pause = setTimeout(() => attempt(number + 1), pauseBetweenAttemptsMs);
      });
    };
    attempt(1);
    return {
      abort: () => {
        running?.abort();
        end(abortedResult());
      },
    };
  }

  getHeaders(requestId: string): Record<string, string> {
    const { authToken } = this.service;
    return {
      'X-Client-Id': this.service.getClientId(),
      'X-Source': this.sourceName,
      'X-Source-Version': this.sourceVersion,
      'X-Agent': this.agent,
      'X-Request-Id': requestId,
      ...(authToken && { 'X-Auth-Token': authToken }),
    };
  }

  /** The headers as they may stand in a log. */
  getHeadersLogObject(headers: Readonly<Record<string, string>>): Record<string, string> {
    return { ...headers, ...(headers['X-Auth-Token'] && { 'X-Auth-Token': '<REDACTED>' }) };
  }

  /** What the whole program does about an error, whoever called. The first rule that fits counts. */
  defaultResponseHandling({
    response,
    url,
    skipDefaultErrorHandling = false,
  }: {
    response: ApiResult;
    url: string;
    skipDefaultErrorHandling?: boolean | undefined;
  }): void {
    const { status } = response;
    const { code, service, uploadByteLimit = 0 } = response.body?.error ?? {};
    if (status === 401) {
      Events.trigger('api/401', response);
    } else if (skipDefaultErrorHandling || (service && Common.HANDLED_THIRD_PARTY_SERVICES.includes(service))) {
      // The caller tells.
    } else if (status === 400 && code === 'FILESIZE_TOO_LARGE') {
      const text = i18n.getSingular(
        'The file you are trying to upload is too big. The maximum filesize is {{maxSizeInMB}}MB',
        { maxSizeInMB: uploadByteLimit / bytesInMegabyte },
      );
      this.service.showAlert({ type: 'error', text });
    } else if (status === 400 && url !== this.getAPIRoute('/logout')) {
      Events.trigger('api/400', response);
    } else if (status === 403) {
      Events.trigger('api/403', response);
    } else if (status !== 0 && status !== 404 && (status < 200 || status > 299)) {
      console.error('API Error:', status, { url, code });
      this.#showGenericAlert();
    }
  }

  #showGenericAlert(): void {
    if (conf.runEnv === 'desktop' || this.shownErrorAlert) return;
    this.shownErrorAlert = true;
    const text = i18n.getSingular('Unable to connect to Zuvo. Please refresh the page and try again.');
    this.service.showAlert({ type: 'error', text });
  }

  #attempt(options: RetryingOptions, { id, number = 1 }: Attempt, done: (outcome: Outcome) => void): RequestHandle {
    const { type = 'GET', url, data, timeout = defaultTimeoutMs, skipCacheBust = false } = options;
    const headers = options.isBare
      ? {}
      : {
          ...options.headers,
          ...this.getHeaders(id),
          'content-type': options.contentType ?? 'application/json;charset=utf-8',
          ...(number > 1 && { 'X-Attempt': String(number) }),
        };
    const values = typeof data === 'string' ? {} : { ...data };
    const query = type === 'GET' ? queryText(skipCacheBust ? values : { ...values, t: Date.now() }) : '';
    const request = { requestId: id, type, url, timeout };
    console.log('API: request started', { ...request, headers: this.getHeadersLogObject(headers) });
    const startedAt = Date.now();
    const transmission = {
      method: type,
      url: query ? `${url}?${query}` : url,
      headers,
      body: type !== 'GET' && typeof data === 'string' ? data : undefined,
      timeoutMs: timeout,
      isLong: options.isLong ?? false,
      responseType: options.responseType === 'blob' ? ('blob' as const) : ('text' as const),
    };
    return transmit(transmission, (outcome) => {
      const duration = Date.now() - startedAt;
      const status = outcome.kind === 'answer' ? outcome.status : 0;
      console.log('API: request complete', { ...request, duration, status, ended: outcome.kind });
      done(outcome);
    });
  }

  #finish<Body>(
    { url, skipDefaultErrorHandling, done }: RequestOptions<Body>,
    response: ApiResult,
    authToken: string | null,
  ): void {
    try {
      // What the service refuses to somebody who has left is no news for whoever is signed in now.
      const isCurrent = authToken === this.service.authToken;
      if (isCurrent) this.defaultResponseHandling({ response, url, skipDefaultErrorHandling });
    } finally {
      // Whoever waits for the answer must get it, also when a listener of the bus fails. The route says what the body holds.
      done?.(response as ApiResult<Body>);
    }
  }
}
