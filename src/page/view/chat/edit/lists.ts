import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { EntityStore } from '../../../collection/entities';
import type { Discussion } from '../../../model/discussion';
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
  /** Runs a change of the draft and draws the dialog again. */
  change: (run: () => void) => void;
  open: (discussionId: string) => void;
}

/** What can be picked or opened, under one heading. */
export interface Offers {
  heading: string;
  className: string;
  count: number;
  drawFirst: (count: number) => readonly TemplateResult[];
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

const findPeople = ({ store, searchText }: ListsOptions, contacts: readonly { userId: string }[]): readonly User[] =>
  store
    .getCollection('USER')
    .getByIds(contacts.map(({ userId }) => userId))
    .filterByNameOrEmailContaining(searchText)
    .orderByLastInteractedAtContact(store).models;

function drawPerson(options: ListsOptions, user: User): TemplateResult {
  const { draft, isEditing, change } = options;
  const addText = isEditing ? i18n.getSingular('Add to chat') : i18n.getSingular('Add');
  const isIn = draft.isUserMember(user.id);
  const toggle = (): void => change(() => (isIn ? draft.remove(user.id) : draft.add(user)));
  const control = drawTool(isIn ? 'check' : 'plus', isIn ? removeText(options) : addText, toggle, {
    className: `small whole-row ${isIn ? 'unadd' : 'add'}`,
    of: user.getName(),
  });
  return drawChatMember(user, isIn && !draft.canRemove(user.id) ? nothing : control);
}

interface OfferedTeam {
  team: UserGroup;
  others: readonly User[];
}

function findTeams({ store, draft, searchText }: ListsOptions): OfferedTeam[] {
  const teams = store.getCollection('USER_GROUP');
  return teams
    .getAvailableForUse()
    .filterByNameContaining(searchText)
    .models.flatMap((team) => {
      const others = teams
        .getMembersAsUsers(team, store)
        .filter((user) => user !== store.user && !draft.isUserMember(user.id));
      return others.length ? { team, others } : [];
    });
}

function drawTeam({ draft, change }: ListsOptions, { team, others }: OfferedTeam): TemplateResult {
  const count = others.length;
  const add = (): void => change(() => others.forEach((user) => draft.add(user)));
  return html`<li class="member team">
    ${drawTeamFace(team)}
    <span class="clip"
      ><bdi title=${team.get('name')}>${team.get('name')}</bdi>
      <span class="small muted"
        >${i18n.getPlural('1 member will be added', '{{count}} members will be added', { count })}</span
      ></span
    >
    ${drawTool('plus', i18n.getSingular('Add'), add, { className: 'small whole-row add', of: team.get('name') })}
  </li>`;
}

function findChats({ store, draft, searchText }: ListsOptions): readonly Discussion[] {
  if (!searchText && !draft.picks.length) return [];
  return store
    .getCollection('DISCUSSION')
    .filterByChatSidebarChats(store)
    .filterByNotHidden(store)
    .filterByNameOrMemberContaining(store, searchText, draft.picks)
    .orderByRecent(store)
    .orderBySearchText(store, searchText).models;
}

function drawChat({ store, open }: ListsOptions, chat: Discussion): TemplateResult {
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
}

/** Everybody and everything that can be picked or opened, as far as it matches what is typed. */
export function findOffers(options: ListsOptions): readonly Offers[] {
  const section = <T>(
    heading: string,
    className: string,
    found: readonly T[],
    draw: (options: ListsOptions, one: T) => TemplateResult,
  ): Offers => ({
    heading,
    className,
    count: found.length,
    drawFirst: (count) => found.slice(0, count).map((one) => draw(options, one)),
  });
  const user = signedInUser(options.store);
  const removed = options.searchText ? findPeople(options, user.getHiddenContacts()) : [];
  const removedText = i18n.getSingular('Removed contacts ({{count}})', { count: removed.length });
  return [
    section(i18n.getSingular('Existing chats'), 'existing-chats', findChats(options), drawChat),
    section(i18n.getSingular('Contacts'), 'contacts', findPeople(options, user.getCurrentContacts()), drawPerson),
    section(i18n.getSingular('Groups'), 'teams', findTeams(options), drawTeam),
    section(removedText, 'removed-contacts', removed, drawPerson),
  ];
}

export const countOffers = (offers: readonly Offers[]): number => offers.reduce((sum, { count }) => sum + count, 0);

/** The first ones, up to so many rows. */
export function drawOffers(offers: readonly Offers[], mostRows: number): unknown {
  if (!countOffers(offers)) {
    return html`<p class="muted no-offers">
      ${i18n.getSingular('Type a whole email address to chat with somebody new.')}
    </p>`;
  }
  let left = mostRows;
  return offers.map(({ heading, className, drawFirst }) => {
    const rows = drawFirst(left);
    left -= rows.length;
    return drawSection(heading, className, rows);
  });
}
