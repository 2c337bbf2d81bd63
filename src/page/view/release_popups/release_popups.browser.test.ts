import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setWebAnalytics } from '../../base/tracking/web_analytics';
import { MemoryStore } from '../../collection/memory_store';
import { PrivacyPolicyUpdate } from './privacy_policy_update';

const send = vi.fn<(category: string, action: string, label?: string) => void>();
let entityManager: MemoryStore;
const seen = (): unknown => entityManager.user?.get('seenInfoMessages');

beforeEach(() => {
  vi.useFakeTimers();
  setWebAnalytics(send);
  entityManager = new MemoryStore({ fullname: 'Annabellamariacarolina-Louisa Ode', seenInfoMessages: ['OLD'] });
});
afterEach(() => {
  vi.useRealTimers();
  setWebAnalytics(undefined);
  send.mockReset();
});

test('the notice comes after two seconds and is remembered once it is closed', async () => {
  const notice = new PrivacyPolicyUpdate({ entityManager }).render();
  vi.advanceTimersByTime(1999);
  expect(notice.el.isConnected).toBe(false);
  vi.advanceTimersByTime(1);
  expect(notice.el.textContent).toContain('Hi Annabellamariacarolina…,');
  expect(send.mock.calls).toEqual([['Marketing', 'Privacy Policy Popup - Viewed', 'Privacy Policy']]);
  notice.el.querySelector<HTMLElement>('.close')?.click();
  expect(seen()).toEqual(['OLD', 'GDPR_PRIVACY_POLICY_UPDATE']);
  notice.remove();
});

test('taken away before, it shows and remembers nothing', () => {
  new PrivacyPolicyUpdate({ entityManager }).render().remove();
  vi.advanceTimersByTime(5000);
  expect([send.mock.calls, seen()]).toEqual([[], ['OLD']]);
});
