import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import { splitTextToEmails } from '../../../../base/email/email';
import { settle } from '../../../../base/halvoran/settle';
import { sortedByName } from '../../../../base/halvoran/sorting';
import { singularMarkup } from '../../../../base/i18n/markup';
import { isEmail } from '../../../../base/text/validation';
import { TokenInput } from '../../../../kit/token_input';
import type { TokenOption } from '../../../../kit/token_matches';
import type { User } from '../../../../model/user';
import type { UserGroup } from '../../../../model/user_group';
import { drawFace } from '../../../avatar/face_template';
import { drawTeamFace } from '../../../avatar/team_face_template';
import type { Layout, TaskContext } from '../../context';
import { drawName, TaskField } from '../field';
import { assignAddresses, findByAddress, findPotentialAssignees, mayInvite } from './invitations';

/** A person, a team, or without either an address. */
interface Candidate extends TokenOption {
  users?: readonly User[];
  team?: UserGroup;
}

/** The field in which people and teams are found and addresses typed or pasted. It closes when the focus leaves it. */
export class AddAssignees extends TaskField<{ 'event:invite': [emails: string[]] }> {
  readonly #input: TokenInput<Candidate>;

  constructor(context: TaskContext, layout: Layout) {
    super(context, 'add-assignees');
    const input = new TokenInput<Candidate>({
      options: [],
      placeholder: layout === 'panel' ? i18n.getSingular('Add Assignees') : i18n.getSingular('Add Assignee'),
      keepsNone: true,
      staysOpen: true,
      searchText: ({ name, users, team }) => (team ? name : `${name} ${users?.[0]?.get('email') ?? ''}`),
      row: drawCandidate,
      create: { make: (text) => this.#makeAddress(text), row: (text) => this.#drawInvitation(text.toLowerCase()) },
      nothingText: (typed) =>
        typed
          ? i18n.getSingular('Nobody found')
          : mayInvite(context)
            ? i18n.getSingular('Type an email address to invite somebody')
            : i18n.getSingular('Everybody is assigned'),
    });
    this.#input = input;
    this.el.append(input.el);
    this.own(() => input.destroy());
    const invite = (emails: string[]): void => void this.trigger('event:invite', emails);
    input.on('add', (id, { users }) => {
      if (!context.ask('task/update/assigned')) return;
      if (users)
        settle(() =>
          context.task.addAssignees(
            context.entityManager,
            users.map((user) => user.id),
          ),
        );
      else invite([id]);
    });
    input.on('blur', () => this.trigger('view:closed'));
    this.listenTo(context.entityManager.getCollection('USER_GROUP'), 'settled', () => this.requestRender());
    const onPaste = (event: ClipboardEvent): void => {
      const addresses = splitTextToEmails(event.clipboardData?.getData('text') ?? '');
      if (!addresses.length) return;
      event.preventDefault();
      assignAddresses(context, addresses, invite);
    };
    this.listenToDom(this.el, 'paste', onPaste);
  }

  override render(): this {
    this.#input.setOptions(this.#findCandidates());
    return this;
  }

  focus(): void {
    this.#input.focus();
  }

  #findCandidates(): Candidate[] {
    const { task, entityManager } = this.context;
    const free = new Map(
      findPotentialAssignees(this.context).flatMap((user) => (task.isUserAssigned(user.id) ? [] : [[user.id, user]])),
    );
    const people = [...free.values()].map((user) => ({ id: user.id, name: user.getDisplayName(), users: [user] }));
    const teams = entityManager.getCollection('USER_GROUP').models.map((team) => ({
      id: team.id,
      name: team.get('name'),
      team,
      users: team.getSortedMemberUserIds().flatMap((id) => free.get(id) ?? []),
    }));
    const candidates = [...people, ...teams].filter(({ users }) => users.length);
    return sortedByName(candidates, ({ name }) => name);
  }

  #makeAddress(text: string): Candidate | undefined {
    const id = text.toLowerCase();
    const isNew = isEmail(id) && !/\s/.test(id) && !findByAddress(findPotentialAssignees(this.context), id);
    return isNew && mayInvite(this.context) ? { id, name: id } : undefined;
  }

  #drawInvitation(address: string): TemplateResult {
    const { board, entityManager } = this.context;
    const user = entityManager.getCollection('USER').getByEmail(address);
    const face = user ? drawFace(user, { size: 20, isDecorative: true }) : nothing;
    const userHtml = html`${face}<strong>${user?.getDisplayName() ?? address}</strong>`;
    const text = board
      ? singularMarkup(
          'Add {{userHtml}} to Task Board {{projectName}}. They will be able to access all tasks on this Task Board.',
          { userHtml, projectName: drawName(board.getName()) },
        )
      : singularMarkup('Add {{userHtml}} to your contacts.', { userHtml });
    return html`<span class="assignee-invitation">${text}</span>`;
  }
}

function drawCandidate({ name, team, users = [] }: Candidate): TemplateResult {
  const [user] = users;
  const count = users.length;
  return html`<span class="assignee-candidate">
    ${team ? drawTeamFace(team) : user && drawFace(user, { isDecorative: true })}
    <span class="clip"
      ><bdi>${name}</bdi
      >${team ? html`<small>${i18n.getPlural('1 member will be assigned', '{{count}} members will be assigned', { count })}</small>` : nothing}</span
    >
  </span>`;
}
