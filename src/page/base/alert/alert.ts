import { i18n } from '../../../shared/i18n/current';
import { AlertDialog, type AlertOptions } from './alert_dialog';
import { openDialog } from '../overlay/dialog';

export type { AlertOptions } from './alert_dialog';

/** Hears whether the person confirmed. Escape counts as a refusal. */
export type Answer = (isConfirmed: boolean) => void;

export interface DeleteQuestion {
  /** Translated, as in "task" or "attachment". */
  entityType: string;
  entityTypePlural?: string;
  /** HTML; what comes from people is escaped by the caller. */
  message?: string;
  /** Escaped by the caller. */
  name?: string;
  /** One more sentence: what goes along. */
  consequence?: string | undefined;
  multi?: boolean;
  /** The question does not warn of a loss that one step back would mend. */
  canBeUndone?: boolean;
}

const colours = { go: '#58C52B', delete: '#DD6B55', deleteCollection: '#e76b55' };

const openAlerts: AlertDialog[] = [];

function show(options: AlertOptions, answer?: Answer): AlertDialog | undefined {
  // The same failure several times over is one message.
  if (!answer && openAlerts.some((alert) => alert.says(options))) return undefined;
  const dialog = new AlertDialog(options, answer);
  openAlerts.push(dialog);
  dialog.on('view:closing', () => openAlerts.splice(openAlerts.indexOf(dialog), 1));
  void openDialog(dialog);
  void options.until?.then(() => dialog.modal.isOpen && dialog.close());
  return dialog;
}

/** Modal messages and questions of the whole page. Texts given by callers are translated already. */
export const Alert = {
  error(message: string): void {
    show({ type: 'error', title: i18n.getSingular('Something went wrong'), text: message });
  },

  warn(message?: string): void {
    show({ type: 'warning', title: i18n.getSingular('Warning!'), text: message });
  },

  info(message: string, onClose?: Answer): void {
    show({ type: 'info', title: i18n.getSingular('Important!'), text: message }, onClose);
  },

  success(message: string, onClose?: Answer): void {
    show({ type: 'success', text: message }, onClose);
  },

  /** With `isRisky` the refusal is offered first: the confirmation would lose something. */
  confirm(message: string, answer: Answer, { isRisky = false, html = false } = {}): void {
    const title = i18n.getSingular('Continue?');
    const confirmButtonColor = colours.go;
    show({ type: 'warning', title, text: message, html, showCancelButton: true, confirmButtonColor, isRisky }, answer);
  },

  deleteConfirm(question: DeleteQuestion, answer: Answer): void {
    show(
      {
        ...wordDeletion(question),
        type: 'warning',
        html: true,
        showCancelButton: true,
        confirmButtonColor: colours.delete,
        isRisky: true,
        customClass: 'delete-confirm',
      },
      answer,
    );
  },

  deleteCollectionConfirm(...args: [answer: Answer] | [name: string | undefined, answer: Answer]): void {
    const [name, answer] = args.length === 1 ? [undefined, args[0]] : args;
    const collectionName = name ?? i18n.getSingular('collection');
    show(
      {
        title: i18n.getSingular('Are you sure?'),
        text: i18n.getSingular(
          'Deleting a {{collectionName}} will delete all elements within that {{collectionName}}.',
          {
            collectionName,
          },
        ),
        showCancelButton: true,
        confirmButtonText: i18n.getSingular('Yes, delete {{collectionName}}', { collectionName }),
        cancelButtonText: i18n.getSingular('No, keep {{collectionName}}', { collectionName }),
        confirmButtonColor: colours.deleteCollection,
        isRisky: true,
      },
      answer,
    );
  },

  /** Answers the dialog, unless one that is open says the same. */
  custom(options: AlertOptions, answer?: Answer): AlertDialog | undefined {
    return show(options, answer);
  },

  /** Closes the one on top, as a refusal. */
  close(): void {
    openAlerts.at(-1)?.close();
  },

  /** Runs at once when none is open, or else when all have been answered. */
  afterAll(run: () => void): void {
    const last = openAlerts.at(-1);
    if (last) last.on('view:closed', () => Alert.afterAll(run));
    else run();
  },

  /** What they are about is no longer on screen. */
  refuseQuestions(): void {
    for (const alert of openAlerts.filter(({ isQuestion }) => isQuestion)) alert.close();
  },
};

type DeletionTexts = Required<Pick<AlertOptions, 'title' | 'text' | 'confirmButtonText' | 'cancelButtonText'>>;

function wordDeletion({
  entityType,
  entityTypePlural = '',
  message,
  name,
  consequence,
  multi = false,
  canBeUndone = false,
}: DeleteQuestion): DeletionTexts {
  if (multi && !message && !name) {
    const labels = { entityLabelPlural: entityTypePlural };
    return {
      title: i18n.getSingular('Delete selected {{entityLabelPlural}}?', labels),
      text: canBeUndone
        ? i18n.getSingular('Undo brings them back.')
        : i18n.getSingular('Deleting selected {{entityLabelPlural}} is permanent and cannot be undone', labels),
      confirmButtonText: i18n.getSingular('Yes, delete selected {{entityLabelPlural}}', labels),
      cancelButtonText: i18n.getSingular('No, keep selected {{entityLabelPlural}}', labels),
    };
  }
  // The name keeps its own writing direction.
  const labels = { entityLabel: entityType, entityName: `'<bdi>${name}</bdi>'` };
  const inGeneral = (): string =>
    canBeUndone
      ? i18n.getSingular('Undo brings it back.')
      : i18n.getSingular('Deleting this {{entityLabel}} is permanent and cannot be undone.', labels);
  const withName = (): string =>
    canBeUndone
      ? i18n.getSingular('This deletes {{entityName}}. Undo brings it back.', labels)
      : i18n.getSingular('Deleting the {{entityLabel}} {{entityName}} is permanent and cannot be undone.', labels);
  const text = [message || (name ? withName() : inGeneral()), consequence].filter(Boolean).join(' ');
  return {
    title: i18n.getSingular('Delete {{entityLabel}}?', labels),
    text,
    confirmButtonText: i18n.getSingular('Yes, delete {{entityLabel}}', labels),
    cancelButtonText: i18n.getSingular('No, keep {{entityLabel}}', labels),
  };
}
