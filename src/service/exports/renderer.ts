import { localServiceOrigin } from '../../shared/desktop_conf';
import {
  type RendererHooks,
  rendererHooksName,
  type RendererOptions,
  rendererTokenName,
} from '../../shared/protocol/renderer';
import type { BoardKind, Held } from '../core/entity';
import { admitRenderer, endVisit } from '../core/guests';
import type { Accounts } from '../http/accounts';
import type { CallContext } from '../http/call';
import { hashToken } from '../http/secrets';
import { Values } from '../http/values';
import { type PictureFormat, withPage } from './browser';
import { type Printer, serviceHost } from './uploaded_page';

export interface Drawing extends Printer {
  kind: BoardKind;
  id: string;
  format: PictureFormat | 'pdf';
  options: RendererOptions;
  /** Of the renderer who sees the board. */
  token: string;
}

/** The pages have the proportions of A4, at this many pixels to the inch. */
const pixelsPerInch = 300;
const cssPixelsPerInch = 96;

/** Runs with the token of somebody who can read this one board and nothing else, and nothing at all afterwards. */
export async function asRenderer<T>(
  { core, session, push }: Pick<CallContext, 'core' | 'session' | 'push'>,
  accounts: Accounts,
  board: Held<BoardKind>,
  run: (token: string) => Promise<T>,
): Promise<T> {
  const userId = core.environment.newId();
  push(core.change({ userId }, (work) => admitRenderer(work, board, work.require('USER', session.userId))));
  const token = accounts.newToken(userId);
  try {
    return await run(token);
  } finally {
    accounts.revoke(hashToken(token));
    push(core.change({ userId }, endVisit));
  }
}

/** Opens the board in the program's own page, which sets it in order for its picture. */
export function drawBoard(
  { browser, servicePort, kind, id, format, options, token }: Drawing,
  signal: AbortSignal,
): Promise<Buffer> {
  return withPage(browser, { [serviceHost]: servicePort }, signal, async (page) => {
    const source = `if (origin === ${JSON.stringify(localServiceOrigin)}) globalThis.${rendererTokenName} = ${JSON.stringify(token)}`;
    await page.send('Page.addScriptToEvaluateOnNewDocument', { source });
    await page.send('Emulation.setEmulatedMedia', { media: 'screen' });
    await page.open(`${localServiceOrigin}/renderer?entityType=${kind}&entityId=${id}`);
    await page.evaluate(`new Promise((done) => setInterval(() => globalThis.${rendererHooksName} && done(), 20))`);
    const ask = (hook: keyof RendererHooks): Promise<unknown> =>
      page.evaluate(`${rendererHooksName}.${hook}(${JSON.stringify(options)})`);
    const size = new Values(await ask('measure'));
    const [width, height] = [size.number('width'), size.number('height')];
    await page.resize({ width, height });
    await ask('prepare');
    if (format !== 'pdf') return page.takePicture(format);
    return page.print({
      paperWidth: width / pixelsPerInch,
      paperHeight: height / pixelsPerInch,
      scale: cssPixelsPerInch / pixelsPerInch,
      marginTop: 0,
      marginRight: 0,
      marginBottom: 0,
      marginLeft: 0,
      pageRanges: '1',
    });
  });
}
