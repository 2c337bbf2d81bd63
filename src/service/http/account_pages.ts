import type { IncomingMessage } from 'node:http';
import qrcode from 'qrcode-generator';
import { minuteMs } from '../../shared/days';
import { escapeHtml } from '../../shared/html_text';
import { servicePrefixes } from '../../shared/protocol/routes';
import type { Core } from '../core/core';
import type { Entity } from '../core/entity';
import { Refusal } from '../core/refusal';
import { leaveTeam, teamMembers } from '../core/team';
import type { Delivery, Work } from '../core/work';
import type { Account, Accounts } from './accounts';
import { Page } from './answers';
import { readBody } from './body';
import { type Settings, siteOf } from './call';
import { pageHtml } from './html';
import { hashToken, newAppSecret, newRecoveryCodes, stepOfCode } from './secrets';

const root = servicePrefixes.account;
const cookieName = 'account-session';
const sessionMs = 30 * minuteMs;

interface Visitor {
  email: string;
  account: Account;
}

const form = (action: string, fields: string, button: string): string =>
  `<form method="post" action="${root}/${action}"><p>${fields} <button>${button}</button></p></form>`;
/** One line of a list, with what can be done to it. */
const row = (action: string, fields: string, name: string, button: string): string =>
  `<form class="plain" method="post" action="${root}/${action}">
    <p>${fields}<b>${name}</b> <button aria-label="${button}: ${name}">${button}</button></p></form>`;
const codeField =
  '<input name="code" aria-label="Code" inputmode="numeric" autocomplete="one-time-code" placeholder="123456" required>';
const passwordField =
  '<input name="password" aria-label="Password" type="password" autocomplete="current-password" placeholder="Password" required>';

const idField = (id: string): string => `<input type="hidden" name="userId" value="${escapeHtml(id)}">`;

/** For whoever has joined a team, and for its owner. */
function teamPart(work: Work, userId: string): string {
  const owner = work.find('USER', work.find('USER', userId)?.teamOwner);
  if (!owner) return '';
  const isOwner = owner._id === userId;
  const member = ({ _id, fullname }: Entity<'USER'>): string =>
    row('team/remove', idField(_id), escapeHtml(fullname), 'Remove');
  return isOwner
    ? `<p>These people share your team pulse:</p>${teamMembers(work, userId).map(member).join('')}`
    : `<p>You share a team pulse:</p>${row('team/leave', '', `The team of ${escapeHtml(owner.fullname)}`, 'Leave')}`;
}

/** There is no way back into a team. Nothing when the visitor can take that person out of none. */
function teamQuestion(work: Work, visitorId: string, leavingId: string): Page | undefined {
  const leaving = work.find('USER', leavingId);
  const ownerId = leaving?.teamOwner;
  if (!ownerId || ownerId === leavingId || ![ownerId, leavingId].includes(visitorId)) return undefined;
  const isOwn = leavingId === visitorId;
  const title = isOwn ? 'Leave the team?' : `Remove ${leaving.fullname} from your team?`;
  const [action, button] = isOwn ? ['team/leave', 'Leave'] : ['team/remove', 'Remove'];
  const text = isOwn ? 'You get your own pulse back, and' : 'They get their own pulse back, and';
  const fields = `${idField(leavingId)}<input type="hidden" name="sure" value="yes">`;
  return new Page(
    pageHtml(
      title,
      `<p>${text} can’t join the team again.</p>${form(action, fields, button)}<p><a href="${root}/">Cancel</a></p>`,
    ),
  );
}

const overviewPage = ({ email, account }: Visitor, team: string, error: string): Page =>
  new Page(
    pageHtml(
      'Your account',
      `<p>Signed in as <b>${escapeHtml(email)}</b>.</p>
       <p>The authenticator app is <b>${account.appSecret ? 'on' : 'off'}</b>.</p>
       ${error && `<p class="error" role="alert">${escapeHtml(error)}</p>`}
       ${account.appSecret ? form('app/off', passwordField, 'Turn off') : form('app/start', passwordField, 'Turn on')}
       ${team}`,
    ),
    { status: error ? 422 : 200 },
  );

/** What the program links to, and a service of one's own has not. */
const lacking: ReadonlyMap<string, readonly [title: string, text: string]> = new Map([
  [
    '/notifications',
    [
      'Notifications',
      'This service sends no mail, so there is nothing to set here. All notifications stand under the bell in Zuvo.',
    ],
  ],
  [
    '/request-demo',
    [
      'Request a demo',
      'This is a service of your own, so there is nobody to ask for a demo. The templates under "New" show what Zuvo can do.',
    ],
  ],
]);

function enrolment({ email }: Visitor, secret: string, error = ''): Page {
  const code = qrcode(0, 'M');
  code.addData(`otpauth://totp/Zuvo:${encodeURIComponent(email)}?secret=${secret}&issuer=Zuvo`);
  code.make();
  return new Page(
    pageHtml(
      'Turn on the authenticator app',
      `<p>Scan this image with your app, or type in the key, and enter the code that the app shows.</p>
       <img alt="" src="${code.createDataURL(5, 8)}"><p><code>${secret.replaceAll(/(.{4})/g, '$1 ').trim()}</code></p>
       ${error && `<p class="error" role="alert">${escapeHtml(error)}</p>`}${form('app/confirm', codeField, 'Confirm')}`,
    ),
    { status: error ? 422 : 200 },
  );
}

const recoveryPage = (codes: readonly string[]): Page =>
  new Page(
    pageHtml(
      'Keep your recovery codes',
      `<p>The authenticator app is on. Each of these codes signs you in once without it. They are not shown again.</p>
       <p>${codes.map((code) => `<code>${code}</code>`).join('<br>')}</p><p><a href="${root}/">Done</a></p>`,
    ),
  );

