import { html, render, type TemplateResult } from 'lit-html';
import { segmented, tabs } from '../tabs';
import { specimen, specimens } from './specimen';

const kinds = [
  { type: 'checkbox', kind: 'check' },
  { type: 'radio', kind: 'radio' },
  { type: 'checkbox', kind: 'switch' },
];
const states = [
  { label: 'Off' },
  { label: 'On', isOn: true },
  { label: 'Hover', className: 'hover' },
  { label: 'Focus', isOn: true, className: 'focus' },
  { label: 'Disabled', isDisabled: true },
  { label: 'Disabled', isOn: true, isDisabled: true },
];

const choice = (type: string, kind: string, state: (typeof states)[number]): TemplateResult =>
  html`<label class="choice"
    ><input
      type=${type}
      class="${kind} ${state.className ?? ''}"
      ?checked=${state.isOn}
      ?disabled=${state.isDisabled}
    />${state.label}</label
  >`;

export function show(place: HTMLElement): void {
  const open = { tab: 'info', view: 'workflow' };
  const draw = (): void =>
    void render(
      specimens(
        specimen(
          'Tabs',
          6,
          tabs(
            [
              { id: 'info', label: 'Info' },
              { id: 'comments', label: 'Comments', count: 4 },
              { id: 'files', label: 'Files' },
              { id: 'notes', label: 'Notes', isDisabled: true },
            ],
            open.tab,
            (id) => {
              open.tab = id;
              draw();
            },
            'Task',
          ),
          'A short stem grows under the open one. The arrow keys go on.',
        ),
        specimen(
          'Segments',
          6,
          html`<div class="line">
            ${segmented(
              [
                { id: 'workflow', label: 'Workflow', icon: 'task-board' },
                { id: 'canvas', label: 'Canvas', icon: 'canvas' },
                { id: 'list', label: 'List', icon: 'list' },
                { id: 'gantt', label: 'Gantt', icon: 'gantt', isDisabled: true },
              ],
              open.view,
              (id) => {
                open.view = id;
                draw();
              },
              'View',
            )}
          </div>`,
          'A few ways to look at one thing.',
        ),
        specimen(
          'Choices',
          6,
          html`<div class="stack" style="grid-template-columns: repeat(3, max-content); gap: 12px 28px">
            ${states.map((state) => kinds.map(({ type, kind }) => choice(type, kind, state)))}
            <label class="choice"><input type="checkbox" class="check invalid" />Error</label>
            <label class="choice"><input type="checkbox" class="check" .indeterminate=${true} />Some</label>
          </div>`,
        ),
        specimen(
          'Way back',
          6,
          html`<nav class="breadcrumb">
            <a href="#tabs-and-choices"><i class="icon-home"></i>Home</a>
            <i>/</i>
            <a href="#tabs-and-choices" class="hover">Elm Street</a>
            <i>/</i>
            <button class="here">Garden library<i class="icon-chevron-down"></i></button>
          </nav>`,
        ),
      ),
      place,
    );
  draw();
}
