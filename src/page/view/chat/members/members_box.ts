/*
 * Draws the people of a discussion as a list, with a button for changing them and a nested view
 * built from the same people. The constructor adds the nested view and sets up listeners that only
 * request a render; the template then reads the members from the model again. No membership is
 * changed here: a permitted click leaves the view as an event, and its owner acts on it.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { View } from '../../../base/halvoran/view';
import type { EntityStore } from '../../../collection/entities';
import type { Discussion } from '../../../model/discussion';
import { followFaces } from '../../avatar/face_template';
import { canEditMembers, followChat } from '../../discussion/rights';
import { UserGroupCreateFromMembers } from '../../user_groups/user_group_create_from_members';
import { drawChatMember } from './member';

/** Who is in a chat, with the ways to change that and to make a team of them. */
export class MembersBox extends View<{ 'event:open': [] }> {
  constructor(private readonly options: { entityManager: EntityStore; model: Discussion }) {
    super();
    const { entityManager, model } = options;
    this.el.className = 'members-box-wrapper';
    const memberUsers = model.getMemberUsers(entityManager);
    // The name must equal the one the template passes to slot, which is where this view is put.
    this.addView('create-team', new UserGroupCreateFromMembers({ entityManager, memberUsers })).render();
    followChat(this, entityManager, model, () => this.requestRender());
    followFaces(this, entityManager, () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const { entityManager, model } = this.options;
    const edit = (): void => {
      // Asked at the click, so a right gained or lost since the last render counts. The button is
      // drawn for everybody.
      if (canEditMembers(entityManager, model)) this.trigger('event:open');
      else Alert.warn(i18n.getSingular("You don't have permission to edit members"));
    };
    return html`<ul class="chat-members">
        ${model.getMemberUsers(entityManager).map((user) => drawChatMember(user))}
      </ul>
      <button type="button" class="btn add-members" @click=${edit}>
        <i class="icon-add-user"></i>${i18n.getSingular('Edit/invite contacts')}
      </button>
      ${this.slot('create-team')}`;
  }
}
