import { afterEach, beforeEach } from 'vitest';
import { startTestService, type TestClient, type TestService } from './test_service';

/** A fresh service with two people for each test of the file that imports them. */
export let service: TestService;
export let ann: TestClient;
export let bob: TestClient;

beforeEach(async () => {
  service = await startTestService();
  [ann, bob] = await Promise.all([service.signUp('ann'), service.signUp('bob')]);
});
afterEach(() => service.close());
