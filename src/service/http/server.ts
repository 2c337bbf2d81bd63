import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { faultOf } from '../../shared/data_faults';
import { hourMs, minuteMs } from '../../shared/days';
import { maxHeaderSize } from '../../shared/protocol/limits';
import { type RouteName, servicePrefixes } from '../../shared/protocol/routes';
import type { Core, Session } from '../core/core';
import { denied, Refusal } from '../core/refusal';
import { isGuest } from '../core/sight';
import type { Delivery } from '../core/work';
import { endWriting } from '../core/writing';
import { drawnExportHandlers } from '../exports/drawn';
import { exportHandlers } from '../exports/handlers';
import { FileStore } from '../files/file_store';
import { fileHandlers, serveFiles } from '../files/handlers';
import { readHandlers } from '../reads/handlers';
import { sharingHandlers } from '../sharing/handlers';
import { serveApplication } from '../web/application';
import { webappPage } from '../web/site';
import { Accounts } from './accounts';
import { accountPages, forgottenPasswordPage } from './account_pages';
import { send, sendAnswer, sendError } from './answers';
import { authHandlers } from './auth_handlers';
import { parseJson, readBody } from './body';
import { applyingInTurns } from './batches';
import { type Call, type Handler, type Handlers, type Settings, siteOf } from './call';
import { findRoute } from './router';
import { Streams } from './streams';
import { syncHandlers } from './sync_handlers';
import { parseQuery, Values } from './values';

/** Calls for which nobody has to be signed in. */
const open: ReadonlySet<RouteName> = new Set([
  'status',
  'getServerTime',
  'realtime',
  'login',
  'signup',
  'twoFactorAuth',
  'twoFactorAuthRecovery',
  'resendTwoFactorAuthCode',
  'nativeLogin',
  'nativeSignup',
  'checkForPublicVisibility',
  'visitPublicBoard',
  'logout',
]);

/** What else the guest of a public board may call: all that it takes to show the board. */
const forGuests: ReadonlySet<RouteName> = new Set([
  'register',
  'init',
  'sync',
  'getMessages',
  'getEntity',
  'getBanners',
  'getAllTasks',
  'getTasksByIds',
  'getBranchesOfTasks',
  'getArchivedTasks',
  'getProjectStats',
  'getTaskFeedItems',
  'getNotifications',
  'searchTasks',
  'searchPaperItems',
  'searchProjectBoardItems',
  'getTaskThumbnailUrls',
  'getPaperItemThumbnailUrls',
  'getDownloadLocation',
  'getImage',
  'updateUserName',
  'authenticatePublicBoard',
]);

/** Nobody needs more to sign in. */
const maxStrangersBytes = 64 * 1024;
const maxGuestsBytes = 1024 * 1024;

/** This machine by its number or by a name that leads nowhere else. */
const localHost = /^(?:127\.\d+\.\d+\.\d+|\[::1\]|(?:[\w-]+\.)*localhost)(?::\d+)?$/;

const allowedHeaders = [
  'X-Client-Id',
  'X-Source',
  'X-Source-Version',
  'X-Agent',
  'X-Request-Id',
  'X-Auth-Token',
  'X-Attempt',
  'Content-Type',
  'Last-Event-ID',
].join(', ');

export interface ServiceOptions {
  core: Core;
  settings: Settings;
  /** One line for each thing that went wrong; never with contents. */
  log: (line: string) => void;
  /** What clients have logged. */
  writeClientLog: (text: string) => void;
  /** After so many milliseconds others are let in, between two messages of a batch. */
  shareMs?: number;
}

export interface Service {
  server: Server;
  push: (deliveries: readonly Delivery[]) => void;
  /** Tells what follows from the time alone, and from people having gone. Called every few seconds. */
  tick: () => Promise<void>;
  close(): void;
}

const header = (request: IncomingMessage, name: string): string | undefined => {
  const value = request.headers[name];
  return typeof value === 'string' && value !== '' ? value : undefined;
};

