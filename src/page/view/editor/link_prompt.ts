import { html } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Anchor } from '../../base/overlay/float';
import { webAddressOf } from '../../base/text/web_address';
import { openPopover, type Popup } from '../../kit/popover';

export interface LinkPromptOptions {
  /** The address that is changed. */
  url?: string | undefined;
  /** `name` is what was typed, `url` the same written out in full. */
  onLink: (link: { name: string; url: string }) => void;
  onRemove?: (() => void) | undefined;
}

/** Asks for a web address beside a button. */
export function askForLink(anchor: Anchor, { url = '', onLink, onRemove }: LinkPromptOptions): Popup | undefined {
  const submit = (event: SubmitEvent): void => {
    event.preventDefault();
    const field = popup?.el.querySelector('input');
    if (!field) return;
    const address = webAddressOf(field.value);
    field.ariaInvalid = String(!address);
    if (!address) return field.focus();
    popup?.close();
    onLink({ name: field.value.trim(), url: address });
  };
  const remove = (): void => {
    popup?.close();
    onRemove?.();
  };
  const label = i18n.getSingular('Web address');
  const removeLabel = i18n.getSingular('Remove link');
  const popup = openPopover(
    html`<form class="link-prompt" @submit=${submit}>
      <input
        class="input"
        autocomplete="off"
        value=${url}
        aria-label=${label}
        placeholder=${i18n.getSingular('Paste a link')}
      />
      <button class="btn btn-primary">${url ? i18n.getSingular('Save') : i18n.getSingular('Add')}</button>
      ${
        url && onRemove
          ? html`<button
              type="button"
              class="btn btn-quiet btn-icon"
              title=${removeLabel}
              aria-label=${removeLabel}
              @click=${remove}
            >
              <i class="icon-delete"></i>
            </button>`
          : ''
      }
      <p class="error" role="alert">${i18n.getSingular('This is not a web address.')}</p>
    </form>`,
    { anchor, label, placement: 'top-start' },
  );
  return popup;
}
