/*
 * Lets the signed-in person give and take back reactions on items. A single emoji and a vote share
 * `react` and differ in what counts as the same kind; the changes to all given items go into one
 * step.
 */
import type { ReactionEntry } from '../../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { serverNow } from '../../../base/server_time/server_time';
import type { PaperItem } from '../../../model/paper_item';
import { isVote } from '../../../model/reactions';
import { signedInUser } from '../../common/signed_in';
import type { PaperView } from '../paper';
import { inOneStep } from './step';

const thumbsUp = '\u{1F44D}';

/** Votes and other reactions of this person. */
export function offerReactions(map: PaperView): void {
  /** Gives the emoji unless the person has one of its kind there, or takes all of those away; without a wish, the other way. */
  const react = (
    items: readonly PaperItem[],
    emoji: string,
    isOfKind: (entry: ReactionEntry) => boolean,
    isGiven?: boolean,
  ): void => {
    const addedBy = signedInUser(map.entityManager).id;
    inOneStep(map, (step) => {
      // Items whose reactions may not be changed are passed over, and the others still get theirs.
      for (const item of items.filter((each) => map.may('paperItem/update/reactions', each))) {
        const own = item.get('reactions').filter((entry) => entry.addedBy === addedBy && isOfKind(entry));
        const builder = new PatchBuilder();
        // Without a wish, having none means give and having one means take away. Wishing for what
        // is already so adds nothing to the builder: `true` with a vote present, or `false` with
        // none.
        if (!(isGiven ?? !own.length))
          for (const entry of own) builder.removeByObject('reactions', { addedBy, emoji: entry.emoji });
        else if (!own.length) builder.add('reactions', { addedBy, emoji, addedAt: serverNow() }, { addedBy, emoji });
        step.patch(item, builder.getPatches());
      }
    });
  };
  const applyReaction = (item: PaperItem, emoji: string): void =>
    react([item], emoji, (entry) => entry.emoji === emoji);
  map.provide({ applyReaction, vote: (items, isVoted) => react(items, thumbsUp, isVote, isVoted) });
  map.listenTo(map.model, 'applyReaction', applyReaction);
}
