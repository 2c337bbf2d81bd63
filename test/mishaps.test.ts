import { expect, onTestFinished, test } from 'vitest';
import { Colleague } from './day/colleague';
import { boards, tasks } from './day/rounds';
import { brainstorm } from './day/work';
import { startService } from './service_line';

async function arrive(...names: string[]): Promise<Colleague[]> {
  const service = await startService();
  onTestFinished(() => service.end());
  return Promise.all(
    names.map(async (name) => {
      const colleague = await Colleague.arrive(service, name);
      onTestFinished(() => colleague.leave());
      await colleague.signUp();
      return colleague;
    }),
  );
}

test(
  'a reload of everything leaves the typist alone, and waits for the service when that is gone',
  { timeout: 300_000 },
  async () => {
    const [ann] = (await arrive('Ann Archer')) as [Colleague];
    await brainstorm(ann);
    await ann.words(tasks.cake).click();
    await ann.press('F2', 'End');
    await ann.type(' with');

    // The messages that it asks for are gone, as after months away: only loading everything helps.
    const headers = { 'Access-Control-Allow-Origin': 'http://halvoran.localhost' };
    await ann.page.route('**/v2/messages*', (route) => route.fulfill({ status: 404, headers }), { times: 1 });
    const asked = ann.page.waitForRequest('**/v2/init');
    await ann.page.route('**/v2/init', (route) => ann.offlineSign.waitFor().then(() => route.abort()), { times: 1 });
    await ann.page.evaluate(`for (const change of ['offline', 'online']) dispatchEvent(new Event(change))`);
    await asked;
    await ann.type(' cherries');
    await ann.goOffline();
    await ann.offlineSign.waitFor();
    await ann.type('x', 'Backspace');
    await ann.type(' and', 'Enter');
    const label = `${tasks.cake} with cherries and`;
    await ann.find('treeitem', new RegExp(`^${label}`)).waitFor({ state: 'attached' });

    const reloaded = ann.page.waitForResponse('**/v2/init');
    await ann.press('F2', 'End');
    await ann.type(' cream');
    await ann.goOnline();
    await (await reloaded).finished();
    await ann.type('!', 'Enter');
    await ann.restart();
    await ann.openBoard(boards.map);
    await ann.find('treeitem', new RegExp(`^${label} cream!`)).waitFor({ state: 'attached' });
    expect(await ann.find('alert', /./).count()).toBe(0);
  },
);
