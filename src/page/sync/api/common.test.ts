/*
 * Runs the API client against a stubbed fetch and a fake clock. A test fills a queue of answers,
 * makes a call through a helper that lets a minute pass, and then checks four records: the results
 * delivered, the requests sent, the events raised on the bus and the alerts shown. These records
 * are shared by the whole file, so they are emptied around each test. The later tables check which
 * address a call asks for and which calls are refused before anything is sent.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import type { ApiResult } from '../service_types';
import { API } from './api';

interface Sent {
  url: string;
  method: string;
  headers: Record<string, string>;
}

/** Answers in the order given; a number is a status without contents, "never" leaves the request open, and "begun" the answer. */
let answers: (number | [status: number, text: string] | 'never' | 'begun')[];
let sent: Sent[];
/**
 * A status of -1 marks an event that came without a response.
 */
let raised: [event: string, status: number][];
const showAlert = vi.fn<(alert: { type: 'error'; text: string }) => void>();
const url = 'https://service.example/api';
/**
 * Listeners are added and removed under this object, so both hooks must use the same one.
 */
const owner = {};

/**
 * Gives a fresh client, whose flag for the generic alert is still unset. Null means signed out; it
 * does not fall back to the default token, as undefined would.
 */
const startClient = (authToken: string | null = 'secret-token'): API =>
  new API({
    url,
    sourceName: 'linux-desktop',
    sourceVersion: '1.2.3',
    agent: 'tests',
    service: { authToken, getClientId: () => 'client-1', showAlert },
  });

/** Resolves with all results that a call gives within a minute. */
async function resultsOf(call: (done: (result: ApiResult) => void) => unknown): Promise<ApiResult[]> {
  // Collects into a list instead of resolving with the first result, so that a second delivery
  // shows up and silence gives an empty list.
  const results: ApiResult[] = [];
  call((result) => results.push(result));
  // The async form also lets promise callbacks run between timers; a pause that is only set once
  // an answer has been handled still elapses within the minute.
  await vi.advanceTimersByTimeAsync(60_000);
  return results;
}

beforeEach(() => {
  vi.useFakeTimers();
  answers = [];
  sent = [];
  raised = [];
  vi.stubGlobal('fetch', (address: string, { method = '', headers }: RequestInit) => {
    sent.push({
      url: address,
      method,
      headers: headers as Record<string, string>,
    });
    // A request that no test planned for stays open, as if the service were silent.
    const answer = answers.shift() ?? 'never';
    if (answer === 'never') return new Promise(() => undefined);
    // The status arrives at once, but nothing ever closes this stream, so reading the body never
    // ends.
    if (answer === 'begun') return Promise.resolve(new Response(new ReadableStream()));
    const [status, text] = typeof answer === 'number' ? [answer, ''] : answer;
    // Zero is no status that a Response accepts; here it stands for fetch failing as it does
    // without a network.
    if (status === 0) return Promise.reject(new TypeError('no connection'));
    // A 204 must have a null body: the constructor throws even for an empty string.
    return Promise.resolve(new Response(text === '' ? null : text, { status }));
  });
  for (const event of ['api/400', 'api/401', 'api/403', 'api/messages/404'] as const)
    Events.on(event, (...[response]) => void raised.push([event, response?.status ?? -1]), owner);
  // Keeps the output quiet and records the calls, which the token test reads.
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});

