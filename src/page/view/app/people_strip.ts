import { html, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';
import type { User } from '../../model/user';
import { Avatar } from '../avatar/avatar';
import type { ShellEntityManager } from './contracts';

/** The strip at the left edge while there are no chats to show in it: the sign of the program and one's own face. */
export class PeopleStrip extends View {
  constructor({ entityManager, user }: { entityManager: ShellEntityManager; user: User }) {
    super();
    this.el.className = 'people-strip';
    this.addView('user-avatar', new Avatar({ entityManager, model: user, showPresence: true })).render();
  }

  protected override template(): TemplateResult {
    return html`<span class="mark"
        ><img src=${new URL('../../assets/art/mark.svg', import.meta.url).href} alt="Zuvo"
      /></span>
      ${this.slot('user-avatar')}`;
  }
}
