/*
 * Builds the breadcrumb trail above the pulse: a link to everyone's feed, then either a picker of
 * people and teams or the title of a single pulse. The route given to the constructor decides
 * which of the two is drawn. Store events merely ask for a new render, and the template then looks
 * up names, teams and people afresh. A choice in the picker changes nothing here: it goes out
 * through openPulse as a new route.
 */
import type { TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { sortedByName } from '../../base/halvoran/collection';
import { View } from '../../base/halvoran/view';
import { User } from '../../model/user';
import type { UserGroup } from '../../model/user_group';
import { followFaces } from '../avatar/face_template';
import { EntityPicker } from '../component_kit/entity_picker';
import { type BreadcrumbItem, drawBreadcrumbs } from '../header/breadcrumbs';
import { findTeam, openPulse, type PulseOptions, type PulseRoute, pulseTeams } from './util';

/** The pulse's trail: it ends in the chooser of feeds, or in the title of the one pulse on show. */
export class MainHeaderContent extends View {
  /**
   * Kept across renders, so that the picker stays in the same container while the trail around it
   * is redrawn.
   */
  readonly #chooser = document.createElement('div');

  constructor(
    private readonly options: PulseOptions,
    private readonly route: PulseRoute,
  ) {
    super();
    const { entityManager } = options;
    this.el.className = 'header-trail pulse-trail';
    const redraw = (): void => this.requestRender();
    // The feed fetches a pulse that is not held here.
    this.listenTo(entityManager.getCollection('DISCUSSION_MESSAGE'), 'settled', ({ added }) => {
      // Other messages leave the trail as it is. The title may have been left out so far because
      // this message was not held yet.
      if (added.some(({ id }) => id === route.discussionMessageId)) redraw();
    });
    this.listenTo(entityManager.getCollection('USER_GROUP'), 'settled', redraw);
    followFaces(this, entityManager, redraw);
  }

  /** The teams, then oneself, then the others by name. */
  getEntities(): (UserGroup | User)[] {
    const { entityManager, discussion } = this.options;
    // The own user gets a key other than the full name, which takes them out of the alphabetical
    // order.
    const people = sortedByName(discussion.getMemberUsers(entityManager), (user) =>
      user === entityManager.user ? '' : user.get('fullname'),
    );
    // pulseTeams may end with the made-up "Other" group, so the picker offers that too, and
    // choosing it gives the route { teamId: 'other' }.
    return [...pulseTeams(entityManager, discussion), ...people];
  }

  protected override template(): TemplateResult {
    const pulse = { label: i18n.getSingular('Team Pulse'), onClickLabelCallback: () => openPulse() };
    const last = this.route.discussionMessageId ? this.#title() : [{ label: this.#mountChooser() }];
    return drawBreadcrumbs({ showHome: false, items: [pulse, ...last] });
  }

  #title(): BreadcrumbItem[] {
    const { entityManager } = this.options;
    const message = entityManager.getCollection('DISCUSSION_MESSAGE').get(this.route.discussionMessageId);
    // Until the message is held, the trail ends after "Team Pulse".
    if (!message) return [];
    const answererName =
      entityManager.getCollection('USER').get(message.get('createdBy'))?.get('fullname') ?? i18n.getSingular('Unknown');
    return [{ label: i18n.getSingular("{{answererName}}'s answer", { answererName }) }];
  }

  #mountChooser(): HTMLElement {
    const { entityManager, discussion } = this.options;
    const { userId, teamId } = this.route;
    this.renderComponent({
      container: this.#chooser,
      component: EntityPicker<UserGroup | User>,
      props: {
        entityType: 'USER' as const,
        label: i18n.getSingular('Pulses of'),
        searchPlaceholder: i18n.getSingular('Type to find a user'),
        noEntitiesFoundLabel: i18n.getSingular('No users found'),
        notSetLabel: i18n.getSingular('Everyone'),
        showBlankOption: true,
        hideSectionHeaders: true,
        activeEntity: teamId
          ? findTeam(entityManager, discussion, teamId)
          : entityManager.getCollection('USER').get(userId),
        // The list is put together when the picker calls this, not when the trail is drawn.
        getEntities: () => this.getEntities().map((entity) => ({ entity })),
        // The blank option arrives as undefined, which openPulse turns into the empty route of
        // everyone. Ben would give { userId: 'ben' }, a team { teamId: … }.
        onEntitySelect: (entity: UserGroup | User | undefined) =>
          openPulse(entity && (entity instanceof User ? { userId: entity.id } : { teamId: entity.id })),
      },
    });
    return this.#chooser;
  }
}
