/*
 * Checks that two clients changing the same mind map end up with the same arrangement of branches.
 * Each test gets a fresh service and one account, which a bare protocol client, `colleague`,
 * shares with the windows opened by `openMap`. The colleague creates the map and later plays the
 * other person, while one window is cut off and edits. What counts is then compared twice: the
 * records that the service holds, and the places drawn in two windows.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { set, TestClient } from '../src/service/test_service';
import { createAccount, Seat } from './seat';
import { type RunningService, startService } from './service_line';

const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };
const names = ['Soil', 'Seeds', 'Tools', 'Beds'];

let service: RunningService;
let colleague: TestClient;
const seats: Seat[] = [];

beforeEach(async () => {
  service = await startService();
  colleague = new TestClient(`http://127.0.0.1:${service.port}`);
  colleague.token = await createAccount(service, ann);
  await colleague.register();
});
afterEach(async () => {
  // `splice(0)` empties the shared list as it hands the windows over, so that the next test
  // doesn't leave them again. They go before the service they are connected to.
  for (const seat of seats.splice(0)) await seat.leave();
  await service.end();
});

async function openMap(name: string): Promise<Seat> {
  const seat = await Seat.take(service);
  seats.push(seat);
  await seat.signIn(ann);
  await seat.ready();
  await seat.page.locator('[data-list=boards] .name', { hasText: name }).click();
  await seat.page.locator('#mindmap [data-item-id]').first().waitFor();
  return seat;
}

/** An organic map with four branches, one close below the other. */
async function createMap(): Promise<{ paperId: string; ids: Map<string, string> }> {
  const paperId = await colleague.create('PAPER', { name: 'Garden', themeId: 'organic', layoutType: 'PARTIAL' });
  const idea = { paperId, type: 'mainidea', text: 'Garden', parentId: null, importance: 1, relative: { x: 0, y: 0 } };
  const parentId = await colleague.create('PAPER_ITEM', idea);
  const ids = new Map<string, string>();
  for (const [index, text] of names.entries()) {
    // The four branches get y = -90, -30, 30 and 90 and list positions 1024 to 4096. At 60 apart,
    // there is no room for three more without moving something.
    const place = { listPosition: 1024 * (index + 1), relative: { x: 260, y: 60 * index - 90 } };
    // What follows `...idea` replaces its type, parent, text and `relative`; only the paper and
    // the importance are taken over.
    ids.set(text, await colleague.create('PAPER_ITEM', { ...idea, type: 'node', parentId, text, ...place }));
  }
  return { paperId, ids };
}

/** How each branch is placed on the map, by its id. */
const seenIn = async ({ page }: Seat): Promise<unknown> =>
  Object.fromEntries(
    await page
      .locator('#mindmap .node')
      .evaluateAll((nodes) => nodes.map((node): [string, unknown] => [node.id, node.getAttribute('style')])),
  );

/** Each is read anew every time, for branches glide to their places. */
const expectAlike = async (one: Seat, other: Seat): Promise<void> =>
  vi.waitFor(async () => expect(await seenIn(one)).toEqual(await seenIn(other)));

test('what somebody drags stays there when another one, who was offline, has made room beside it, and after the undo', async () => {
  const { paperId, ids } = await createMap();
  const x = await openMap('Garden');
  const stored = async (): Promise<Record<string, unknown>> => {
    const { body } = await colleague.entity('papers', paperId);
    const items = body['paperItems'] as { text: string; relative: unknown }[];
    const branches = items.filter(({ text }) => text !== 'Garden');
    return Object.fromEntries(branches.map(({ text, relative }) => [text, relative]));
  };
  const before = await stored();
  // Cut before any edit, so that the window makes room without knowing of the drag below.
  await x.line.cut();
  await x.page.locator('#mindmap-edges').getByText('Soil', { exact: true }).click();
  for (const name of ['Lime', 'Peat', 'Sand']) {
    await x.page.keyboard.press('Enter');
    await x.page.keyboard.type(name);
    await x.page.keyboard.press('Enter');
  }
  const dragged = { x: 420, y: 500 };
  await colleague.update('PAPER_ITEM', ids.get('Seeds') ?? '', set('relative', dragged));
  await x.line.open();
  // An empty outbox means that the edits made offline have been handed over. Read sooner, `stored`
  // could still lack them.
  await expect.poll(() => x.stored('OUTBOUND_MESSAGES')).toEqual([]);
  const after = await stored();
  expect(after).toMatchObject({ Seeds: dragged });
  // Without a branch that gave way, the test would prove nothing about making room.
  expect(after['Soil']).not.toEqual(before['Soil']);
  const y = await openMap('Garden');
  await expectAlike(x, y);

  for (const name of ['Sand', 'Peat', 'Lime']) {
    // Undo goes backwards, so the last branch added is the first to vanish. Each must be gone
    // before the next key press.
    await x.page.keyboard.press('Control+z');
    await x.page.locator('#mindmap-edges').getByText(name, { exact: true }).waitFor({ state: 'detached' });
  }
  // Undo puts back the branches that had made room, but not Seeds, which somebody else moved.
  await expect.poll(stored).toEqual({ ...before, Seeds: dragged });
  await expectAlike(x, y);
});
