import { Events } from '../../base/halvoran/events';

/** Chosen files that nothing names yet: they end with this page. */
const files = new Set<object>();

export const hasFilesOnTheWay = (): boolean => files.size > 0;

/** Answers what to call once the file has its place, or is wanted no more. */
export function noteOnTheWay(): () => void {
  const file = {};
  const had = hasFilesOnTheWay();
  files.add(file);
  if (!had) Events.trigger('files:on-the-way', true);
  return () => {
    if (files.delete(file) && !hasFilesOnTheWay()) Events.trigger('files:on-the-way', false);
  };
}
