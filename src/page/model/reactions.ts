import type { ReactionEntry } from '../../shared/protocol/fields/entries';

/** A thumbs-up counts as a vote, whatever its skin tone. */
export const isVote = ({ emoji }: ReactionEntry): boolean => emoji.startsWith('\u{1F44D}');

/** Votes are shown apart from the other reactions. */
export const visibleReactions = (reactions: readonly ReactionEntry[], hideThumbsUp: boolean): ReactionEntry[] =>
  reactions.filter((reaction) => reaction && !(hideThumbsUp && isVote(reaction)));
