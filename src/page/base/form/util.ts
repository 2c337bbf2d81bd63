/** Puts the caret behind the text of the input, or of the first one in the container. */
export function focusInput(container: Element, input?: HTMLInputElement | HTMLTextAreaElement): void {
  const field = input ?? container.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
  if (!field) return;
  field.focus();
  // Fields for addresses know no selection, but every field puts the caret behind a new text.
  const { value } = field;
  field.value = '';
  field.value = value;
}

/** Adds a line to what the form has to say. The first message gives the list its colour. */
export function showFormMessage(wrapper: Element, message: string, type = 'error'): void {
  const list = wrapper.querySelector('#messages > ul') ?? addMessageList(wrapper, type);
  const line = document.createElement('li');
  line.append(message);
  if (type === 'error' || type === 'warning') {
    const icon = document.createElement('i');
    icon.className = 'icon-hv_limited';
    line.prepend(icon);
  }
  list.append(line);
}

function addMessageList(wrapper: Element, type: string): Element {
  const box = document.createElement('div');
  box.id = 'messages';
  // Read out when a line comes, wherever the focus is.
  box.role = 'alert';
  const list = document.createElement('ul');
  list.className = `messages ${type}`;
  box.append(list);
  wrapper.append(box);
  return list;
}

export function showInputError(input: Element, message: string): void {
  const group = input.closest('.form-group');
  if (!group) return;
  group.classList.add('has-error');
  input.ariaInvalid = 'true';
  const error = document.createElement('div');
  error.className = 'error-message text-danger text-center';
  error.role = 'alert';
  error.textContent = message;
  group.append(error);
}

export function removeAllErrorsAndMessages(container: Element): void {
  for (const error of container.querySelectorAll('.error-message, #messages')) error.remove();
  for (const group of container.querySelectorAll('.has-error')) {
    group.classList.remove('has-error');
    for (const input of group.querySelectorAll('[aria-invalid]')) input.ariaInvalid = null;
  }
}
