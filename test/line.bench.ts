/*
 * Times how long a change takes from one window to another over a poor line, and reports the
 * seconds beside a limit. Both windows are signed in to the same account and rename one board,
 * whose name is a number that counts up, so a new name proves a new edit. The steps share that
 * number and Ann's line, so their order matters.
 */
import { expect, onTestFinished, test } from 'vitest';
import { report } from '../tools/bench/figure';
import { Colleague } from './day/colleague';
import { brainstorm } from './day/work';
import { Seat } from './seat';
import { startService } from './service_line';

const megabyte = 1_000_000;
const napMs = 30_000;
/**
 * Longer than the limits below, so a run that is too slow still yields a figure instead of a
 * timeout.
 */
const patience = { timeout: 300_000, interval: 50 };

async function measure(name: string, limit: number, run: () => Promise<void>): Promise<void> {
  const start = performance.now();
  await run();
  report({ name, value: (performance.now() - start) / 1000, unit: 's', limit });
}

test.skipIf(process.platform === 'win32')('lines that die without a word, and slow ones', async () => {
  const service = await startService();
  onTestFinished(() => service.end());
  const ann = await Colleague.arrive(service, 'Ann Archer');
  onTestFinished(() => ann.leave());
  await ann.signUp();
  await brainstorm(ann);
  await ann.go('Home');
  const ben = await Seat.take(service);
  onTestFinished(() => ben.leave());
  await ben.signIn(ann.person);
  await ben.createBoard('0');
  let name = 0;
  // The old name is read before the count goes up: at 0 this renames '0' to '1', and seen then
  // looks for '1'. The seat that renames must already show the old name.
  const rename = (seat: Seat): Promise<void> => seat.rename(String(name), String(++name));
  const seen = (seat: Seat): Promise<void> => expect.poll(() => seat.boards(), patience).toContain(String(name));
  await seen(ann.seat);

  ann.seat.line.fallSilent();
  await rename(ben);
  await measure('what others do is seen after the line has died', 100, () => seen(ann.seat));
  // The edit is made during the nap, and the clock starts only once both are over.
  await Promise.all([ann.seat.sleep(napMs), rename(ben)]);
  await measure('what others do is seen after a nap', 30, () => seen(ann.seat));
  await ann.seat.sleep(napMs);
  await measure('the first edit after a nap reaches others', 20, async () => {
    await rename(ann.seat);
    await seen(ben);
  });

  const attach = async (branch: string, megabytes: number, count: number): Promise<void> => {
    await ann.openBoard('Garden party');
    await ann.words(branch).click();
    await ann.click('Comments and notes');
    await ann.find('tab', 'Attach').click();
    // The drop below goes to whatever has the focus.
    await ann.find('button', /click to select from computer$/).focus();
    // So much can't be handed over from here.
    await ann.page.evaluate(`{
      const dataTransfer = new DataTransfer();
      const content = new Uint8Array(${megabytes * megabyte});
      for (let file = 0; file < ${count}; file++) dataTransfer.items.add(new File([content], file + '.bin'));
      document.activeElement.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
    }`);
  };
  ann.seat.line.rate = 4 * megabyte;
  // Six times 20 MB at 4 MB a second take at least 30 s, so files are still under way while the
  // edit is timed.
  await attach('Food', 20, 6);
  await ann.go('Home');
  await measure('an edit reaches others while six files are on their way', 8, async () => {
    await rename(ann.seat);
    await seen(ben);
  });
  const attached = async (count: number): Promise<void> => {
    const files = async (): Promise<number> =>
      (await ben.stored('PAPER_ITEM')).flatMap(({ attachments }) => attachments ?? []).length;
    await expect.poll(files, patience).toBe(count);
  };
  await ben.page.getByText('Garden party').first().click();
  // Waits out the first six, so that the 95 MB have the line to themselves.
  await attached(6);
  ann.seat.line.rate = megabyte;
  // The line alone takes 95 s of the 120 s.
  await measure('95 MB over a line of 1 MB a second', 120, async () => {
    await attach('Music', 95, 1);
    await attached(7);
  });
});
