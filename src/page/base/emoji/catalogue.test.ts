import { expect, test } from 'vitest';
import { mended } from '../../../shared/protocol/shapes';
import { emojiGroups, emojiOfGroup } from './catalogue';

test('every emoji can be a reaction, and nothing else', () => {
  const react = (emoji: string): unknown => ({ addedBy: 'ann', emoji });
  const emoji = emojiGroups.flatMap(emojiOfGroup).map(({ native }) => native);
  const others = ['👍🏽', '👩🏽\u200D❤️\u200D💋\u200D👨🏿', '🏴󠁧󠁢󠁷󠁬󠁳󠁿', ':+1:', ':wave::skin-tone-3:'];
  const reactions = [...emoji, ...others].map(react);
  expect(mended('PAPER_ITEM', { reactions: [...reactions, ...['<a<a<a', 'word', '👍👍', ''].map(react)] })).toEqual({
    reactions,
  });
});
