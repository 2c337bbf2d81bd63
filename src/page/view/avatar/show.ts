/*
 * Fills a given place with labelled specimens of avatars, group pictures, a loading sign and
 * thumbnails, all fed by made-up people, teams and boards in a memory store. The entities are put
 * into the store first, because the views are built from them while the template is being put
 * together. Each view passes through one helper that renders it and remembers it for the end. The
 * drop target comes after the drawing, since its element doesn't exist before. The caller gets
 * back a function that ends the drop target and removes the views.
 */
import { html, render } from 'lit-html';
import type { User } from '../../model/user';
import { MemoryStore } from '../../collection/memory_store';
import { emojiAddress } from '../../base/emoji/catalogue';
import { serverNow } from '../../base/server_time/server_time';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { specimen, specimens } from '../../kit/show/specimen';
import { Thumbnail } from '../attachment/thumbnail';
import { Loading } from '../loading/loading';
import { Avatar, type AvatarOptions } from './avatar';
import { AvatarGroup } from './avatar_group';
import { AvatarUnassigned } from './avatar_unassigned';

/**
 * Addresses are counted from this module: `frog` gives `assets/art/frog.svg` two folders above the
 * one this module is in.
 */
const art = (name: string): string => new URL(`../../assets/art/${name}.svg`, import.meta.url).href;

