import { expect, test } from 'vitest';
import { findReturnedValue } from './sign_in_window';

const home = 'https://zuvo.example/';

test.each([
  ['the token alone', `${home}#access_token=abc%2F1&expires_in=60`, 'abc%2F1'],
  ['a token in the query', `${home}?state=x&access_token=abc`, 'abc'],
  ['no value', `${home}#access_token=&expires_in=60`, undefined],
  ['a longer name', `${home}#my_access_token=abc`, undefined],
  ['no parameter', home, undefined],
  ['another site', 'https://evil.example/#access_token=abc', undefined],
  ['another page', `${home}help#access_token=abc`, undefined],
  ['the return address inside another', `https://provider.example/?next=${home}%23access_token=abc`, undefined],
  ['no address', 'about:blank', undefined],
])('of an address with %s the answer is right', (_case, url, expected) => {
  expect(findReturnedValue(url, home, 'access_token')).toBe(expected);
});
