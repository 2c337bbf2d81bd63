export interface ServicePlace {
  /** `host:port` of a service on this machine; the page knows it by the local service's names, whatever its port. */
  localAddress?: string;
  /** The address of a service elsewhere. */
  remoteUrl?: string;
}

export function locateService(serviceUrl: string | undefined): ServicePlace {
  if (serviceUrl === undefined) return {};
  const { protocol, hostname, port } = new URL(serviceUrl);
  const isLocal = protocol === 'http:' && /^(localhost|127\.[\d.]+|\[::1\])$/.test(hostname);
  return isLocal ? { localAddress: `${hostname}:${port || '80'}` } : { remoteUrl: serviceUrl };
}
