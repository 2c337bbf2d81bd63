/*
 * Fills a service with the work of Ann and five others, and answers the ids that a test can put
 * into addresses. Each record is made through the client of the person who is to count as its
 * author. Later steps need the ids of earlier ones: accounts, then boards and maps with their
 * members, then tasks, then the branches and notes that link to them, then talks and a team. The
 * departures come last, so that what those people have made stays behind without them.
 */
import { randomUUID } from 'node:crypto';
import { discussionIdOfBoard, discussionIdOfUsers } from '../src/shared/ids';
import { dayMs, toInstant } from '../src/shared/days';
import { groupDefaults } from '../src/shared/protocol/fields/group';
import { PatchBuilder } from '../src/shared/protocol/patch_builder';
import { add, type Json, list, set, type TestClient, type TestService } from '../src/service/test_service';
import { documentOf } from '../src/service/templates/making';
import { guides } from './year';

/** By the names that addresses have for them: what each kind of address can lead to. */
export type Places = Record<string, readonly string[]>;

/**
 * Work that Ann shares with others, so that each screen shows something that others have made, that lies on another board, or that is of
 * somebody who has left.
 */
export async function fillTogether(service: TestService, ann: TestClient): Promise<Places> {
  await ann.update('USER', ann.userId, set('seenInfoMessages', guides));
  await ann.send('ADD_CONTACTS', { emails: ['ben@example.org'] });
  const [ben, cara] = [await service.signUp('Ben'), await service.signUp('Cara')];
  const [dora, finn, gus] = [await service.signUp('Dora'), await service.signUp('Finn'), await service.signUp('Gus')];
  // The token that lets Ben join is simply Ann's user id.
  await ben.post('/auth/signup/join-team', { token: ann.userId });
  // Throws when the service refuses a change, naming the kind and the patches. Otherwise a refusal
  // would show only much later, as something lacking on a screen.
  const change = async (by: TestClient, ...[kind, id, ...patches]: Parameters<TestClient['update']>): Promise<void> => {
    const { status } = await by.update(kind, id, ...patches);
    if (status !== 200) throw new Error(`${kind} ${JSON.stringify(patches)}: ${String(status)}`);
  };
  // Only these three: Dora, Finn and Gus are neither told of remarks nor members of the group talk
  // and the team.
  const everybody = [ann, ben, cara].map(({ userId }) => ({ userId }));
  // A short name for fresh ids. Inside `change` and in the loop over the two styled maps, `id` is
  // instead the record at hand.
  const id = randomUUID;
  // Tells `everybody` unless the caller spreads the result and puts another `notifiedUsers` behind
  // it. Each call has its own `_id`, so one person can remark on several things.
  const remark = (by: TestClient, text: string): Json => ({
    _id: id(),
    addedBy: by.userId,
    addedAt: new Date().toISOString(),
    text,
    attachments: [],
    notifiedUsers: everybody,
    reactions: [{ addedBy: by.userId, emoji: '👍', addedAt: new Date().toISOString() }],
  });
  const link = (by: TestClient, filename: string): Json => ({
    _id: id(),
    addedBy: by.userId,
    addedAt: new Date().toISOString(),
    filename,
    url: `https://example.org/${filename}`,
    filesize: null,
    type: 'LINK',
  });
  // The receiver comes first, the giver second: `assign(ann, cara)` is a task that Cara gives to
  // Ann.
  const assign = ({ userId }: TestClient, by: TestClient): Json => ({ userId, byUserId: by.userId });
  const today = { date: toInstant(Date.now()), hasTime: false };
  const soon = { date: toInstant(Date.now() + dayMs), hasTime: false };

  // Boards
  const plans: string[] = [];
  // Group ids by board name, in the order Food, Room, Rest. `categories['Kitchen']?.[1]` is
  // therefore the group "Kitchen Room".
  const categories: Record<string, string[]> = {};
  for (const [name, owner, visibility] of [
    ['Party', ann, 'PRIVATE'],
    ['Kitchen', ben, 'PRIVATE'],
    ['Street', dora, 'PUBLIC'],
  ] as const) {
    const projectId = await owner.createBoard(name);
    await change(owner, 'PROJECT', projectId, set('visibility', visibility));
    plans.push(projectId);
    categories[name] = [];
    for (const part of ['Food', 'Room', 'Rest']) {
      categories[name].push(await owner.create('GROUP', { ...groupDefaults(), name: `${name} ${part}`, projectId }));
    }
  }
  // Taken by position from the list above, so a board put between the others there would shift
  // these names. The empty defaults are for the compiler; the loop has filled three places.
  const [party = '', kitchen = '', street = ''] = plans;
  // Ben has to be in before he can be the one who invites Cara.
  await ann.invite('PROJECT', party, 'Ben');
  await ben.invite('PROJECT', party, 'Cara');
  for (const name of ['Ann', 'Cara', 'Finn']) await ben.invite('PROJECT', kitchen, name);
  const [map, organic, radial] = [
    await ann.createMap('Ideas'),
    await ben.createMap('Organic ideas'),
    await ben.createMap('Radial ideas'),
  ];
  for (const [id, style] of [
    [organic, 'organic'],
    [radial, 'radial'],
  ] as const) {
    await change(ben, 'PAPER', id, set('themeId', style));
    for (const name of ['Ann', 'Finn']) await ben.invite('PAPER', id, name);
  }
  // Ann is not invited to this map, nor to Dora's board "Street": what she sees of them she sees
  // because they are public.
  const open = await dora.createMap('Open ideas');
  await change(dora, 'PAPER', open, set('visibility', 'PUBLIC'));
  await dora.createBranch({ paperId: open, type: 'mainidea', text: 'Open ideas', relative: { x: 0, y: 0 } });
  const wall = await ann.create('PROJECT_BOARD', { name: 'Wall', visibility: 'PRIVATE' });
  for (const [kind, board] of [
    ['PAPER', map],
    ['PROJECT_BOARD', wall],
  ] as const) {
    await ann.invite(kind, board, 'Ben');
    for (const name of ['Cara', 'Gus']) await ben.invite(kind, board, name);
  }

  // Tasks
  const busy = {
    startAt: today,
    dueAt: soon,
    urgency: 'HIGH',
    tags: ['loud'],
  };
  // On Ann's own board, but made and assigned by Cara, who leaves that board at the end.
  const cake = await cara.createTask({
    ...busy,
    name: 'Cake',
    projectId: party,
    groupId: categories['Party']?.[0],
    assigned: [assign(ann, cara), assign(ben, cara)],
  });
  const oven = await cara.createTask({
    ...busy,
    name: 'Oven',
    projectId: kitchen,
    groupId: categories['Kitchen']?.[0],
    assigned: [assign(ann, cara)],
  });
  const spoons = await ben.createTask({
    ...busy,
    name: 'Spoons',
    projectId: kitchen,
    groupId: categories['Kitchen']?.[1],
    assigned: [assign(ben, ben)],
  });
  // A task on a board that Ann is no member of. Branches of her map link to it all the same.
  const lamps = await dora.createTask({
    ...busy,
    name: 'Lamps',
    projectId: street,
    groupId: categories['Street']?.[0],
    assigned: [assign(dora, dora)],
  });
  // With `projectId` null it lies on no board at all, yet a branch of the shared map links to it.
  const song = await ann.createTask({ ...busy, name: 'Song', projectId: null, assigned: [assign(ann, ann)] });
  // This and the next one start without the dates and tags of `busy`. Their status is changed
  // afterwards by Cara, so somebody other than the assigned Ann finishes and archives them.
  const done = await cara.createTask({ name: 'Invitations', projectId: party, assigned: [assign(ann, cara)] });
  const old = await cara.createTask({ name: 'Old list', projectId: party, assigned: [assign(ann, cara)] });
  // Planned, but somebody else's.
  await change(ann, 'TASK', spoons, set(`zones/${ann.userId}`, { zone: 'NOW', listPosition: 1 }));
  await change(ann, 'TASK', oven, set(`zones/${ann.userId}`, { zone: 'NEXT', listPosition: 1 }));
  // These three get everything a task can show here, while the others stay bare. Cara still
  // belongs to both boards at this point.
  for (const task of [cake, oven, spoons]) {
    await change(cara, 'TASK', task, add('comments', remark(cara, 'As big as it gets')));
    await change(cara, 'TASK', task, add('attachments', link(cara, 'recipe')));
    await change(
      cara,
      'TASK',
      task,
      add('subtasks', {
        _id: id(),
        addedBy: cara.userId,
        addedAt: today.date,
        name: 'Sugar',
        status: 'NOT_STARTED',
        listPosition: 1,
      }),
    );
    await change(cara, 'TASK', task, set('richNotes', '<p>Ask the baker</p>'));
  }
  // No notice tells Ann of him.
  await change(finn, 'TASK', spoons, add('comments', { ...remark(finn, 'Of wood'), notifiedUsers: [] }));
  await finn.createTask({ name: 'Forks', projectId: kitchen, status: 'COMPLETED' });
  await change(cara, 'TASK', done, set('status', 'COMPLETED'));
  await change(ben, 'TASK', done, add('congrats', { userId: ben.userId, addedAt: today.date }));
  await change(cara, 'TASK', old, set('status', 'ARCHIVED'));
  await cara.create('DEPENDENCY', { projectId: party, predecessorTaskId: cake, successorTaskId: done });
  await ann.create('FROG', { taskId: spoons });

  // A map and a whiteboard
  const linked = (...ids: string[]): Json => ({
    linkedEntities: ids.map((entityId, at) => ({ entityId, entityType: 'TASK', listPosition: at })),
  });
  // What is `given` is spread last and wins over the defaults. So a branch lands on the map
  // "Ideas" unless another `paperId` comes with it, as for the two styled maps below.
  const branch = (by: TestClient, text: string, given: Json = {}): Promise<string> =>
    by.createBranch({ paperId: map, text, richText: documentOf(text), listPosition: 1024, creationIndex: 1, ...given });
  // The root has no `parentId`; the other branches hang on it, directly or through one another.
  const idea = await branch(ann, 'Ideas', { type: 'mainidea', relative: { x: 0, y: 0 } });
  // The links keep the order of the arguments: cake, oven and lamps get the list positions 0, 1
  // and 2.
  const food = await branch(cara, 'Food', { parentId: idea, relative: { x: 240, y: 0 }, ...linked(cake, oven, lamps) });
  await branch(cara, 'Lights', { parentId: food, relative: { x: 240, y: 0 }, ...linked(spoons) });
  const further = await branch(ben, 'Music', { parentId: idea, relative: { x: -240, y: 0 }, ...linked(song) });
  // Added separately, because `linked` makes entries of the type TASK only and this one leads to a
  // map.
  await change(ben, 'PAPER_ITEM', further, add('linkedEntities', { entityId: open, entityType: 'PAPER' }));
  for (const paperId of [organic, radial]) {
    const root = await branch(ben, 'Root', { paperId, type: 'mainidea', relative: { x: 0, y: 0 } });
    const leaf = { paperId, parentId: root, relative: { x: 240, y: 0 }, ...linked(cake, oven, lamps) };
    await branch(finn, 'Leaf', leaf);
  }
  const note = await cara.create('PROJECT_BOARD_ITEM', {
    projectBoardId: wall,
    type: 'note',
    text: documentOf('Tables'),
    plainText: 'Tables',
    position: { x: 0, y: 0 },
    width: 200,
    height: 200,
  });
  // Boards shown on the whiteboard are items that hold only a reference. At 300 and 600 they stand
  // to the right of the note, which is 200 wide and placed at 0.
  for (const [type, referencedEntityId, x] of [
    ['project', kitchen, 300],
    ['paper', map, 600],
  ] as const) {
    const position = { x, y: 0 };
    await ben.create('PROJECT_BOARD_ITEM', { projectBoardId: wall, type, referencedEntityId, position });
  }
  for (const [kind, one] of [
    ['PAPER_ITEM', food],
    ['PROJECT_BOARD_ITEM', note],
  ] as const) {
    await change(cara, kind, one, add('comments', remark(cara, 'More of it')));
    // Whoever signs in anew meets him nowhere else: he is in no history and no notice.
    await change(gus, kind, one, add('comments', { ...remark(gus, 'Less of it'), notifiedUsers: [] }));
    await change(cara, kind, one, add('attachments', link(cara, 'picture')));
    await change(cara, kind, one, add('reactions', { addedBy: cara.userId, emoji: '🎉', addedAt: today.date }));
  }

  // People
  const talk = await ben.create('DISCUSSION', { type: 'MULTI_USER', name: 'Helpers', members: everybody });
  // The id is derived from the two people, as the one of the board's talk is from the board, where
  // the group talk just takes the id that creating it answers.
  const two = discussionIdOfUsers([ann.userId, ben.userId]);
  await ben.create('DISCUSSION', {
    _id: two,
    type: 'ONE_TO_ONE',
    members: [ann, ben].map(({ userId }) => ({ userId })),
  });
  const boardTalk = discussionIdOfBoard('PROJECT', party);
  await ann.create('DISCUSSION', { _id: boardTalk, type: 'PROJECT', parentId: party });
  // This talk is not made here: it is looked up among those that the service already lists for
  // Ann.
  const pulse = list((await ann.init())['discussions']).find(({ type }) => type === 'PULSE');
  const question = { type: 'USER', text: 'Who brings chairs?' };
  // Cara writes only in these two. The talk between Ann and Ben doesn't have her as a member, so
  // there Ben asks.
  for (const discussionId of [talk, boardTalk]) await cara.create('DISCUSSION_MESSAGE', { discussionId, ...question });
  for (const discussionId of [two, String(pulse?.['_id'])]) {
    await ben.create('DISCUSSION_MESSAGE', { discussionId, ...question });
  }
  const team = await ben.create('USER_GROUP', { name: 'Cooks', visibility: 'MEMBERS', members: everybody });
  const folder = await ann.create('FOLDER', {
    name: 'Summer',
    documents: [
      { entityType: 'PROJECT', entityId: kitchen },
      { entityType: 'PAPER', entityId: map },
    ],
  });

  // Has to stay behind everything that these people make above. Finn leaves the organic map but
  // not the radial one, so the same leaf is once by somebody who has left and once by a member.
  for (const [who, kind, place] of [
    [cara, 'PROJECT', party],
    [cara, 'PROJECT', kitchen],
    [finn, 'PROJECT', kitchen],
    [cara, 'PAPER', map],
    [finn, 'PAPER', organic],
    [gus, 'PAPER', map],
    [cara, 'PROJECT_BOARD', wall],
    [gus, 'PROJECT_BOARD', wall],
    [cara, 'DISCUSSION', talk],
    [cara, 'USER_GROUP', team],
  ] as const) {
    // The member is matched by user id, so no position in the list has to be known. Each one
    // removes only themselves.
    const leave = new PatchBuilder().removeByObject('members', { userId: who.userId }).getPatches();
    await change(who, kind, place, ...leave);
  }
  // The keys are parameter names, not kinds of records, which is why the one team stands under two
  // of them.
  return {
    folderId: [folder],
    projectId: [kitchen, street],
    paperId: [map, open, organic, radial],
    projectBoardId: [wall],
    taskId: [spoons, done],
    paperItemId: [food],
    projectBoardItemId: [note],
    userGroupId: [team],
    userId: [ben.userId],
    teamId: [team],
  };
}
