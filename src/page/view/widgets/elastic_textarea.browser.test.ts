import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../css/index.css';
import { ElasticTextArea } from './elastic_textarea';

test('a field grows with its text, and its owner decides what Enter does', async () => {
  const area = new ElasticTextArea({ text: 'One' });
  const field = area.getTextAreaElement();
  const told: string[] = [];
  area.on('event:textarea-focus', () => told.push('focus'));
  area.on('event:textarea-enterdown', ({ keyEvent: event }) => {
    told.push(`down ${event.shiftKey}`);
    if (!event.shiftKey) event.preventDefault();
  });
  area.on('event:textarea-keypress', ({ keyEvent: { key } }) => told.push(key));
  document.body.append(area.render().el);
  const lines = (): number => Math.round(field.clientHeight / Number.parseFloat(getComputedStyle(field).lineHeight));
  expect(lines()).toBe(1);

  area.focus();
  await userEvent.keyboard('{End}{Enter}');
  expect(field.value).toBe('One');
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  expect([field.value, lines()]).toEqual(['One\n', 2]);
  expect(told).toEqual(['focus', 'End', 'down false', 'Enter', 'down true', 'Enter', 'Shift']);
  area.remove();
});
