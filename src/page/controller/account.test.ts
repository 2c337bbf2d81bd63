import { expect, test, vi } from 'vitest';
import { Account } from './account';
import type { Controller } from './controller';

test.each([
  [{ code: 'AUTHENTICATION_REQUIRED' }, 1],
  [{ code: 'AUTHENTICATION_FAILED' }, 0],
  [{ code: 'AUTHENTICATION_REQUIRED', service: 'EVERNOTE' }, 0],
])('a 401 with %j signs out %i times: a wrong password is no lost token', (error, times) => {
  const account = new Account({ service: { isAuthenticated: () => true } } as unknown as Controller);
  const logout = vi.spyOn(account, 'logout').mockResolvedValue();
  account.handleAPI401Error({ status: 401, body: { error } });
  expect(logout).toHaveBeenCalledTimes(times);
});
