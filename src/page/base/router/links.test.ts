import { expect, it } from 'vitest';
import { findLinkTarget, type LinkTarget } from './links';

const id = '0a6f2c1e-5b7d-4f3a-9c8e-1d2b3a4c5d6e';
const bases = {
  page: 'http://halvoran.localhost',
  share: 'http://127.0.0.1:4100/app',
  webapp: 'https://app.zuvo.example/app',
  account: 'https://app.zuvo.example/account',
};

const cases: [link: string, target: LinkTarget][] = [
  ['https://app.zuvo.example/app/tasks/42', { kind: 'internal', path: '/tasks/42' }],
  ['http://app.zuvo.example/app/whiteboards', { kind: 'internal', path: '/whiteboards' }],
  [`http://127.0.0.1:4100/app/branches/${id}`, { kind: 'internal', path: `/branches/${id}` }],
  ['http://127.0.0.1:4100/app/folders/7', { kind: 'internal', path: '/folders/7' }],
  // The service has had another port, at which something else may answer today.
  [`http://127.0.0.1:3000/app/tasks/${id}/notes`, { kind: 'internal', path: `/tasks/${id}/notes` }],
  ['http://127.0.0.1:3000/app/tasks/42', { kind: 'outside', url: 'http://127.0.0.1:3000/app/tasks/42' }],
  ['http://127.0.0.1:3000//a%20b', { kind: 'outside', url: 'http://127.0.0.1:3000//a%20b' }],
  ['http://halvoran.localhost/mindmaps/7?x=1', { kind: 'internal', path: '/mindmaps/7?x=1' }],
  ['https://app.zuvo.example/app/settings', { kind: 'outside', url: 'https://app.zuvo.example/app/settings' }],
  ['http://halvoran.localhost/settings', { kind: 'outside', url: 'http://127.0.0.1:4100/app/settings' }],
  ['https://app.zuvo.example/account/billing?a=b', { kind: 'account', path: '/billing?a=b' }],
  ['file:///tasks/1', { kind: 'outside', url: 'http://127.0.0.1:4100/app/tasks/1' }],
  ['mailto:ann@example.org', { kind: 'outside', url: 'mailto:ann@example.org' }],
  // Addresses that only hold a known one somewhere else.
  [
    'https://evil.example/?https://app.zuvo.example/app/tasks/42',
    { kind: 'outside', url: 'https://evil.example/?https://app.zuvo.example/app/tasks/42' },
  ],
  [
    'https://app.zuvo.example.evil.example/account/x',
    { kind: 'outside', url: 'https://app.zuvo.example.evil.example/account/x' },
  ],
  ['https://app.zuvo.example/accounting', { kind: 'outside', url: 'https://app.zuvo.example/accounting' }],
  ['javascript:alert(1)', { kind: 'none' }],
  ['zuvo://tasks/1', { kind: 'none' }],
  ['no address', { kind: 'none' }],
];

it.each(cases)('%s', (link, target) => {
  expect(findLinkTarget(link, bases)).toEqual(target);
});

it('opens what was copied while the service was reached through a tunnel', () => {
  const link = `http://127.0.0.1:8080/app/branches/${id}`;
  const target = findLinkTarget(link, { ...bases, share: 'https://boards.example.org/app' });
  expect(target).toEqual({ kind: 'internal', path: `/branches/${id}` });
});
