import { urlToHttpOptions } from 'node:url';

/** Where a service is that the start names. */
export type ServicePlace =
  /** `host:port` on this machine; the page knows it by the local service's names, whatever its port. */
  | { address: string }
  /** Elsewhere, with the name and password that the web server before it may ask for. */
  | { remote: URL };

export function locateService(serviceUrl: string): ServicePlace {
  const url = new URL(serviceUrl);
  const isLocal = url.protocol === 'http:' && /^(localhost|127\.[\d.]+|\[::1\])$/.test(url.hostname);
  return isLocal ? { address: `${url.hostname}:${url.port || '80'}` } : { remote: url };
}

/** What keeps an address from being used, in words for whoever has typed it. */
export function addressFault(serviceUrl: string): string | undefined {
  if (!URL.canParse(serviceUrl) || !/^https?:$/.test(new URL(serviceUrl).protocol)) {
    return '--service needs an address like https://boards.example.org';
  }
  const place = locateService(serviceUrl);
  if ('address' in place) return undefined;
  const { protocol, host, pathname } = place.remote;
  if (protocol === 'http:') {
    return `Passwords could be read on their way: a service on another machine needs https://${host}`;
  }
  if (pathname !== '/') return `A service has an address of its own: https://${host}, with nothing after it`;
  try {
    urlToHttpOptions(place.remote);
    return undefined;
  } catch {
    return 'In the password of an address, "%25" stands for "%"';
  }
}
