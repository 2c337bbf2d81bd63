import { expect, it } from 'vitest';
import { findLinkTarget, type LinkTarget } from './links';

const bases = {
  page: 'http://halvoran.localhost',
  webapp: 'https://app.zuvo.example/app',
  account: 'https://app.zuvo.example/account',
};

const cases: [link: string, target: LinkTarget][] = [
  ['https://app.zuvo.example/app/tasks/42', { kind: 'internal', path: '/tasks/42' }],
  ['http://app.zuvo.example/app/whiteboards', { kind: 'internal', path: '/whiteboards' }],
  ['http://halvoran.localhost/mindmaps/7?x=1', { kind: 'internal', path: '/mindmaps/7?x=1' }],
  ['https://app.zuvo.example/app/settings', { kind: 'outside', url: 'https://app.zuvo.example/app/settings' }],
  ['http://halvoran.localhost/settings', { kind: 'outside', url: 'https://app.zuvo.example/app/settings' }],
  ['https://app.zuvo.example/account/billing?a=b', { kind: 'account', path: '/billing?a=b' }],
  ['file:///tasks/1', { kind: 'outside', url: 'https://app.zuvo.example/app/tasks/1' }],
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
