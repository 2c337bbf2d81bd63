import { RuleTester } from 'oxlint/plugins-dev';
import { describe, it } from 'vitest';
import plugin from './letters.js';

RuleTester.describe = describe;
RuleTester.it = it;

const faulty = (code: string) => ({ code, errors: [{ messageId: 'letter' }] });

new RuleTester().run('letters of shortcuts', plugin.rules['of-keys'], {
  valid: ["if (letterOf(event) === 'z' || event.key === 'Enter' || key === ' ') undo();"],
  invalid: [
    faulty("if (event.key === 'z') undo();"),
    faulty("if (ctrlKey && key !== 'Z') return;"),
    faulty('commands[key.toLowerCase()]?.();'),
    faulty('const name = press.key.toUpperCase();'),
  ],
});