export function createService({ core, settings, log, writeClientLog, shareMs = 50 }: ServiceOptions): Service {
  const accounts = new Accounts(core);
  const streams = new Streams(core);
  const files = new FileStore(core, settings.uploads);
  const serveFile = serveFiles(files);
  const handlers: Handlers = {
    ...syncHandlers(accounts, streams, writeClientLog),
    sync: applyingInTurns(shareMs),
    ...authHandlers(accounts, streams),
    ...readHandlers,
    ...fileHandlers(files),
    ...exportHandlers(files),
    ...drawnExportHandlers(files, accounts),
    ...sharingHandlers(accounts, streams),
  };
  const push = (deliveries: readonly Delivery[]): void => streams.push(deliveries);
  const servePage = accountPages(core, accounts, settings, push);

  function allowPage(request: IncomingMessage, response: ServerResponse): void {
    // A picture that was kept without the permission would not open in a drawing later.
    response.setHeader('Vary', 'Origin');
    if (request.headers.origin === settings.origin) {
      response.setHeader('Access-Control-Allow-Origin', settings.origin);
    }
  }

  function sessionOf(request: IncomingMessage, name: RouteName): Session {
    const token = header(request, 'x-auth-token');
    const session = accounts.sessionOf(token);
    if (!session && !open.has(name)) {
      throw new Refusal(401, accounts.hasEnded(token) ? 'SIGN_IN_ENDED' : 'AUTHENTICATION_REQUIRED');
    }
    return { userId: '', ...session, clientId: header(request, 'x-client-id')?.slice(0, 64) };
  }

  /**
   * Any page in a browser on this machine can send requests here, and even read the answers where its name is made to
   * lead to this address. Browsers tell both names; other programs have no need to pretend.
   */
  function refuseOtherPages(request: IncomingMessage): void {
    const { host = '', origin } = request.headers;
    const site = siteOf(request, settings);
    if (!localHost.test(host) && site !== settings.address) throw new Refusal(403, 'WRONG_HOST');
    const isOwn = origin === undefined || origin === settings.origin || origin === site;
    if (request.method === 'POST' && !isOwn) throw new Refusal(403, 'WRONG_ORIGIN');
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    allowPage(request, response);
    refuseOtherPages(request);
    if (request.method === 'OPTIONS') {
      response.setHeader('Access-Control-Allow-Headers', allowedHeaders);
      response.setHeader('Access-Control-Allow-Methods', 'GET, POST');
      response.setHeader('Access-Control-Max-Age', '7200');
      send(response, 204);
      return;
    }
    const { url: address = '/' } = request;
    if (!URL.canParse(address, 'http://service')) throw new Refusal(404, 'NOT_FOUND');
    const url = new URL(address, 'http://service');
    const match = findRoute(request.method ?? '', url.pathname);
    const leaving = new AbortController();
    response.once('close', () => leaving.abort());
    const { signal: left } = leaving;
    if (!match) {
      if (await serveFile(request, response, url)) return;
      if (url.pathname.startsWith(`${servicePrefixes.account}/`))
        await sendAnswer(response, await servePage(request, url, left));
      else if (url.pathname === `${servicePrefixes.auth}/forgotten-password`) {
        await sendAnswer(response, forgottenPasswordPage);
      } else if (url.pathname.startsWith(`${servicePrefixes.webapp}/`)) {
        await sendAnswer(response, webappPage(core, url));
      } else if (!serveApplication(settings, request, response, url)) sendError(response, 404, { code: 'NOT_FOUND' });
      return;
    }
    const { name, params } = match;
    const handler = handlers[name] as Handler | undefined;
    const session = sessionOf(request, name);
    if (!handler) throw new Refusal(501, 'NOT_AVAILABLE');
    const isOfGuest = isGuest(core.work(session).find('USER', session.userId));
    if (isOfGuest && !open.has(name) && !forGuests.has(name)) throw denied();
    const maxBytes = session.userId === '' ? maxStrangersBytes : isOfGuest ? maxGuestsBytes : undefined;
    const values = new Values(
      request.method === 'GET' ? parseQuery(url.searchParams) : parseJson(await readBody(request, maxBytes)),
    );
    const call = { core, settings, session, params, values, request, response, left, push } as Call;
    await sendAnswer(response, await handler(call));
  }

  const server = createServer({ maxHeaderSize }, (request, response) => {
    // Only a file that has its place may take longer.
    const late = setTimeout(() => request.complete || files.isReceiving(request) || request.destroy(), minuteMs);
    request.once('close', () => clearTimeout(late));
    answer(request, response).catch((error: unknown) => {
      const path = (request.url ?? '').split('?')[0] ?? '';
      const name = findRoute(request.method ?? '', path)?.name;
      const place = `${request.method} ${name ?? 'unknown path'}`;
      if (error instanceof Refusal) {
        // A client sends a batch again for ever unless it is told that the batch itself is wrong.
        const isHopeless = name === 'sync' && (error.status === 413 || error.status === 422);
        const status = isHopeless ? 400 : error.status;
        log(`${place}: ${status} ${error.error.code}`);
        sendError(response, status, error.error);
      } else if (request.destroyed && !request.complete) {
        log(`${place}: broken off`);
      } else {
        core.environment.report(place, error);
        sendError(response, 500, { code: faultOf(error, '').kind === 'full' ? 'DISK_FULL' : 'UNKNOWN_ERROR' });
      }
      // The rest of the body is read and dropped: a connection closed with unread bytes loses the answer.
      request.resume();
    });
  });
  // The largest file over a slow line: 100 MB at a quarter of a megabit a second.
  server.requestTimeout = hourMs;
  server.headersTimeout = minuteMs;
  // A client whose line has died meanwhile would ask again over a connection from before.
  server.keepAliveTimeout = 5000;
  server.on('clientError', (_, socket) => {
    if (socket.writable) socket.end('HTTP/1.1 400 \r\nConnection: close\r\n\r\n');
  });
  return {
    server,
    push,
    tick: async () => {
      for (const parts of [endWriting(core, streams.has), core.tick()]) {
        for (const deliveries of parts) {
          push(deliveries);
          await nextTurn();
        }
      }
    },
    close: () => {
      streams.close();
      server.close();
      server.closeAllConnections();
    },
  };
}
