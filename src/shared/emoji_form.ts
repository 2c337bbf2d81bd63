const pictograph = String.raw`\p{Extended_Pictographic}[\uFE0F\p{Emoji_Modifier}]?`;

/** The source of a pattern for one emoji, with whatever is joined to it: flags, keys, skin tones, families. It needs the flag "u". */
export const emojiForm = String.raw`(?:\p{Regional_Indicator}{2}|[#*\d]\uFE0F?\u20E3|${pictograph}[\u{E0020}-\u{E007F}]*(?:\u200D${pictograph})*)`;
