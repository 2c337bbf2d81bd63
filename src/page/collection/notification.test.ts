import { expect, test } from 'vitest';
import { Notification } from '../model/notification';
import { MemoryStore } from './memory_store';

const at = (day: number): string => `2026-03-0${day}T00:00:00.000Z`;

test.each([
  ['Plan &amp; &lt;go&gt;', 'Plan & <go>'],
  ['<entity type="USER" id="me" dynamiccontenttype="USER_NAME">Mia</entity> left', 'You left'],
  ['<b><entity type="TASK" id="t" dynamiccontenttype="TASK_NAME">Old</entity></b>', 'Q&A <new>'],
  [
    'From <entity type="TASK" id="t">Old</entity> to <entity type="TASK" id="t" dynamiccontenttype="TASK_NAME"/>',
    'From Old to Q&A <new>',
  ],
  ['<entity type="TASK" id="gone" dynamiccontenttype="TASK_NAME">Old</entity>', 'Old'],
  ['<entity type="GROUP" id="g" dynamiccontenttype="GROUP_NAME">Old</entity>', 'Old'],
  ['<entity type="PAPER_ITEM" id="i" dynamiccontenttype="PAPER_ITEM_TEXT">Old</entity>', 'Unnamed branch'],
  ['Due <userdate date="2019-03-05T00:00:00.000Z" hasTime="TRUE"></userdate>', 'Due 5 Mar 2019'],
  ['<userdaterange startDate="2019-03-05" endDate="2019-03-06"></userdaterange>', '5 Mar 2019 - 6 Mar 2019'],
  ['<userdate date="soon">soon</userdate>', 'soon'],
])('%s reads "%s"', (markup, expected) => {
  const store = new MemoryStore({ _id: 'me', fullname: 'Mia' });
  store.put('TASK', { _id: 't', name: 'Q&A <new>' });
  store.put('GROUP', { _id: 'g', name: 'New' });
  store.put('PAPER_ITEM', { _id: 'i', type: 'node', paperId: 'map', text: '' });
  const told: string[] = [];
  Notification.GetTextFromXML(store, markup, (text) => told.push(text));
  expect(told).toEqual([expected]);
});

test('the count follows what the service sends, not what is loaded page by page', () => {
  const store = new MemoryStore({ _id: 'me' });
  const notifications = store.getCollection('NOTIFICATION');
  notifications.on('add', notifications.onAddNotification);
  notifications.on('change:dismissed', notifications.onChangeDismissed);
  notifications.on('change:timestamp', notifications.onNotificationChangeTimestamp);
  const told: unknown[] = [];
  notifications.on('change:undismissedNotificationCount', (count) => told.push(count));
  notifications.on('add:undismissed:new', ({ id }) => told.push(`new ${id}`));
  notifications.on('update:undismissed:timestamp', ({ id }) => told.push(`moved ${id}`));

  notifications.setUndismissedCount(7);
  const old = store.put('NOTIFICATION', { _id: 'old', timestamp: at(1) });
  notifications.add(new Notification({ _id: 'fresh', timestamp: at(2) }), 'live');
  old.set({ timestamp: at(3) });
  expect(told).toEqual([7, 'new fresh', 8, 'moved old']);

  old.set({ dismissed: true });
  expect(notifications.getUndismissedCount()).toBe(7);
  const news = ['one', 'two'].map((_id) => new Notification({ _id, timestamp: at(3) }));
  notifications.add([...news, new Notification({ _id: 'late', timestamp: at(5) })], 'live');
  told.length = 0;
  notifications.dismissAllNotifications(at(3), store);
  expect(notifications.filterByNew().pluck('_id')).toEqual(['late']);
  expect(notifications.getUndismissedCount()).toBe(1);
  expect(told).toEqual([1]);
  expect(store.updates.every(({ sendToServer }) => sendToServer === false)).toBe(true);
});
