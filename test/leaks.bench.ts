import { expect, onTestFinished, test } from 'vitest';
import { report } from '../tools/bench/figure';
import { type Census, CensusTaker } from './day/census';
import { Colleague } from './day/colleague';
import * as rounds from './day/rounds';
import * as work from './day/work';
import { startService } from './service_line';

/** In these the code is loaded, templates are prepared and lists are fetched. */
const warmUpRounds = 3;
const countedRounds = 50;

/** The browser notes addresses and requests, and what a round changes can be undone. The counts may not grow at all. */
const heapLimitInKb = 500;

async function prepare(ann: Colleague, ben: Colleague): Promise<void> {
  await work.brainstorm(ann);
  await work.setUpTaskBoard(ann);
  await work.sendBranches(ann);
  await work.planOnBoard(ann);
  await work.invite(ann, ben);
  await work.handOver(ann, ben);
  await work.planTheDay(ann);
  await work.sketch(ann);
  await work.makeFolder(ann);
  await work.formTeam(ann, ben);
  await work.postPulse(ann, 'Planning the party today');
  await work.startChat(ann, ben, 'Can you bring chairs?');
  await rounds.closeChat(ann);
}

async function goRound(ann: Colleague, ben: Colleague): Promise<void> {
  await rounds.seeMap(ann);
  await rounds.seeMapStyles(ann);
  await rounds.seeTaskBoard(ann);
  await rounds.seeWhiteboard(ann);
  await rounds.seePlanner(ann);
  await rounds.seePeople(ann, ben);
  await rounds.seeHome(ann);
}

/** The least of several counts: a request on its way or a tooltip that fades is there in one and gone in the next; a leak stays. */
async function countAtRest(taker: CensusTaker): Promise<Census> {
  const least = await taker.take();
  for (let times = 0; times < 8; times++) {
    for (const [name, value] of Object.entries(await taker.take())) least[name] = Math.min(value, least[name] ?? value);
  }
  return least;
}

test('going through all screens again and again leaves nothing behind', { timeout: 3_600_000 }, async () => {
  const service = await startService();
  onTestFinished(() => service.end());
  const [ann, ben] = [await Colleague.arrive(service, 'Ann Archer'), await Colleague.arrive(service, 'Ben Baker')];
  onTestFinished(() => ann.leave());
  const taker = await CensusTaker.of(ann.page);
  await ann.signUp();
  await work.recommend(ann, ben);
  await ben.signUp({ isInvited: true }).finally(() => ben.leave());
  await prepare(ann, ben);

  const countAfter = async (times: number): Promise<Census> => {
    for (let round = 0; round < times; round++) {
      // Movements take most of the time; the first rounds of every ten have them.
      await ann.page.emulateMedia({ reducedMotion: round % 10 < 2 ? 'no-preference' : 'reduce' });
      await goRound(ann, ben);
    }
    return countAtRest(taker);
  };
  const before = await countAfter(warmUpRounds);
  const bytesBefore = await taker.weigh();
  const after = await countAfter(countedRounds);

  expect(ann.errors).toEqual([]);
  const name = `left behind by ${countedRounds} rounds through all screens`;
  for (const [kind, start] of Object.entries(before)) {
    expect(start, `${kind} are no longer found`).toBeGreaterThan(0);
    report({ name: `${name}, beside ${start} ${kind}`, value: (after[kind] ?? NaN) - start, unit: 'more', limit: 0 });
  }
  const value = ((await taker.weigh()) - bytesBefore) / 1000;
  report({
    name: `${name}, beside ${Math.round(bytesBefore / 1000)} kB of data`,
    value,
    unit: 'kB',
    limit: heapLimitInKb,
  });
});
