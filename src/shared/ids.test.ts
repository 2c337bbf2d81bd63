/*
 * Checks that drawn ids serve as input for chat ids, that derived ids depend on their people or
 * board alone, and that isUuid accepts nothing but a whole id.
 */
import { expect, test } from 'vitest';
import { discussionIdOfBoard, discussionIdOfUsers, isUuid, randomId } from './ids';

test('a pair of people has one chat id, whoever asks, and shares it with no other pair', () => {
  const [ann, ben, cleo] = [randomId(), randomId(), randomId()];
  expect(discussionIdOfUsers([ann, ben])).toBe(discussionIdOfUsers([ben, ann]));
  expect(discussionIdOfUsers([ann, ben])).not.toBe(discussionIdOfUsers([ann, cleo]));
  // The same id twice is still joined and hashed, so personal chats differ from person to person.
  expect(discussionIdOfUsers([ann, ann])).not.toBe(discussionIdOfUsers([ben, ben]));
});

test('derived ids stay what stored chats were filed under', () => {
  const [one, two] = ['2f1c8b0e-6d0f-4c53-9a44-0d3f5a8f7b01', '9be2a3c4-1d2e-4f30-8b1a-7c6d5e4f3a02'];
  // Given in reverse order on purpose, since sorting precedes hashing. A change to the namespace,
  // the sorting or the joining would break this value.
  expect(discussionIdOfUsers([two, one])).toBe('0c8f67d7-022c-59ff-b507-a49e1bf7c13a');
  expect(discussionIdOfBoard('PAPER', one)).toBe('3bcca11e-bd02-5689-a274-92ff1f6b8a45');
});

test.each([
  ['2f1c8b0e-6d0f-4c53-9a44-0d3f5a8f7b01', true],
  ['2F1C8B0E-6D0F-4C53-9A44-0D3F5A8F7B01', true],
  ['anybody', false],
  ['', false],
  ['2f1c8b0e-6d0f-4c53-9a44-0d3f5a8f7b0g', false],
  ['2f1c8b0e-6d0f-4c53-9a44-0d3f5a8f7b01 ', false],
])('"%s" is an id: %s', (text, expected) => {
  // The match covers the whole text without trimming, so a trailing space is enough to fail.
  expect(isUuid(text)).toBe(expected);
});