/** The account site: people come with a one-time token, turn the authenticator app on or off, and leave their team. */
export function accountPages(
  core: Core,
  accounts: Accounts,
  settings: Settings,
  push: (deliveries: readonly Delivery[]) => void,
): (request: IncomingMessage, url: URL, left: AbortSignal) => Promise<Page> {
  /** Secrets that are shown but not yet confirmed, by user. */
  const pending = new Map<string, string>();

  function visitorOf(request: IncomingMessage): Visitor | undefined {
    const token = new RegExp(`(?:^|; )${cookieName}=([\\w-]+)`).exec(request.headers.cookie ?? '')?.[1];
    const userId = token && accounts.visitOf(token)?.userId;
    const email = userId && core.work({ userId }).find('USER', userId)?.email;
    const account = email ? accounts.find(email) : undefined;
    return email && account ? { email, account } : undefined;
  }

  const overview = (visitor: Visitor, error = ''): Page => {
    const { userId } = visitor.account;
    return overviewPage(visitor, teamPart(core.work({ userId }), userId), error);
  };

  function enter(request: IncomingMessage, url: URL): Page {
    const token = accounts.beginVisit(url.searchParams.get('token') ?? '', sessionMs);
    if (!token) return signInAgain();
    const wanted = url.searchParams.get('continue') ?? '/';
    const place = /^\/[\w/-]*$/.test(wanted) && !wanted.startsWith('//') ? wanted : '/';
    const secure = siteOf(request, settings).startsWith('https:') ? '; Secure' : '';
    return new Page('', {
      status: 303,
      headers: {
        Location: `${root}${place}`,
        'Set-Cookie': `${cookieName}=${token}; HttpOnly; SameSite=Lax; Path=${root}; Max-Age=${sessionMs / 1000}${secure}`,
      },
    });
  }

  async function post(path: string, visitor: Visitor, request: IncomingMessage, left: AbortSignal): Promise<Page> {
    const fields = new URLSearchParams((await readBody(request, 10_000)).toString());
    const { email, account } = visitor;
    const { userId } = account;
    const passwordFault = async (): Promise<string> => {
      try {
        // Whoever is here has signed in before: strangers who guess at the address are not in the way.
        const name = `${email} here`;
        const isRight = await accounts.tryPassword(name, fields.get('password') ?? '', account.password, left, userId);
        return isRight ? '' : 'The password is wrong.';
      } catch (error) {
        if (error instanceof Refusal)
          return 'Too many passwords are being tried right now. Please try again in a few seconds.';
        throw error;
      }
    };
    if (path === '/app/start') {
      const fault = await passwordFault();
      if (fault) return overview(visitor, fault);
      const secret = newAppSecret();
      pending.set(userId, secret);
      return enrolment(visitor, secret);
    }
    if (path === '/app/confirm') {
      const secret = pending.get(userId);
      if (!secret) return overview(visitor);
      const step = stepOfCode(secret, (fields.get('code') ?? '').replaceAll(/\s/g, ''), Date.now());
      if (!step) return enrolment(visitor, secret, 'This code is wrong or too old.');
      pending.delete(userId);
      const codes = newRecoveryCodes();
      accounts.save(email, { ...account, appSecret: secret, lastAppStep: step, recoveryCodes: codes.map(hashToken) });
      return recoveryPage(codes);
    }
    if (path === '/app/off') {
      const fault = await passwordFault();
      if (fault) return overview(visitor, fault);
      const { userId: id, password, marketingEmails } = account;
      accounts.save(email, { userId: id, password, marketingEmails });
      return overview({ email, account: { userId: id, password, marketingEmails } });
    }
    if (path === '/team/leave' || path === '/team/remove') {
      const leavingId = path === '/team/leave' ? userId : (fields.get('userId') ?? '');
      const question = fields.has('sure') ? undefined : teamQuestion(core.work({ userId }), userId, leavingId);
      if (question) return question;
      push(core.change({ userId }, (work) => leaveTeam(work, leavingId)));
      return overview(visitor);
    }
    throw new Refusal(404, 'NOT_FOUND');
  }

  return async (request, url, left) => {
    const path = url.pathname.slice(root.length);
    if (path === '/auth-one-time') return enter(request, url);
    const [title, text] = lacking.get(path) ?? [];
    if (title) return new Page(pageHtml(title, `<p>${text}</p>`));
    const visitor = visitorOf(request);
    if (!visitor) return signInAgain();
    if (request.method !== 'POST') return overview(visitor);
    // Only the site itself may press its buttons; browsers name the origin with every post.
    if (request.headers.origin !== siteOf(request, settings)) throw new Refusal(403, 'WRONG_ORIGIN');
    return post(path, visitor, request, left);
  };
}

const signInAgain = (): Page =>
  new Page(
    pageHtml('Please open this page again', '<p>This link has been used or is too old. Open it again in Zuvo.</p>'),
    {
      status: 401,
    },
  );

/** Read by whoever runs the service as well as by those who only use it. */
export const forgottenPasswordPage = new Page(
  pageHtml(
    'Forgotten password',
    `<p>This service sends no mail. Whoever runs it sets a new password for you, with the service stopped. If Zuvo
       runs on your own computer alone, that is you.</p>
       <ol><li>Close Zuvo, or stop the service.</li>
       <li>In a terminal, go to the folder from which you start it, and run this with the folder of the service’s data
       and your address:
       <p><code>npm run service -- --data FOLDER --set-password you@example.org</code></p></li>
       <li>Type the new password, start Zuvo or the service again, and log in. All your data are still there.</li></ol>
       <p>“Your data and backups” in the folder “docs” tells where the data lie.</p>`,
  ),
);
