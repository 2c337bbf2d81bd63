/*
 * Supplies the password form for a public board: its texts, the request and the wording of
 * failures. The base class handles the form event and passes the trimmed text to `submit`, which
 * goes back through `send` to the service. A 204 closes the dialog with a result that its opener
 * can tell from a plain close.
 */
import { html } from 'lit-html';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { authenticateErrorCodes } from '../../base/auth/auth';
import { tooManyAttempts } from '../../base/auth/error_messages';
import { EntityManager } from '../../sync/entity_manager';
import type { ApiResult } from '../../sync/service_types';
import { type PublicFormOptions, PublicFormPopup } from './public_form_popup';

export interface PublicBoardAuthOptions extends PublicFormOptions {
  entityId: string;
  entityType: BoardKind;
}

/** Asks for the password of a public board. Closes with `success` once the service has accepted it. */
export class PublicBoardAuthPopup extends PublicFormPopup {
  readonly #board: Pick<PublicBoardAuthOptions, 'entityId' | 'entityType'>;

  constructor({ entityId, entityType, ...options }: PublicBoardAuthOptions) {
    super(options);
    // Set only after `super`, so nothing in the base constructor may call `texts`, which reads it.
    this.#board = { entityId, entityType };
  }

  protected texts(): ReturnType<PublicFormPopup['texts']> {
    const label = i18n.getSingular('Password');
    return {
      title: i18n.getSingular('This public {{entityLabel}} requires a password', {
        entityLabel: EntityManager.TypesLabel[this.#board.entityType],
      }),
      explanation: i18n.getSingular('Whoever gave you the link knows it.'),
      button: i18n.getSingular('Open'),
      field: html`<input
        type="password"
        class="input large"
        autocomplete="off"
        placeholder=${label}
        aria-label=${label}
      />`,
    };
  }

  protected submit(password: string): void {
    // Blank input is marked at once and costs no request; no message appears below the field.
    if (!password) {
      this.markError();
      return;
    }
    this.send(
      (done) => this.api.authenticatePublicBoard({ ...this.#board, password }, done),
      () => this.close({ success: true }),
    );
  }

  protected override explainFailure(result: ApiResult): string {
    // The code may be absent, for example without a body; then the base class words the failure by
    // its status.
    const code = result.body?.error?.code;
    if (code === authenticateErrorCodes.TOO_MANY_ATTEMPTS) return tooManyAttempts();
    return code === authenticateErrorCodes.AUTHENTICATION_FAILED
      ? i18n.getSingular('Incorrect password')
      : super.explainFailure(result);
  }
}
