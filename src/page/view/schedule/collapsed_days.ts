import { LocalStorage } from '../../sync/storage/local_storage';

const key = 'datesCollapsedInCalendar';
const storage = new LocalStorage();

function read(): object {
  const stored = storage.getObj(key);
  return typeof stored === 'object' && stored ? stored : {};
}

export const isDayCollapsed = (day: string): boolean => Reflect.get(read(), day) === true;

export const setDayCollapsed = (day: string, isCollapsed: boolean): void =>
  storage.setObj(key, { ...read(), [day]: isCollapsed });
