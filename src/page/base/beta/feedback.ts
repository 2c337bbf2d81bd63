// In no screen of the program.
import { html, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';

export interface FeedbackOptions {
  type?: string;
  classes?: string;
  appendEl?: HTMLElement;
  strings?: Readonly<Record<string, string>>;
}

type Command = readonly [name: string, ...values: unknown[]];

/** An outside widget works through this list; without one nobody reads it. */
let commands: { push(command: Command): unknown } = [];

/**
 * Must run before a Feedback is built: commands pushed earlier stay in the former list and are not
 * carried over to the new one.
 */
export function setFeedbackWidget(queue: { push(command: Command): unknown }): void {
  commands = queue;
}

const triggerId = 'beta-feedback-trigger';

/** A small floating button that opens the contact form of the feedback widget. */
export class Feedback {
  readonly el = document.createElement('div');

  /**
   * Every option may be left out. Any type other than 'floating' draws the extended form.
   */
  constructor({ type = 'floating', classes = '', appendEl = document.body, strings = {} }: FeedbackOptions = {}) {
    this.el.id = triggerId;
    this.el.className = classes;
    render(type === 'floating' ? html`${i18n.getSingular('Feedback?')}` : drawExtended(), this.el);
    appendEl.append(this.el);
    // The caller's strings are spread last, so they win key by key: { contact_submit_button: 'Go'
    // } changes that one text and leaves the other defaults.
    commands.push([
      'set',
      {
        accent_color: '#0090FF',
        strings: { ...defaultStrings(), ...strings },
        screenshot_enabled: false,
        contact_enabled: true,
        post_idea_enabled: false,
        smartvote_enabled: false,
        satisfaction_enabled: false,
        post_suggestion_enabled: false,
      },
    ]);
    // The trigger is passed as a selector, not as an element, so the element is given its id and
    // appended first.
    commands.push(['addTrigger', `#${triggerId}`, { mode: 'contact' }]);
  }

  /**
   * Takes back what the constructor did. The selector must be the same one that was given to
   * addTrigger.
   */
  destroy(): void {
    commands.push(['hide']);
    commands.push(['removeTrigger', `#${triggerId}`]);
    this.el.remove();
  }
}

/**
 * Both blocks are always drawn; nothing here chooses between the minimised and the extended one.
 */
function drawExtended(): TemplateResult {
  return html`<div class="beta-feedback-minimized">
      <i class="icon--discussions"></i>${i18n.getSingular('Feedback')}
    </div>
    <div class="beta-feedback-extended">
      ${i18n.getSingular('Enjoying Chat? Give us your feedback')}<i class="icon--discussions"></i>
    </div>`;
}

/**
 * A function, so that the texts are looked up anew for each Feedback and not once when the module
 * loads.
 */
const defaultStrings = (): Record<string, string> => ({
  contact_title: i18n.getSingular('Let us know what you think!'),
  contact_message_placeholder: i18n.getSingular('Leave your feedback'),
  contact_submit_button: i18n.getSingular('Send'),
  contact_success_title: i18n.getSingular('Feedback sent'),
  contact_success_body: '',
});
