/** Each emoji with the emoticons that stand for it, letter case included. */
const table: Readonly<Record<string, string>> = {
  '\u{1F646}': String.raw`*\0/* *\O/* \0/ \O/`,
  '\u{1F611}': '-___- -__- -_-',
  '\u{1F602}': ":'-) :')",
  '\u{1F605}': "':-) ':-D ':) '=) ':D '=D",
  '\u{1F606}': '>:-) >:) >;) >=)',
  '\u{1F613}': "':-( ':( '=(",
  '\u{1F620}': '>:-( >:( :@',
  '\u{1F622}': ":'-( :'( ;-( ;(",
  '\u{1F607}': 'O:-) 0:-3 0:-) 0;^) O;-) 0;-) O:-3 0:3 0:) O:) O=) O:3',
  '\u{1F61B}': ':-Þ :-P :Þ :-b :P =P :b',
  '\u{1F494}': '</3',
  '\u{1F603}': ':-D :D =D',
  '\u{1F609}': ';-) *-) ;-] ;^) ;) *) ;] ;D',
  '\u{1F618}': ':-* :^* :* =*',
  '\u{1F61C}': '>:P X-P',
  '\u{1F61E}': '>:[ :-( :-[ :( :[ =(',
  '\u{1F623}': '>.<',
  '\u{1F635}': '#-) %-) X-) #) %) X)',
  '\u{1F60E}': 'B-) 8-) B-D 8-D B) 8)',
  '\u{1F615}': String.raw`>:\ >:/ :-/ :-. :/ :\ =/ =\ :L =L`,
  '\u{1F62E}': ':-O O_O >:O :O',
  '\u{1F636}': ':-X :-# :X :# =X =#',
  '\u{1F642}': ':-) :) =] =) :]',
  '\u{1F44D}': '(y)',
  '\u2764': '<3',
  '\u{1F628}': 'D:',
  '\u{1F633}': ':$ =$',
};

const emojiOf = new Map(
  Object.entries(table).flatMap(([emoji, emoticons]) =>
    emoticons.split(' ').map((emoticon): [string, string] => [emoticon, emoji]),
  ),
);

const anyEmoticon = [...emojiOf.keys()]
  .toSorted((a, b) => b.length - a.length)
  .map((emoticon) => emoticon.replace(/[\\^$*+?.()|[\]{}/]/g, String.raw`\$&`))
  .join('|');

/** Tags that were typed as text, and emoticons that stand by themselves. */
const pattern = new RegExp(
  String.raw`<(?<around>object|span)\b[^<>]*>|<(?:embed|svg|img|div|p|a)\b[^<>]*>|(?<=^|\s)(?:${anyEmoticon})(?=\s|$|[!,.?])`,
  'gi',
);

/** Puts emoji in the place of emoticons. What stands in a typed tag, or between two that hold something, is left alone. */
export function convertEmoticons(text: string): string {
  const ends: Record<string, RegExp> = { object: /<\/object>/gi, span: /<\/span>/gi };
  let converted = '';
  let from = 0;
  pattern.lastIndex = 0;
  for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
    const [found] = match;
    const emoji = emojiOf.get(found);
    if (emoji) {
      converted += text.slice(from, match.index) + emoji;
      from = pattern.lastIndex;
      continue;
    }
    const around = match.groups?.['around']?.toLowerCase() ?? '';
    const end = ends[around];
    if (!end) continue;
    end.lastIndex = pattern.lastIndex;
    if (end.test(text)) pattern.lastIndex = end.lastIndex;
    // No other is closed either.
    else delete ends[around];
  }
  return converted + text.slice(from);
}
