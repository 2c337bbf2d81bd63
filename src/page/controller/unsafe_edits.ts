import { i18n } from '../../shared/i18n/current';
import { Alert } from '../base/alert/alert';
import { conf } from '../base/conf';
import { reportFailure } from '../base/error_reporting/error_reporting';
import { Events } from '../base/halvoran/events';
import { mayLoseSketch } from '../base/on_screen';
import { copyStoresAside } from '../sync/storage/local_store';

/**
 * Asks whether a sketch may end with the page, edits that are neither on this disk nor with the service, and files on their way.
 */
export async function confirmLoss(count: number, hasFiles: boolean): Promise<boolean> {
  // It may have been hidden while the last writes were tried.
  hostBridge.showWindow();
  if (!(await mayLoseSketch())) return false;
  if (!count && !hasFiles) return true;
  const edits = i18n.getPlural(
    '1 change could not be saved on this computer, and the service has not received it. Make room on the disk: it is then saved by itself.',
    '{{count}} changes could not be saved on this computer, and the service has not received them. Make room on the disk: they are then saved by themselves.',
    { count },
  );
  const files = i18n.getSingular(
    'A file is still being uploaded. If you close now, it will be missing, and so may others that were chosen together with it.',
  );
  return new Promise((resolve) => {
    Alert.custom(
      {
        type: 'warning',
        title: count > 0 ? i18n.getSingular('Close and lose changes?') : i18n.getSingular('Close and lose uploads?'),
        text: [count > 0 && edits, hasFiles && files].filter(Boolean).join(' '),
        showCancelButton: true,
        cancelButtonText: i18n.getSingular('Stay'),
        confirmButtonText: i18n.getSingular('Close and lose them'),
        confirmButtonColor: '#DD6B55',
        isRisky: true,
        // Told only when it changes: all is saved now, or another question is due at the next attempt.
        until: new Promise((change) => {
          Events.once('edits:unsafe', change);
          Events.once('files:on-the-way', change);
        }),
      },
      resolve,
    );
  });
}

export function tellUnsentLost(keptFile: string | undefined): void {
  const advice = i18n.getSingular('Please check whether what you wrote last is there.');
  Alert.custom({
    type: 'warning',
    title: i18n.getSingular('Unsent changes may be lost'),
    text:
      keptFile === undefined
        ? i18n.getSingular('The file that held them was missing or empty. {{advice}}', { advice })
        : i18n.getSingular(
            'The file that held them was damaged. {{advice}} The damaged file was kept as {{keptFile}}',
            {
              advice,
              keptFile,
            },
          ),
  });
}

/** Else whoever is on the way would take them for lost, and write them anew. */
export function tellRecordsMissing(): void {
  Alert.custom({
    type: 'warning',
    title: i18n.getSingular('Some of your data can’t be shown at present'),
    text: i18n.getSingular(
      'A file on this computer that held it is damaged or missing. It comes back by itself once you are online. You can go on working: your changes are kept.',
    ),
  });
}

/** The service was put back to an earlier state, which everything here gives way to. */
export async function keepCopyOfParted(): Promise<boolean> {
  // A browser tab stores nothing.
  if (!conf.supportOffline) return true;
  try {
    const folder = await copyStoresAside();
    Alert.custom({
      type: 'info',
      title: i18n.getSingular('The service was put back to an earlier state'),
      text: i18n.getSingular(
        'This window now shows what the service has, with your unsent changes. What this computer held before was copied to {{folder}}. Keep that copy until you know that nothing is missing.',
        { folder },
      ),
    });
    return true;
  } catch (error) {
    reportFailure('The local stores could not be copied', error);
    Alert.error(
      i18n.getSingular(
        'The service was put back to an earlier state, and what this computer holds could not be copied to a safe place. Make room on the disk: until then, this window keeps showing what it has.',
      ),
    );
    return false;
  }
}
