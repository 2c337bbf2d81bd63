import { RuleTester } from 'oxlint/plugins-dev';
import { describe, it } from 'vitest';
import plugin from './templates.js';

RuleTester.describe = describe;
RuleTester.it = it;

const faulty = (code: string, ...messageIds: string[]) => ({
  code,
  errors: messageIds.map((messageId) => ({ messageId })),
});

new RuleTester().run('names in templates', plugin.rules.names, {
  valid: [
    'html`<p title="1 > 0" @focusin=${x}></p><svg><path d=${x} /></svg><my-view .title=${x}></my-view>`',
    'html`<input title="a" .value=${live(x)} ?disabled=${x}><!-- <p @clik> --><textarea .value=${live(x)}></textarea>`',
    'svg`<path @pointerdown=${x} />`',
    'css`<p @clik=${x}>`',
  ],
  invalid: [
    faulty('html`<p @clik=${x}>${html`<b @foo=${x}></b>`}</p>`', 'event', 'event'),
    faulty('html`<p .value=${x}></p><a .text=${x} .origin=${x}></a>`', 'property', 'property'),
    faulty('html`<p ?hidden=${x} ?title=${x}></p>`', 'boolean'),
    faulty('html`<input title=${x} .value=${x}><option .selected=${x}></option>`', 'live', 'live'),
    faulty('html`<button onclick="run()"></button>`', 'inline'),
    faulty('html`<svg><g></g></svg><path />`', 'drawing'),
  ],
});
