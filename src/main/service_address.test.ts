import { expect, test } from 'vitest';
import { addressFault, locateService } from './service_address';

test.each([
  ['http://127.0.0.1:5000/', { address: '127.0.0.1:5000' }],
  ['http://localhost', { address: 'localhost:80' }],
  ['http://[::1]:81', { address: '[::1]:81' }],
  ['https://localhost:5000', { remote: new URL('https://localhost:5000') }],
  ['http://127.example.org', { remote: new URL('http://127.example.org') }],
])('the service %s is found at %s', (serviceUrl, place) => {
  expect(locateService(serviceUrl)).toEqual(place);
});

test.each([
  ['http://127.0.0.1:8080', 'can be used'],
  ['https://team:a%40b@boards.example.org/', 'can be used'],
  ['boards.example.org', 'needs an address like https'],
  ['ftp://boards.example.org', 'needs an address like https'],
  // What has lost its "s" would send passwords in the clear.
  ['http://team:secret@boards.example.org:8080', 'needs https://boards.example.org:8080'],
  ['https://team:100%secret@boards.example.org', '"%25" stands for "%"'],
  ['https://example.org/boards', 'https://example.org, with nothing after it'],
])('the address %s: %s', (serviceUrl, fault) => {
  const found = addressFault(serviceUrl) ?? 'can be used';
  expect(found).toContain(fault);
  expect(found).not.toContain('secret');
});
