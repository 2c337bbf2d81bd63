import { type RouteName, routes, servicePrefixes } from '../../shared/protocol/routes';

interface Way {
  name: RouteName;
  method: string;
  segments: readonly string[];
}

const ways: readonly Way[] = (Object.keys(routes) as RouteName[]).map((name) => {
  const { method, role, path } = routes[name];
  return { name, method, segments: `${servicePrefixes[role]}${path}`.split('/') };
});

export interface Match {
  name: RouteName;
  params: Readonly<Record<string, string>>;
}

/** The call that a request is for; the first one of the table that fits. */
export function findRoute(method: string, path: string): Match | undefined {
  const segments = path.split('/');
  for (const way of ways) {
    if (way.method !== method || way.segments.length !== segments.length) continue;
    const params: Record<string, string> = {};
    const fits = way.segments.every((segment, index) => {
      const given = segments[index] ?? '';
      if (!segment.startsWith(':')) return segment === given;
      params[segment.slice(1)] = decoded(given);
      return given !== '';
    });
    if (fits) return { name: way.name, params };
  }
  return undefined;
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return '';
  }
}
