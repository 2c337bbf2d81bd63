import { html, render, type TemplateResult } from 'lit-html';
import { specimen, specimens } from './specimen';

const task = (title: string, note: string, hue: number, state = '', hover = ''): TemplateResult =>
  html`<li class="pill-task-wrapper hue-${hue} ${state}">
    <div class="pill-task ${hover}">
      <input type="checkbox" class="complete" aria-label="Complete" ?checked=${state === 'completed'} />
      <p class="title">${title}</p>
      <div class="assignment-wrapper"><span class="avatar s hue-${(hue % 12) + 1}">MB</span></div>
      <div class="meta"><span>${note}</span></div>
    </div>
  </li>`;

const row = (name: string, note: string, hue: number, end: unknown): TemplateResult =>
  html`<div class="row ${note.toLowerCase()}">
    <span class="avatar hue-${hue}">${name.slice(0, 2).toUpperCase()}</span>
    <span class="main"><strong>${name}</strong><span class="small clip">${note}</span></span
    >${end}
  </div>`;

export function show(place: HTMLElement): void {
  render(
    specimens(
      specimen(
        'Tasks',
        12,
        html`<ul class="stack" style="grid-template-columns: repeat(3, 1fr); align-items: start">
          ${task('Measure the shed', 'Rest', 9)} ${task('Sketch three shelf layouts', 'Hover', 7, '', 'hover')}
          ${task('Ask the council about the permit', 'Selected', 2, 'selected')}
          ${task('Find a name for the library', 'Completed', 5, 'completed')}
          ${task('Paint the sign', 'Dragged', 8, 'drag')}
          <li class="pill-task-wrapper drop-place"></li>
        </ul>`,
      ),
      specimen(
        'Rows',
        6,
        html`<div>
          ${row('Aiko Tanaka', 'Rest', 3, html`<span class="end">9:41</span>`)}
          ${row('Orchard plan', 'Hover', 2, html`<span class="badge">2</span>`)}
          ${row('Garden library', 'Selected', 5, html`<span class="end">Mon</span>`)}
          ${row('Old board', 'Disabled', 11, '')}
        </div>`,
      ),
      specimen(
        'Cards',
        6,
        html`${['link', 'link hover', 'selected'].map(
          (state) =>
            html`<div class="card ${state}" style="padding: 14px 16px">
              <strong class="label">Board</strong>
              <p class="small muted">${state === 'link' ? 'rest' : state}</p>
            </div>`,
        )}`,
      ),
      specimen(
        'Side panel',
        6,
        html`<div style="max-width: 280px">
          <a class="nav-item active"><i class="icon-browse"></i>All boards</a>
          <a class="nav-item"><i class="icon-shared"></i>Shared with me<span class="badge end">2</span></a>
          <a class="nav-item hover"><i class="icon-archive"></i>Archive</a>
        </div>`,
      ),
    ),
    place,
  );
}
