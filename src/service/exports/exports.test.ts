import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Json, startTestService, type TestClient, type TestService } from '../test_service';

let service: TestService;
let ann: TestClient;

beforeEach(async () => {
  service = await startTestService();
  ann = await service.signUp('ann');
});
afterEach(() => service.close());

const jobItems = async (): Promise<Json[]> => {
  const { body } = await ann.get('/api/v2/export-jobs');
  return (body['exportJobs'] as { items: Json[] }[]).flatMap(({ items }) => items);
};

test('a task board becomes a file that no spreadsheet runs', async () => {
  const projectId = await ann.createBoard('My: Board');
  await ann.createTask({
    name: '=HYPERLINK("http://evil.example")',
    notes: 'one\ntwo',
    projectId,
    subtasks: [{ _id: 'a', name: 'Dig', status: 'NOT_STARTED', listPosition: 0 }],
  });
  const options = { projectId, includeSubtasks: true, removeNotesNewlines: true };
  const { exportJobId } = (await ann.post('/api/v2/export/csv', options)).body;
  const [item] = await jobItems();
  expect(item).toMatchObject({ status: 'COMPLETED', result: { fileName: 'My  Board.csv' } });
  const way = `/api/v2/export-jobs/${String(exportJobId)}/attachments/${String(item?.['exportJobItemId'])}/url`;
  const { pathname, search } = new URL(String((await ann.get(way)).body['url']));
  const text = await (await fetch(service.url + pathname + search)).text();
  expect(text.split('\r\n').slice(1, 3)).toEqual([
    expect.stringContaining(`"'=HYPERLINK(""http://evil.example"")",one two,NOT_STARTED,0%`),
    ',- Dig,,NOT_STARTED'.replace(',-', ",'-"),
  ]);
});

test.for([
  ['pdf', { pdfFileName: 'a.pdf' }],
  ['doc', { filename: 'a.doc' }],
] as const)('an export to %s ends as a failed job, which the panel shows', async ([kind, request]) => {
  expect((await ann.post(`/api/v2/export/${kind}`, request)).status).toBe(200);
  expect(await jobItems()).toMatchObject([{ status: 'COMPLETED', error: {}, data: request }]);
});

test.for([
  ['GET', '/api/v2/unsplash/search?searchTerm=x', 403, { error: expect.any(String) }],
  ['GET', '/api/v2/import/tavorell-cloud/mindmaps', 422, { error: { reasonCode: 'LOGIN_REQUIRED' } }],
  ['POST', '/evernote/check-evernote-mapping/x', 422, { error: { service: 'EVERNOTE' } }],
  ['GET', '/google/get-google-contacts', 200, { contacts: [] }],
  ['POST', '/api/v2/zoom-meetings', 501, { error: { code: 'NOT_AVAILABLE' } }],
  ['POST', '/auth/native/google/login', 501, { error: { code: 'UNKNOWN_ERROR' } }],
] as const)('%s %s, which needs an outside service, is answered with %i', async ([method, path, status, body]) => {
  expect(await (method === 'GET' ? ann.get(path) : ann.post(path, {}))).toMatchObject({ status, body });
});
