/*
 * Checks which arguments `parseCommandLine` turns down, and that deep links aren't among them.
 */
import { expect, test } from 'vitest';
import { parseCommandLine } from './command_line';

const url = 'http://127.0.0.1:8080';

test.each([
  // As npm hands them on when PowerShell has swallowed the "--".
  [[url], { npm_config_service: 'true' }],
  [[], { npm_config_service: url }],
  [[], { npm_config_headless: 'true' }],
  [['folder'], { npm_config_user_data: 'true' }],
  [[url], {}],
])('%j with %j opens nothing, and names the form that works', (args, env) => {
  // `toEqual` allows no other field, so a fault never comes along with usable settings.
  expect(parseCommandLine(args, env)).toEqual({ fault: expect.stringContaining('npm start "--" --service URL') });
});

test('links into the program pass, with what npm always tells its scripts', () => {
  // Variables of npm that match no option of this program must not count as lost options.
  const env = { npm_config_user_agent: 'npm', npm_config_cache: '/cache' };
  expect(parseCommandLine(['--service', url, 'com.zuvo://google-oauth?code=1'], env)).toMatchObject({
    serviceUrl: url,
  });
});