afterEach(() => {
  Events.off(undefined, undefined, owner);
  // If 'desktop' stayed set, later tests would wait in vain for the generic alert.
  delete conf.runEnv;
  showAlert.mockReset();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const failure = (error: Record<string, unknown>): string => JSON.stringify({ error });

it('asks for messages up to five times, and tells every attempt apart', async () => {
  answers = [503, 0, [200, 'no json'], 200, 503];
  const results = await resultsOf((done) => startClient().getMessages({ start: 0 }, done));
  expect(results).toEqual([{ status: 503, textStatus: 'error', body: {} }]);
  // An id is one UUID for the whole call plus the attempt number, such as "…-3". The last two
  // characters therefore tell attempts apart, and what precedes them must be the same throughout.
  const ids = sent.map(({ headers }) => headers['X-Request-Id']);
  expect(ids.map((id) => id?.slice(-2))).toEqual(['-1', '-2', '-3', '-4', '-5']);
  expect(new Set(ids.map((id) => id?.slice(0, -2))).size).toBe(1);
  // The first attempt carries no X-Attempt header; counting starts to show with the second.
  expect(sent.map(({ headers }) => headers['X-Attempt'])).toEqual([undefined, '2', '3', '4', '5']);
  expect(sent[0]?.url).toMatch(/^https:\/\/service\.example\/api\/v2\/messages\?start=0&t=\d+$/);
});

// Only status 0 and statuses from 500 up are tried again. The shared error handling raises nothing
// for a 404, so the event expected here is one that belongs to fetching messages.
it.each([404, 429])('does not repeat a fetch that was refused with %i', async (status) => {
  answers = [status];
  expect(await resultsOf((done) => startClient().getMessages({ start: 1 }, done))).toHaveLength(1);
  expect(sent).toHaveLength(1);
  expect(raised).toEqual(status === 404 ? [['api/messages/404', 404]] : []);
});

it('repeats a change only when it may be made twice', async () => {
  answers = [0];
  const options = { type: 'POST', url: `${url}/x`, data: '{}' };
  // A POST that got no answer may still have been carried out, so without allowRetries the first
  // failure is final.
  expect(await resultsOf((done) => startClient().betterRequest({ ...options, done }))).toMatchObject([{ status: 0 }]);
  expect(sent).toHaveLength(1);
  // With leave to repeat, the 0 is followed by a pause of two seconds and then the 204, whose
  // missing contents become an empty record.
  answers = [0, 204];
  const results = await resultsOf((done) => startClient().betterRequest({ ...options, allowRetries: true, done }));
  expect(results).toMatchObject([{ status: 204, body: {} }]);
});

it.each([
  ['while it runs', ['never' as const], 0],
  ['between two attempts', [503, 200], 1000],
])('delivers one result when a call is aborted %s', async (_when, given, abortAfterMs) => {
  // Copied, because the stub takes entries off the list.
  answers = [...given];
  const results = await resultsOf((done) => {
    const handle = startClient().getMessages({ start: 1 }, done);
    // At 0 ms the request is still open. At 1000 ms the 503 has come and the pause of 2000 ms is
    // half over, so the abort must also cancel the waiting attempt; otherwise the 200 would be
    // fetched.
    setTimeout(() => handle.abort(), abortAfterMs);
    // The second abort finds the call already ended and must not deliver again.
    setTimeout(() => handle.abort(), abortAfterMs + 1);
  });
  expect(results).toEqual([{ status: 0, textStatus: 'abort', body: null, aborted: true }]);
  expect(sent).toHaveLength(1);
});

it('gives up after thirty seconds', async () => {
  // No answer is queued, so the request stays open until the default limit. This call is tried
  // once: five attempts with their pauses would take 5 × 30 + 4 × 2 = 158 seconds and give nothing
  // within the minute.
  const results = await resultsOf((done) => startClient().getPulse(done));
  expect(results).toEqual([{ status: 0, textStatus: 'error' }]);
});

it.each<[string, boolean, (client: API, done: (result: ApiResult) => void) => unknown]>([
  ['everything', true, (c, done) => c.init({}, done)],
  ['a whole board', true, (c, done) => c.getEntity({ entityType: 'PAPER', entityId: 'a' }, done)],
  ['the tasks of everybody', true, (c, done) => c.getAllTasks({ assignedAnybody: true }, done)],
  ['a task', false, (c, done) => c.getEntity({ entityType: 'TASK', entityId: 'a' }, done)],
  ['what was missed', false, (c, done) => c.getMessages({ start: 1 }, done)],
])('waits for the rest of an answer only where that is long: %s', async (_, isLong, call) => {
  // The first answer never finishes. A long call keeps waiting for it and has no result after a
  // minute; the others give up on it, and the 204 is there for a repeat.
  answers = ['begun', 204];
  const results = await resultsOf((done) => call(startClient(), done));
  expect(results).toHaveLength(isLong ? 0 : 1);
});

it('keeps the token out of the log, and leaves the header away when nobody is signed in', async () => {
  answers = [204, 204];
  await resultsOf((done) => startClient().getPulse(done));
  expect(sent[0]?.headers).toMatchObject({ 'X-Auth-Token': 'secret-token', 'X-Client-Id': 'client-1' });
  expect(JSON.stringify(vi.mocked(console.log).mock.calls)).toContain('<REDACTED>');
  expect(JSON.stringify(vi.mocked(console.log).mock.calls)).not.toContain('secret-token');
  await resultsOf((done) => startClient(null).getPulse(done));
  expect(sent[1]?.headers).not.toHaveProperty('X-Auth-Token');
});

/**
 * A row without raises or alert expects that no event or no alert comes.
 */
interface Reaction {
  name: string;
  answer: [number, string];
  path?: string;
  skip?: boolean;
  raises?: string;
  alert?: string;
}
const tooLarge = (uploadByteLimit: number): [number, string] => [
  400,
  failure({ code: 'FILESIZE_TOO_LARGE', uploadByteLimit }),
];

// The rows follow the order of rules in defaultResponseHandling, where the first match wins: a 401
// is checked before the caller's wish to be left alone. The sign-out is recognised by its full
// address, so a 400 from '/logout' falls through to the generic alert, while '/v2/import/logout'
// still raises the event. Limits are divided by 1024 × 1024 without rounding, which gives 10 and
// 1.125.
it.each<Reaction>([
  { name: 'tells of a 401 although the caller shows its own errors', answer: [401, ''], skip: true, raises: 'api/401' },
  { name: 'leaves a 400 to a caller that shows its own errors', answer: [400, ''], skip: true },
  { name: 'leaves errors of the note service to their caller', answer: [400, failure({ service: 'EVERNOTE' })] },
  { name: 'tells of a 400', answer: [400, failure({ code: 'CLIENT_NOT_REGISTERED' })], raises: 'api/400' },
  { name: 'reloads nothing for a sign-out that fails', answer: [400, ''], path: '/logout', alert: 'Unable to connect' },
  { name: 'tells of a 400 of another sign-out', answer: [400, ''], path: '/v2/import/logout', raises: 'api/400' },
  { name: 'tells of a 403', answer: [403, ''], raises: 'api/403' },
  { name: 'shows how large a file may be', answer: tooLarge(10 * 1024 * 1024), alert: 'maximum filesize is 10MB' },
  { name: 'shows the whole fraction of the limit', answer: tooLarge(1.125 * 1024 * 1024), alert: 'is 1.125MB' },
  { name: 'shows that the service fails', answer: [500, ''], alert: 'Unable to connect to Zuvo.' },
  { name: 'says nothing of what is not there', answer: [404, ''] },
])('$name', async ({ answer, path = '/v2/x', skip = false, raises, alert }) => {
  answers = [answer];
  const options = { type: 'POST', url: url + path, skipDefaultErrorHandling: skip };
  const [result] = await resultsOf((done) => startClient().request({ ...options, done }));
  expect(result).toMatchObject({ status: answer[0], textStatus: 'error' });
  expect(raised.map(([event]) => event)).toEqual(raises ? [raises] : []);
  const shown = showAlert.mock.calls.map(([{ text }]) => text).join();
  // Without an expected alert, the joined text must be empty.
  expect(alert ? shown.includes(alert) : !shown).toBe(true);
});

it('shows that the service fails once for each client, and never on the desktop', async () => {
  answers = [500, 502, 500];
  const client = startClient();
  await resultsOf((done) => client.getPulse(done));
  await resultsOf((done) => client.getPulse(done));
  expect(showAlert).toHaveBeenCalledOnce();
  // The next client has not shown its alert yet, so its silence can only come from this setting.
  conf.runEnv = 'desktop';
  await resultsOf((done) => startClient().getPulse(done));
  expect(showAlert).toHaveBeenCalledOnce();
});

it('signs nobody out for a request of somebody who was signed in before', async () => {
  // One call takes the simple path and one the retrying path; each notes the token for itself when
  // it starts.
  for (const name of ['getPulse', 'getMessages'] as const) {
    answers = [401];
    const client = startClient('former');
    // Not awaited yet: the request goes out with the former token at once, and the answer is
    // handled only after the token below has changed.
    const results = resultsOf((done) =>
      name === 'getPulse' ? client.getPulse(done) : client.getMessages({ start: 0 }, done),
    );
    Object.assign(client.service, { authToken: 'present' });
    expect(await results).toMatchObject([{ status: 401 }]);
  }
  expect(raised).toEqual([]);
});

it('answers the caller although a listener of the bus fails', () => {
  const client = startClient();
  vi.spyOn(client, 'defaultResponseHandling').mockImplementation(() => {
    throw new Error('listener');
  });
  const done = vi.fn<(result: ApiResult) => void>();
  const request = client.getPulse(done);
  // Aborting finishes the call in the same turn, so the listener's error comes out of abort
  // itself, after the callback has been served.
  expect(() => request.abort()).toThrow('listener');
  expect(done).toHaveBeenCalledOnce();
});

const parents = {
  board: { type: 'PROJECT', id: 'p1' },
  map: { type: 'PAPER', id: 'm1' },
  planner: { type: 'PLANNER', id: null },
} as const;

it.each<[string, (client: API) => unknown, string]>([
  [
    'tasks of a board',
    (c) => c.searchTasks(parents.board, 'a b', 1),
    '/v2/tasks/search?query=a+b&start=1&projectId=p1',
  ],
  [
    'tasks everywhere',
    (c) => c.searchEntity('TASK', null, 'a', 1),
    '/v2/tasks/search?query=a&start=1&includeTasksWithoutProjects=true',
  ],
  [
    'tasks from the planner',
    (c) => c.searchTasks(parents.planner, 'a', 1),
    '/v2/tasks/search?query=a&start=1&includeTasksWithoutProjects=true&plannerTasks=true',
  ],
  [
    'branches on a task board',
    (c) => c.searchPaperItems(parents.board, 'a', 51),
    '/v2/paper-items/search?query=a&start=51',
  ],
  [
    'branches of a map',
    (c) => c.searchPaperItems(parents.map, 'a', 1),
    '/v2/paper-items/search?query=a&start=1&paperId=m1',
  ],
  [
    'thumbnails of the first list',
    (c) => c.getEntityAttachmentThumbnailUrls({ taskIds: ['1'], paperItemIds: ['2'], extraSizes: ['mediumUrl'] }),
    '/v2/tasks/thumbnail-urls?taskIds[]=1&extraSizes[]=mediumUrl',
  ],
  [
    'an id with a slash',
    (c) => c.getEntity({ entityType: 'USER_TASK_DATA', entityId: 'a/b' }),
    '/v2/user-task-datas/a%2Fb?',
  ],
  [
    'a file of an export',
    (c) => c.getDownloadLocation({ entityType: 'EXPORT_JOB', entityId: 'j', attachmentId: 'i' }),
    '/v2/export-jobs/j/attachments/i/url?extraSizes=',
  ],
  [
    'replies to nothing',
    (c) => c.getDiscussionMessages({ discussionId: 'd', replyDiscussionMessageId: null, createdByUserIds: ['u'] }),
    '/v2/discussions/d/discussion-messages?replyDiscussionMessageId=&createdByUserIds[]=u',
  ],
  [
    'public boards',
    (c) => c.checkForPublicVisibility({ entityType: 'PROJECT_BOARD', entityId: 'b' }),
    '/public/project-boards/b/public-visibility?',
  ],
  [
    'pictures, which may come from the cache',
    (c) => c.getImage({ id: 'i', entityType: 'TASK', entityId: 't' }),
    '/v2/images?id=i&entityType=TASK&entityId=t',
  ],
])('asks for %s', (_what, ask, expected) => {
  ask(startClient());
  // The request is sent in the same turn as the call, so there is nothing to wait for.
  const [path = '', query = ''] = (sent[0]?.url ?? '').slice(url.length).split('?');
  // Decoding makes list brackets readable, and the time stamp, added last, is cut off:
  // "taskIds%5B%5D=1&t=5" becomes "taskIds[]=1". The path is left encoded, so that an escaped
  // slash stays visible. A query of only the stamp leaves a bare question mark.
  const asked = `${path}?${decodeURIComponent(query)}`.replace(/&?t=\d+$/, '');
  expect(asked).toBe(expected);
});

it.each<[string, (client: API) => unknown]>([
  ['PAPER search not implemented', (c) => c.searchEntity('PAPER', null, 'a', 1)],
  ['entityType=VIDEO_MEETING not registered', (c) => c.getEntity({ entityType: 'VIDEO_MEETING', entityId: 'a' })],
  ['must be provided', (c) => c.getEntityAttachmentThumbnailUrls({})],
])('refuses to ask what no route serves: %s', (message, ask) => {
  // The refusal is thrown to the caller directly, not delivered as a result.
  expect(() => ask(startClient())).toThrow(message);
  expect(sent).toEqual([]);
});
