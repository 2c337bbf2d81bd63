/*
 * Shows three token inputs: people and teams with invitations by e-mail, free tags, and a disabled
 * one. The inputs are built first, since the template takes their elements. The function that
 * `show` returns destroys all of them.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { TokenInput, type TokenOption } from '../token_input';
import { specimen, specimens } from './specimen';

interface Person extends TokenOption {
  hue: number;
  note?: string;
}
/**
 * The name is the id as well, so `selected` can list names. Hues run from 3 to 8.
 */
const people: Person[] = ['Aiko Tanaka', 'Ben Okafor', 'Jonas Weber', 'Karim Bell', 'Noor Haddad', 'Tomás Rivera'].map(
  (name, index) => ({ id: name, name, group: 'people', hue: index + 3 }),
);
const teams: Person[] = [
  { id: 'garden', name: 'Garden group', group: 'teams', hue: 5, note: '4 members will be assigned' },
];

/**
 * 'Aiko Tanaka' gives 'AT', and an address without spaces gives just its first letter.
 */
const initials = (name: string): string =>
  name
    .split(' ')
    .map((word) => word.charAt(0))
    .join('');
/**
 * Most options have no note; lit-html draws undefined as nothing.
 */
const row = ({ name, hue, note }: Person): TemplateResult =>
  html`<span class="avatar s hue-${hue}">${initials(name)}</span><span class="clip">${name}</span
    ><span class="end small">${note}</span>`;

const isEmail = (text: string): boolean => /^[^@\s]+@[^@\s]+\.[a-z]{2,}$/i.test(text);

export function show(place: HTMLElement): () => void {
  const inputs = {
    people: new TokenInput<Person>({
      options: [...people, ...teams],
      groups: [
        { id: 'people', label: 'People' },
        { id: 'teams', label: 'Teams' },
      ],
      selected: ['Ben Okafor'],
      placeholder: 'Add people',
      row,
      staysOpen: true,
      separator: /[\s,;]+/,
      create: {
        // Undefined means that the text makes no token. Lower case gives one address the same id
        // however it was typed.
        make: (text) => (isEmail(text) ? { id: text.toLowerCase(), name: text.toLowerCase(), hue: 11 } : undefined),
        row: (text) => html`<i class="icon-email"></i>Invite ${text}`,
      },
    }),
    tags: new TokenInput({
      options: ['permit', 'wood', 'paint', 'volunteers'].map((name) => ({ id: name, name })),
      selected: ['wood', 'paint'],
      label: 'Tags',
      create: { make: (text) => ({ id: text.toLowerCase(), name: text.toLowerCase() }), isOnBlur: true },
    }),
    disabled: new TokenInput({
      options: people,
      selected: ['Noor Haddad', 'Karim Bell'],
      label: 'Members',
      isDisabled: true,
    }),
  };
  render(
    specimens(
      specimen('People and teams', 6, inputs.people.el, 'Paste several addresses at once; the list stays open.'),
      specimen('Tags', 6, inputs.tags.el, 'What is typed becomes a tag when the field is left.'),
      specimen('Disabled', 6, inputs.disabled.el),
    ),
    place,
  );
  return () => {
    for (const input of Object.values(inputs)) input.destroy();
  };
}
