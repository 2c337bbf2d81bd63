import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { EntityStore } from '../../../collection/entities';
import type { User } from '../../../model/user';
import type { UserGroup } from '../../../model/user_group';
import { drawTeamFace } from '../../avatar/team_face_template';
import { signedInUser } from '../../common/signed_in';
import { drawTool, nameWith } from '../../common/tool_button';
import { drawChatFace } from '../chat_face_template';
import { drawChatMember } from '../members/member';
import type { MemberDraft } from './draft';

export interface ListsOptions {
  store: EntityStore;
  draft: MemberDraft;
  isEditing: boolean;
  searchText: string;
  /** So many people and chats are drawn at most. */
  reach: number;
  /** Runs a change of the draft and draws the dialog again. */
  change: (run: () => void) => void;
  open: (discussionId: string) => void;
}

const drawSection = (heading: string, className: string, rows: readonly unknown[]): unknown =>
  rows.length
    ? html`<section class=${className}>
        <h3>${heading}</h3>
        <ul class="chat-members">
          ${rows}
        </ul>
      </section>`
    : nothing;

const removeText = ({ isEditing }: ListsOptions): string =>
  isEditing ? i18n.getSingular('Remove member from chat') : i18n.getSingular('Remove');

export function drawMembers(options: ListsOptions): unknown {
  const { draft, change } = options;
  const remove = (user: User): unknown =>
    draft.canRemove(user.id)
      ? drawTool('close', removeText(options), () => change(() => draft.remove(user.id)), {
          className: 'small remove',
          of: user.getName(),
          removes: 'member',
        })
      : nothing;
  return drawSection(
    i18n.getSingular('Members'),
    'picked',
    [...draft.members, ...draft.picks].map((user) => drawChatMember(user, remove(user))),
  );
}

function drawPeople(options: ListsOptions, contacts: readonly { userId: string }[]): TemplateResult[] {
  const { store, draft, searchText, reach, isEditing, change } = options;
  const addText = isEditing ? i18n.getSingular('Add to chat') : i18n.getSingular('Add');
  const users = store.getCollection('USER').getByIds(contacts.map(({ userId }) => userId));
  return users
    .filterByNameOrEmailContaining(searchText)
    .orderByLastInteractedAtContact(store)
    .models.slice(0, reach)
    .map((user) => {
      const isIn = draft.isUserMember(user.id);
      const toggle = (): void => change(() => (isIn ? draft.remove(user.id) : draft.add(user)));
      const control = drawTool(isIn ? 'check' : 'plus', isIn ? removeText(options) : addText, toggle, {
        className: `small whole-row ${isIn ? 'unadd' : 'add'}`,
        of: user.getName(),
      });
      return drawChatMember(user, isIn && !draft.canRemove(user.id) ? nothing : control);
    });
}

function drawTeams({ store, draft, searchText, change }: ListsOptions): TemplateResult[] {
  const teams = store.getCollection('USER_GROUP');
  return teams
    .getAvailableForUse()
    .filterByNameContaining(searchText)
    .models.flatMap((team) => {
      const others = teams
        .getMembersAsUsers(team, store)
        .filter((user) => user !== store.user && !draft.isUserMember(user.id));
      return others.length
        ? drawTeamRow(team, others.length, () => change(() => others.forEach((user) => draft.add(user))))
        : [];
    });
}

const drawTeamRow = (team: UserGroup, count: number, add: () => void): TemplateResult =>
  html`<li class="member team">
    ${drawTeamFace(team)}
    <span class="clip"
      ><bdi title=${team.get('name')}>${team.get('name')}</bdi>
      <span class="small muted"
        >${i18n.getPlural('1 member will be added', '{{count}} members will be added', { count })}</span
      ></span
    >
    ${drawTool('plus', i18n.getSingular('Add'), add, { className: 'small whole-row add', of: team.get('name') })}
  </li>`;

function drawExistingChats({ store, draft, searchText, reach, open }: ListsOptions): TemplateResult[] {
  if (!searchText && !draft.picks.length) return [];
  return store
    .getCollection('DISCUSSION')
    .filterByChatSidebarChats(store)
    .filterByNotHidden(store)
    .filterByNameOrMemberContaining(store, searchText, draft.picks)
    .orderByRecent(store)
    .orderBySearchText(store, searchText)
    .models.slice(0, reach)
    .map((chat) => {
      const { name } = chat.getDiscussionName(store);
      return html`<li class="member chat-item">
        ${drawChatFace(store, chat)}<bdi class="clip" title=${name}>${name}</bdi>
        <button
          type="button"
          class="btn small whole-row"
          title=${i18n.getSingular('Open this chat')}
          aria-label=${nameWith(i18n.getSingular('Open'), name)}
          @click=${() => open(chat.id)}
        >
          ${i18n.getSingular('Open')}
        </button>
      </li>`;
    });
}

function offersFor(options: ListsOptions): Record<'contacts' | 'removed' | 'teams' | 'chats', TemplateResult[]> {
  const user = signedInUser(options.store);
  return {
    contacts: drawPeople(options, user.getCurrentContacts()),
    removed: options.searchText ? drawPeople(options, user.getHiddenContacts()) : [],
    teams: drawTeams(options),
    chats: drawExistingChats(options),
  };
}

/** Whether what is typed finds anybody or anything. */
export const hasOffers = (options: ListsOptions): boolean =>
  Object.values(offersFor(options)).some((rows) => rows.length > 0);

/** Everybody and everything that can be picked or opened, as far as it matches what is typed. */
export function drawOffers(options: ListsOptions): unknown {
  const { contacts, removed, teams, chats } = offersFor(options);
  if (![contacts, removed, teams, chats].some((rows) => rows.length)) {
    return html`<p class="muted no-offers">
      ${i18n.getSingular('Type a whole email address to chat with somebody new.')}
    </p>`;
  }
  return html`${drawSection(i18n.getSingular('Existing chats'), 'existing-chats', chats)}
  ${drawSection(i18n.getSingular('Contacts'), 'contacts', contacts)}${drawSection(i18n.getSingular('Groups'), 'teams', teams)}
  ${drawSection(i18n.getSingular('Removed contacts ({{count}})', { count: removed.length }), 'removed-contacts', removed)}`;
}
