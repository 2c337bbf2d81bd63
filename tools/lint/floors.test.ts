import { join } from 'node:path';
import { RuleTester } from 'oxlint/plugins-dev';
import { describe, it } from 'vitest';
import plugin from './floors.js';

RuleTester.describe = describe;
RuleTester.it = it;

const inFile = (path: string, code: string) => ({ filename: join(import.meta.dirname, '../../src', path), code });
const faulty = (path: string, code: string, messageId = 'upwards') => ({
  ...inFile(path, code),
  errors: [{ messageId }],
});

new RuleTester().run('the order of the floors', plugin.rules.floors, {
  valid: [
    inFile('page/view/chat/a.ts', "import { a } from '../avatar/a'; import { b } from '../pulse/b';"),
    inFile('page/view/avatar/a.ts', "import { a } from '../widgets/a'; import { b } from '../../kit/b';"),
    inFile('page/view/avatar/a.ts', "import type { A } from '../chat/a'; void import('../chat/a');"),
    inFile('page/view/avatar/a.browser.test.ts', "import { a } from '../chat/a'; import { b } from '../app/b';"),
    inFile('service/a.ts', "import { a } from '../shared/a';"),
  ],
  invalid: [
    faulty('page/view/avatar/a.ts', "import { a } from '../chat/a';"),
    faulty('page/view/user/a.ts', "export { a } from '../user_groups/a';"),
    faulty('page/view/avatar/a.ts', "void import('../app/a');"),
    faulty('page/view/chat/a.ts', "import { a } from '../app/a';"),
    faulty('page/kit/a.ts', "void import('../view/avatar/a');"),
    faulty('service/a.ts', "import { a } from '../page/base/a';"),
    faulty('page/elsewhere/a.ts', 'export const a = 1;', 'homeless'),
  ],
});
