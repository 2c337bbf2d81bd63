/*
 * Fills a page with buttons and views that show board settings, a member popover and a team form
 * on sample data. Everything works on one MemoryStore, and one owner view holds whatever is
 * opened. Settings and popover share the name 'open', so opening one replaces the other. The
 * caller ends it all with the returned function.
 */
import { html, render } from 'lit-html';
import { boardPermissions } from '../../../shared/derive/permissions';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { ProjectMemberPopover } from '../members_bar/member_popover';
import { UserGroupCreateFromMembers } from '../user_groups/user_group_create_from_members';
import { type AnyBoard, kindLabel, kindOf } from './kinds';
import type { Uploads } from './settings/publishing';
import { BoardSettings } from './settings/settings';
import { variants } from './settings/variants';

/** The views of boards and members that no screen opens. */
export function show(place: HTMLElement): () => void {
  const owner = new View();
  // Any attempt to upload from this page throws, as there is nothing to send files to.
  const uploads: Uploads = {
    getUploadLocation: () => {
      throw new Error('This page has no service');
    },
  };
  // getAPI() is added to the store object itself, because the settings dialog asks its entity
  // manager for it. The feature given to the user is the one that the publishing part requires.
  const store = Object.assign(
    new MemoryStore({ _id: 'ann', fullname: 'Ann', features: ['INTERNAL_TEMPLATE_PUBLISHING'] }),
    {
      getAPI: () => uploads,
    },
  );
  const ben = store.put('USER', { _id: 'ben', fullname: 'Ben Okafor', email: 'ben@example.org' });
  const members = ['ann', 'ben'].map((userId) => {
    return {
      _id: userId,
      userId,
      permissionGroup: 'DEFAULT' as const,
      addedBy: 'ann',
      addedAt: '2024-05-01T00:00:00.000Z',
    };
  });
  const record = { name: 'Garden library', ownerUserId: 'ann', members };
  // Only the 'PROJECT_BOARD' is stored as a template, so the three buttons show both ordinary
  // boards and a template.
  const template = { ...record, type: 'TEMPLATE' as const };
  // The permissions are derived from the same record that is stored, as seen by its owner 'ann'.
  // This board is kept in a variable because the member popover needs it too.
  const project = store.put('PROJECT', { ...record, permissions: boardPermissions('PROJECT', record, 'ann') });
  const boards = [
    store.put('PAPER', { ...record, permissions: boardPermissions('PAPER', record, 'ann') }),
    project,
    store.put('PROJECT_BOARD', { ...template, permissions: boardPermissions('PROJECT_BOARD', template, 'ann') }),
  ];

  const openSettings = (model: AnyBoard): void =>
    void openDialog(
      owner.replaceView('open', new BoardSettings({ entityManager: store, model, variant: variants.classic })),
    );
  // The pressed button serves as the popover's target, so anything that is not an Element is
  // turned away first.
  const openMember = ({ currentTarget: targetEl }: Event): void => {
    if (!(targetEl instanceof Element)) return;
    const popover = owner.replaceView(
      'open',
      new ProjectMemberPopover({ entityManager: store, model: project, member: ben, targetEl }),
    );
    // The popover does not go through openDialog(); it is rendered and put into the body here.
    document.body.append(popover.render().el);
  };
  const fromMembers = owner.addView(
    'team',
    new UserGroupCreateFromMembers({ entityManager: store, memberUsers: [ben] }),
  );
  render(
    specimens(
      specimen(
        'Classic settings',
        4,
        html`${boards.map((board) => html`<button type="button" class="btn" @click=${() => openSettings(board)}>${kindLabel(kindOf(board))}</button>`)}`,
      ),
      specimen('One member', 4, html`<button type="button" class="btn" @click=${openMember}>Ben Okafor</button>`),
      specimen('A team from the people of a chat', 4, html`${fromMembers.render().el}`),
    ),
    place,
  );
  // Removing the owner is the whole cleanup, which is why the views above are added to it.
  return () => owner.remove();
}
