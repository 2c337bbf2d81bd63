import { expect, test } from 'vitest';
import { locateService } from './service_address';

test.each([
  ['http://127.0.0.1:5000/', { localAddress: '127.0.0.1:5000' }],
  ['http://localhost', { localAddress: 'localhost:80' }],
  ['http://[::1]:81', { localAddress: '[::1]:81' }],
  ['https://localhost:5000', { remoteUrl: 'https://localhost:5000' }],
  ['http://127.example.org', { remoteUrl: 'http://127.example.org' }],
  [undefined, {}],
])('the service %s is found at %s', (serviceUrl, place) => {
  expect(locateService(serviceUrl)).toEqual(place);
});