export function show(place: HTMLElement): () => void {
  const store = new MemoryStore({ fullname: 'Maya Lindt', avatarPalette: 'VIOLET', lastActiveAt: serverNow() });
  // Views of several classes share this list, so it asks of them no more than the `remove` that
  // the end needs.
  const views: { remove(): void }[] = [];
  // Hands back the element itself, which lit-html puts into the markup as a node. A view drawn
  // without this helper would be missed by the clean-up.
  const keep = <V extends { readonly el: HTMLElement; render(): unknown; remove(): void }>(view: V): HTMLElement => {
    views.push(view);
    view.render();
    return view.el;
  };
  // The given attributes are spread last, so they win over the default: a `lastActiveAt` of null
  // stays null instead of becoming the present time.
  const person = (attributes: Partial<User['attributes']>, isContact = true): User => {
    const user = store.put('USER', { lastActiveAt: serverNow(), ...attributes });
    const me = store.user;
    // Sets a new array made from the old contacts and one more, and leaves the old array as it
    // was. If the store has no user, the person is still stored but becomes nobody's contact.
    if (isContact) me?.set({ contacts: [...me.get('contacts'), { userId: user.id, status: 'CURRENT' }] });
    return user;
  };
  // `store.user` may be undefined, and then an empty text is drawn in place of a view. Options
  // come last, so a specimen can override the defaults.
  const avatar = (model: User | undefined, options: Partial<AvatarOptions> = {}): unknown =>
    model ? keep(new Avatar({ model, entityManager: store, ...options })) : '';

  const tomas = person({ fullname: 'Tomás Ríos', avatarPalette: 'BLUE', presenceStatusType: 'AWAY' });
  const lena = person({
    fullname: 'Lena Marsh',
    avatarPalette: 'PINK',
    presenceStatusType: 'BUSY',
    presenceStatusText: 'On lunch 🍲',
  });
  // The null replaces the default time of last activity, which makes this the offline face in the
  // row.
  const kofi = person({ fullname: 'Kofi Badu', avatarPalette: 'SKY', lastActiveAt: null });
  // Passing false leaves the contacts alone, for the specimen of somebody who is no contact.
  const stranger = person({ fullname: 'Nora', avatarPalette: 'GREEN' }, false);
  const pictured = person({ fullname: 'Frida Frog', avatarPalette: 'GREEN', avatarUrl: art('frog') });
  // These data can't be decoded as an image, so the load fails without any request to a server and
  // the initials stay.
  const broken = person({ fullname: 'Ola Park', avatarPalette: 'ORANGE', avatarUrl: 'data:image/png,broken' });
  // Has an address for mail but no full name, and is pending: the two "Invited" marks are drawn
  // from this one person.
  const invited = person({ email: 'sam@example.org', status: 'PENDING' }, false);

  // Handed to the draggable faces as their project.
  const garden = store.put('PROJECT', { permissions: { project: { value: 'YES' } } });

  const team = store.put('USER_GROUP', { name: 'Summer fair', avatarPalette: 'TEAL' });
  const signedTeam = store.put('USER_GROUP', { name: 'Harvest', avatarUrl: emojiAddress('🌻') });
  const picturedTeam = store.put('USER_GROUP', { name: 'Orchard', avatarUrl: art('orchard') });
  // The order matters: the caption under "Chats of boards" names the seven signs in this same
  // order, so a board added or moved here needs its word there.
  const boards = [
    store.put('PAPER', { themeId: 'organic' }),
    store.put('PAPER', { themeId: 'radial' }),
    store.put('PAPER', { themeId: 'capture' }),
    store.put('PROJECT', { defaultView: 'CANVAS' }),
    store.put('PROJECT', { defaultView: 'WORKFLOW' }),
    store.put('PROJECT', { defaultView: 'GANTT' }),
    store.put('PROJECT_BOARD', {}),
  ];
  // Each chat points to its board by `parentId` alone. `AvatarGroup` looks the board up in the
  // store, so the boards must be stored before.
  const chats = boards.map((board) => {
    const kind = board.getEntityType();
    // Narrows the kind to the types a discussion takes: whatever is neither `PAPER` nor `PROJECT`
    // counts as `PROJECT_BOARD`.
    const type = kind === 'PAPER' || kind === 'PROJECT' ? kind : 'PROJECT_BOARD';
    return store.put('DISCUSSION', { type, parentId: board.id });
  });
  // The name given here is the one shown in label and tooltip; the names stored with the teams
  // aren't read for it.
  const group = (model: AvatarGroup['model'], name: string, showArrow = false): HTMLElement =>
    keep(new AvatarGroup({ model, entityManager: store, modelGetName: () => name, showArrow }));

  // The calls inside the template make a new view each time, even for the same person. They must,
  // because an element can stand in only one place: one shared view of Lena would end up in the
  // last spot alone.
  render(
    specimens(
      specimen(
        'Presence',
        6,
        html`<div class="line">${[store.user, tomas, lena, kofi, stranger].map((user) => avatar(user))}</div>`,
        'Online, away, busy, offline, and somebody who is no contact.',
      ),
      specimen(
        'Pictures',
        6,
        html`<div class="line">${[pictured, broken].map((user) => avatar(user, { showPresence: false }))}</div>`,
        'A picture that fails leaves the initials.',
      ),
      specimen(
        'Marks',
        6,
        html`<div class="line">
          ${avatar(invited)} ${avatar(invited, { showPendingState: false })} ${avatar(tomas, { faded: true })}
          ${avatar(lena, { showEarlyAdopter: true })} ${avatar(kofi, { showArrow: true })}
          ${avatar(pictured, { showSpeechBubble: true })}
        </div>`,
        'Invited, invited but not marked, faded, early adopter, arrow, speech bubble.',
      ),
      specimen(
        'Onto tasks',
        6,
        html`<div class="line">
          ${[tomas, lena, pictured].map((user) => avatar(user, { draggable: true, project: garden, viewType: 'column' }))}
          <div class="card member-target" style="flex: 1; padding: 12px 16px">Drop somebody here</div>
        </div>`,
      ),
      specimen(
        'Sizes',
        6,
        html`<div class="line">
          ${[20, 24, 32, 40, 56].map(
            (size) => html`<span style="--avatar-size: ${size}px">${avatar(lena, { showEarlyAdopter: true })}</span>`,
          )}
          <div class="avatar-group">${[tomas, lena, kofi].map((user) => avatar(user, { showPresence: false }))}</div>
        </div>`,
      ),
      specimen(
        'Teams, chats and nobody',
        6,
        html`<div class="line" style="--avatar-size: 40px">
          ${group(team, 'Summer fair')} ${group(picturedTeam, 'Orchard')} ${group(signedTeam, 'Harvest')}
          ${group(team, 'Summer fair', true)} ${keep(new AvatarUnassigned())}
          ${keep(new AvatarUnassigned({ name: 'Unknown' }))}
        </div>`,
      ),
      specimen(
        'Chats of boards',
        6,
        html`<div class="line" style="--avatar-size: 40px">${chats.map((chat) => group(chat, 'Summer fair'))}</div>`,
        'Organic, radial and capture maps; canvas, workflow and timeline; a whiteboard.',
      ),
      specimen('Loading', 6, html`<div class="stage">${keep(new Loading())}</div>`),
      specimen(
        'Preview of an attachment',
        6,
        html`<div class="line">
          ${[art('shed'), undefined].map(
            (thumbnailUrl) =>
              html`<div
                class="attachment-thumb"
                style="width: 96px; height: 64px; border-radius: 8px; overflow: hidden; background: var(--desk)"
              >
                ${keep(new Thumbnail({ thumbnailUrl }))}
              </div>`,
          )}
        </div>`,
      ),
    ),
    place,
  );
  // Can be found only now, after `render` has put the markup into `place`.
  const target = place.querySelector('.member-target');
  // Without the element this is null and no target is made, which is why the end is called with
  // `?.` below.
  const end =
    target &&
    makeDropTarget(target, {
      accept: '.member-draggable',
      // Paired with `onOut`: the mark shows only while something is held over the card.
      onOver: () => target.classList.add('selected'),
      onOut: () => target.classList.remove('selected'),
    });
  // To be called once the specimens are no longer needed. Until then the kept views and the drop
  // target stay alive.
  return () => {
    end?.();
    for (const view of views) view.remove();
  };
}
