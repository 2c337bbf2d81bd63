import { dirname } from 'node:path';
import type { DataFault } from '../shared/data_faults';
import type { Translator } from './locale/locale';
import type { MessageBoxOptions } from './platform/platform';

/** What keeps the service from its data, and how to help it. The window works on meanwhile as without a connection. */
export function describeServiceFault({ kind, path }: DataFault, i18n: Translator): MessageBoxOptions {
  const backup = (): string =>
    i18n.getSingular(
      'To put a backup back, close Zuvo, move the folder {{folder}} elsewhere, put the folder "Service" of your backup in its place, and start Zuvo again. Without a backup, move the folder away all the same: the service then begins anew, without your boards.',
      { folder: dirname(path) },
    );
  const texts: Record<DataFault['kind'], () => [message: string, remedy: string]> = {
    damaged: () => [i18n.getSingular('The file {{path}} is damaged. It was left as it is.', { path }), backup()],
    missing: () => [
      i18n.getSingular('The file {{path}} is missing or empty. It held your account and your boards.', { path }),
      backup(),
    ],
    newer: () => [
      i18n.getSingular('The file {{path}} was written by a later version of Zuvo.', { path }),
      i18n.getSingular('Update this program and start it again.'),
    ],
    inUse: () => [
      i18n.getSingular('Another program uses the data in {{path}}.', { path }),
      i18n.getSingular('End that program. Zuvo then connects by itself.'),
    ],
    full: () => [
      i18n.getSingular('The disk that holds {{path}} is full.', { path }),
      i18n.getSingular('Make room on it. Zuvo then connects by itself.'),
    ],
    readOnly: () => [
      i18n.getSingular('The file {{path}} can’t be written.', { path }),
      i18n.getSingular('Allow yourself to write to it and to its folder. Zuvo then connects by itself.'),
    ],
    unknown: () => [
      i18n.getSingular('The service on this machine does not start.'),
      i18n.getSingular('Zuvo goes on trying. The folder "logs" beside {{path}} holds what went wrong.', { path }),
    ],
  };
  const [message, remedy] = texts[kind]();
  const isKept = i18n.getSingular(
    'You can go on working: your changes are kept on this machine until the service can take them.',
  );
  return { title: i18n.getSingular('Zuvo can’t reach your data'), message, detail: `${isKept}\n\n${remedy}` };
}
