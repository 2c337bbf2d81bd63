/*
 * Checks that a new link is judged by the loop it would close itself, not by loops among the
 * links.
 */
import { expect, it } from 'vitest';
import { closesLoop } from './dependency';

const link = (predecessorTaskId: string, successorTaskId: string) => ({ predecessorTaskId, successorTaskId });

it.each([
  ['itself', [], link('a', 'a'), true],
  ['the way back', [link('a', 'b')], link('b', 'a'), true],
  ['a longer way back', [link('a', 'b'), link('b', 'c')], link('c', 'a'), true],
  ['a second way to the same task', [link('a', 'b'), link('b', 'c')], link('a', 'c'), false],
  ['a link beside a loop that came from elsewhere', [link('x', 'y'), link('y', 'x')], link('a', 'x'), false],
])('judges a link: %s', (_, links, added, expected) => {
  // In the last case a leads into the loop of x and y, but nothing leads back to a.
  expect(closesLoop(links, added)).toBe(expected);
});
