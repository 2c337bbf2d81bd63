import { html, render, type TemplateResult } from 'lit-html';
import { afterEach, expect, test } from 'vitest';
import { i18n, useI18n } from '../../../shared/i18n/current';
import { I18n } from '../../../shared/i18n/i18n';
import { pluralMarkup, singularMarkup } from './markup';

const english = i18n;
afterEach(() => useI18n(english));

function draw(template: TemplateResult, container: HTMLElement = document.createElement('p')): HTMLElement {
  render(template, container);
  return container;
}

test('tags of the text and given templates are markup, values are text', () => {
  const link = html`<a href="#">help</a>`;
  const drawn = draw(singularMarkup('<b title="{{name}}">{{name}}</b>: {{link}} {{missing}}', { name: '<i>&', link }));
  expect(drawn.querySelector('b')?.textContent).toBe('<i>&');
  expect(drawn.querySelector('b')?.title).toBe('<i>&');
  expect(drawn.querySelector('a')?.textContent).toBe('help');
  expect(drawn.textContent).toBe('<i>&: help {{missing}}');
});

test('a repeated draw keeps its elements', () => {
  const container = draw(singularMarkup('<b>{{name}}</b> left', { name: 'Ann' }));
  const element = container.querySelector('b');
  draw(singularMarkup('<b>{{name}}</b> left', { name: 'Ben' }), container);
  expect(container.querySelector('b')).toBe(element);
  expect(container.textContent).toBe('Ben left');
});

test('the translation of the language in use is drawn', () => {
  const messages = { '<b>{{count}}</b> task': ['<b>{{count}}</b> Aufgabe', '<b>{{count}}</b> Aufgaben'] };
  const localesData = { de: { pluralForms: 'nplurals=2; plural=(n != 1);', messages } };
  useI18n(new I18n({ locale: 'de', localesData, languages: [] }));
  const drawn = draw(pluralMarkup('<b>{{count}}</b> task', '<b>{{count}}</b> tasks', { count: 2 }));
  expect(drawn.textContent).toBe('2 Aufgaben');
});
