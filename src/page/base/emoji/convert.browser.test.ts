import { expect, test } from 'vitest';
import { toImage, toShort } from './convert';

/** Pictures are written as the names of their files in brackets, with their titles. */
const shownAs = (html: string, showTitle = false): string =>
  toImage(html, showTitle).replace(
    /<img class="emoji" draggable="false" alt="[^"]+" src="\/assets\/emoji\/svg\/([\da-f-]+)\.svg"(?: title="(.*?)")?>/g,
    (_image, name: string, title?: string) => `[${name}${title ?? ''}]`,
  );

test.each([
  ['nice :)', 'nice [1f642]'],
  ['nice:) :d x-p', 'nice:) :d x-p'],
  [':) :D! X-P, (y)', '[1f642] [1f603]! [1f61c], [1f44d]'],
  ['&lt;3 and &lt;/3', '[2764] and [1f494]'],
  ['<span>:)</span> <img alt=":) 🎉">', '<span>[1f642]</span> <img alt=":) 🎉">'],
  [':tada: :wave::skin-tone-4: :no_such: 10:30', '[1f389] [1f44b-1f3fd] :no_such: 10:30'],
  ['1 # * © ®️ ™', '1 # * © ®️ ™'],
  ['🇩🇪👨‍👩‍👧❤️❤1️⃣', '[1f1e9-1f1ea][1f468-200d-1f469-200d-1f467][2764][2764][31-20e3]'],
  ['🤷🏽‍♂ ❤︎', '[1f937-1f3fd-200d-2642-fe0f] ❤︎'],
  ['a &lt;b&gt; &amp; 🎉', 'a &lt;b&gt; &amp; [1f389]'],
  ['&lt;img src=x onerror=alert(1)&gt; 🎉', '&lt;img src=x onerror=alert(1)&gt; [1f389]'],
  ['&lt;span&gt; :) &lt;/span&gt; :)', '&lt;span&gt; :) &lt;/span&gt; [1f642]'],
])('%j shows %j', (html, expected) => {
  expect(shownAs(html)).toBe(expected);
});

test('a picture is titled with its short name and reads as its emoji', () => {
  expect(shownAs('🎉', true)).toBe('[1f389:tada:]');
  expect(toImage('🎉')).toContain('alt="🎉"');
});

test('emoji and emoticons become short names', () => {
  expect(toShort('a &lt; b 🎉 <b>:)</b>')).toBe('a &lt; b :tada: <b>:slightly_smiling_face:</b>');
});
