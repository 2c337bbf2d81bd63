import { dirname } from 'node:path';
import type { DataFault } from '../shared/data_faults';
import type { Translator } from './locale/locale';
import type { MessageBoxOptions } from './platform/platform';

/** What keeps the service from its data, and how to help it. The window works on meanwhile as without a connection. */
export function describeServiceFault(fault: DataFault, i18n: Translator): MessageBoxOptions {
  const { kind, path } = fault;
  // The window keeps its changes on the same disk.
  const whatOfChanges =
    kind === 'full'
      ? i18n.getSingular('Until there is room, your changes can’t be kept on this machine either.')
      : i18n.getSingular(
          'You can go on working: your changes are kept on this machine until the service can take them.',
        );
  const remedies: Record<DataFault['kind'], string> = {
    ...backupRemedies(path, i18n),
    newer: i18n.getSingular('Update this program and start it again.'),
    inUse: i18n.getSingular('End that program. Zuvo then connects by itself.'),
    full: i18n.getSingular('Make room on it. Zuvo then connects by itself.'),
    readOnly: i18n.getSingular('Allow yourself to write to it and to its folder. Zuvo then connects by itself.'),
    unknown: i18n.getSingular('Zuvo goes on trying. The folder "logs" beside {{path}} holds what went wrong.', {
      path,
    }),
  };
  return {
    title: i18n.getSingular('Zuvo can’t reach your data'),
    message: causeOf(fault, i18n) ?? i18n.getSingular('The service on this machine does not start.'),
    detail: `${whatOfChanges}\n\n${remedies[kind]}`,
  };
}

/** Why there is no window to work in. `said` is what the failure tells by itself. */
export function describeStartFault(fault: DataFault, said: string, i18n: Translator): MessageBoxOptions {
  const { kind } = fault;
  const remedies: Partial<Record<DataFault['kind'], string>> = {
    inUse: i18n.getSingular('End that program and start Zuvo again.'),
    full: i18n.getSingular('Make room on it and start Zuvo again.'),
    readOnly: i18n.getSingular(
      'Allow yourself to write to it and start Zuvo again, or name another folder with "--user-data".',
    ),
  };
  return {
    title: i18n.getSingular('Zuvo could not start'),
    message: causeOf(fault, i18n) ?? said,
    ...(remedies[kind] && { detail: remedies[kind] }),
  };
}

/** The first button says that it is closed there. */
export function describeForeignOwner(machine: string, i18n: Translator): MessageBoxOptions {
  return {
    title: i18n.getSingular('Zuvo was last open on "{{machine}}"', { machine }),
    message: i18n.getSingular('Is it closed there?'),
    detail: i18n.getSingular(
      'Two machines that have this folder open at once would damage your data. If that is only the former name of this machine, it is closed.',
    ),
    buttons: [i18n.getSingular('Yes, open it here'), i18n.getSingular('Cancel')],
    cancelId: 1,
  };
}

function causeOf({ kind, path }: DataFault, i18n: Translator): string | undefined {
  switch (kind) {
    case 'damaged':
      return i18n.getSingular('The file {{path}} is damaged. It was left as it is.', { path });
    case 'missing':
      return i18n.getSingular('The file {{path}} is missing or empty. It held your account and your boards.', { path });
    case 'newer':
      return i18n.getSingular('The file {{path}} was written by a later version of Zuvo.', { path });
    case 'inUse':
      return i18n.getSingular('Another program uses the data in {{path}}.', { path });
    case 'full':
      return i18n.getSingular('The disk that holds {{path}} is full, or it fails.', { path });
    case 'readOnly':
      return i18n.getSingular('{{path}} can’t be written.', { path });
    case 'unknown':
      return undefined;
  }
}

function backupRemedies(path: string, i18n: Translator): Record<'damaged' | 'missing', string> {
  const remedy = i18n.getSingular(
    'To put a backup back, close Zuvo, move the folder {{folder}} elsewhere, put the folder "Service" of your backup in its place, and start Zuvo again. Without a backup, move the folder away all the same: the service then begins anew, without your boards.',
    { folder: dirname(path) },
  );
  return { damaged: remedy, missing: remedy };
}
