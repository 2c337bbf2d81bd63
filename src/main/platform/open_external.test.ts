import { expect, test } from 'vitest';
import { parseExternalUrl } from './open_external';

test.each([
  ['https://example.com/a?b=1#c', 'https://example.com/a?b=1#c'],
  ['mailto:anna@example.com', 'mailto:anna@example.com'],
  ['tel:+431234', 'tel:+431234'],
  ['https://example.com/$(reboot) "x"', 'https://example.com/$(reboot)%20%22x%22'],
  ['file:///etc/passwd', undefined],
  ['javascript:alert(1)', undefined],
  ['smb://server/share', undefined],
  ['--version', undefined],
  ['', undefined],
])('%j opens outside as %j', (url, expected) => {
  expect(parseExternalUrl(url)).toBe(expected);
});
