/*
 * Checks the components of small graphs, written as letters, and that a long path does not exhaust
 * the call stack.
 */
import { expect, it } from 'vitest';
import { tarjan } from './tarjan';

interface Named {
  name: string;
  successors: Named[];
}

/**
 * Each letter of a value names a successor: `b: 'ce'` links b to c and e. The vertices are all
 * made first, since loops link back.
 */
const graph = (links: Record<string, string>): Named[] => {
  const vertices = Object.keys(links).map((name): Named => ({ name, successors: [] }));
  const find = (name: string): Named[] => vertices.filter((vertex) => vertex.name === name);
  for (const vertex of vertices) vertex.successors = (links[vertex.name] ?? '').split('').flatMap(find);
  return vertices;
};
const components = (vertices: Named[]): string[] =>
  tarjan(vertices).map((component) => component.map(({ name }) => name).join(''));

it('finds the loops, every component before those that reach it, with its root last', () => {
  // The search enters b, c and d, then e and f from b. So 'fe' closes before 'dcb', and b, the
  // entry, stands last.
  expect(components(graph({ a: 'b', b: 'ce', c: 'd', d: 'b', e: 'f', f: 'e', g: 'g' }))).toEqual([
    'fe',
    'dcb',
    'a',
    'g',
  ]);
});

it('walks a chain of any length', () => {
  const chain = Array.from({ length: 50_000 }, (_, index): Named => ({ name: String(index), successors: [] }));
  // The last vertex gets an empty slice and ends the chain.
  for (const [index, vertex] of chain.entries()) vertex.successors = chain.slice(index + 1, index + 2);
  expect(tarjan(chain)).toHaveLength(50_000);
});
