import { expect, test, vi } from 'vitest';
import { Account } from './account';
import type { Controller } from './controller';

test.each([
  ['ends an ended sign-in', { code: 'SIGN_IN_ENDED' }, [{ keepsCopy: false }]],
  ['keeps a copy where the service may be another one', { code: 'AUTHENTICATION_REQUIRED' }, [{ keepsCopy: true }]],
  ['takes a wrong password for no lost token', { code: 'AUTHENTICATION_FAILED' }, []],
  ['leaves outside services to their callers', { code: 'AUTHENTICATION_REQUIRED', service: 'EVERNOTE' }, []],
])('a 401 %s', (_what, error, signOuts) => {
  const account = new Account({ service: { isAuthenticated: () => true } } as unknown as Controller);
  const logout = vi.spyOn(account, 'logout').mockResolvedValue();
  account.handleAPI401Error({ status: 401, body: { error } });
  expect(logout.mock.calls).toEqual(signOuts.map((signOut) => [expect.objectContaining(signOut)]));
});
