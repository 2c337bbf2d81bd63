/*
 * Fixtures for tests of the notification panel: notifications that are not dismissed, each dated a
 * number of minutes before one fixed moment, and a panel shown at a set width.
 */
import type { NotificationData, NotificationType } from '../../../shared/protocol/fields/notification';
import type { Notification } from '../../model/notification';
import type { TestScreen } from '../../test_screen';
import { Notifications } from './notifications';

/** The greater the age, the longer ago. */
export const timeOf = (age: number): string => new Date(Date.UTC(2024, 4, 2) - age * 60_000).toISOString();

/**
 * A larger age gives an earlier timestamp, so a test can set the order in time without the real
 * clock.
 */
export const aNotification = (
  screen: TestScreen,
  type: NotificationType,
  data: NotificationData = {},
  text = 'Stored',
  age = 0,
): Notification => screen.put('NOTIFICATION', { type, data, text, timestamp: timeOf(age), dismissed: false });

export function openPanel(screen: TestScreen): Notifications {
  const panel = screen.show(new Notifications({ entityManager: screen.entityManager }));
  panel.el.style.cssText = 'width: 452px; align-self: start';
  return panel;
}
