/*
 * Checks views in a real document, where focus, element identity and events of the page can be
 * observed. Panels are drawn and put into the body by one helper and removed after each case.
 * Redraws are asked for with `requestRender` and forced with `flushViews`, so no case has to wait
 * for the microtask. Failures are provoked on purpose, to see that the other views and ends still
 * get their turn.
 */
import { html, type TemplateResult } from 'lit-html';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { Emitter } from './emitter';
import { flushViews, View } from './view';

class Panel extends View {
  text = 'one';
  draws = 0;
  protected override template(): TemplateResult {
    this.draws++;
    return html`<p>${this.text}</p>
      <input />
      <div>${this.slot('inner')}</div>`;
  }
}
const panels: Panel[] = [];
const aPanel = (): Panel => {
  const panel = new Panel();
  panels.push(panel);
  // This first drawing counts, so `draws` stands at 1 when a case begins.
  document.body.append(panel.render().el);
  return panel;
};
// A panel that a case has already removed does no harm here: `remove` returns at once the second
// time, even if the first one threw.
afterEach(() => panels.splice(0).forEach((panel) => panel.remove()));

describe('a view', () => {
  it('draws once after many changes and keeps what is being typed', () => {
    const panel = aPanel();
    const input = panel.el.querySelector('input');
    input?.focus();
    if (input) input.value = 'half a wor';
    for (const text of ['two', 'three']) {
      panel.text = text;
      panel.requestRender();
    }
    flushViews();
    // Two draws are the first one and a single one for both requests. The input has no binding in
    // the template, so its element, text and focus are left alone.
    expect([panel.draws, panel.el.textContent?.trim(), input?.value]).toEqual([2, 'three', 'half a wor']);
    expect(document.activeElement).toBe(input);
  });

  it('is drawn also when another one fails', () => {
    const [bad, good] = [aPanel(), aPanel()];
    vi.spyOn(bad, 'render').mockImplementation(() => {
      throw new Error('torn');
    });
    good.text = 'two';
    // The failing panel is queued first, so the other one is drawn only if the round goes on after
    // the error.
    for (const panel of [bad, good]) panel.requestRender();
    expect(flushViews).toThrow('torn');
    expect(good.el.textContent?.trim()).toBe('two');
  });

  it('that asks to be drawn again each time stops nothing else', () => {
    const panel = aPanel();
    vi.spyOn(panel, 'render').mockImplementation(() => {
      panel.requestRender();
      return panel;
    });
    panel.requestRender();
    expect(flushViews).toThrow('keep asking');
    // Does not throw: on giving up after 100 rounds, the queue was emptied.
    flushViews();
  });

  it('shows a sub-view where its template says, also after it stood elsewhere', () => {
    const panel = aPanel();
    const inner = panel.addView('inner', new Panel());
    panel.render();
    const home = inner.el.parentElement;
    // Moves the element out of the panel without lit-html knowing. The slot compares the parents
    // on the next render and clears its part first, as the same element would otherwise count as
    // already shown.
    document.body.append(inner.el);
    panel.render();
    expect([home?.tagName, inner.el.parentElement === home]).toEqual(['DIV', true]);
  });

  it('keeps identifiers unique within a namespace', () => {
    const panel = aPanel();
    panel.addView('a', new View());
    // The same identifier is free in another namespace; the next call fails because 'default'
    // already holds an 'a'.
    panel.addView('a', new View(), 'x');
    expect(() => panel.addView('a', new View())).toThrow(
      'Unable to add sub view with identifier: a. Duplicate identifier',
    );
    const second = panel.replaceView('a', new View());
    panel.removeView('never added');
    panel.removeAllViews('x');
    expect([panel.hasNamespace('x'), panel.getView('a') === second]).toEqual([false, true]);
  });

  it('ends everything that it owns, even when one of the ends fails', () => {
    const panel = aPanel();
    const [clicked, heard, ended, written, dropped] = Array.from({ length: 5 }, () => vi.fn());
    const bus = new Emitter<{ ring: [] }>();
    const destroy = vi.fn();
    class Picker {
      mount(container: HTMLElement, text: string): void {
        container.textContent = text;
      }
      update(): void {}
      destroy(): void {
        destroy();
      }
    }
    // Added before 'good', so its failure comes first and the other sub-view must still be ended.
    // The error is wrapped at each level, but the message keeps the text 'stuck'.
    const bad = panel.addView('bad', new View());
    bad.own(() => {
      throw new Error('stuck');
    });
    panel.addView('good', new View()).own(() => ended?.());
    panel.renderComponent({ container: document.createElement('div'), component: Picker, props: 'x' });
    panel.listenToDom(document.body, 'click', () => clicked?.());
    panel.listenTo(bus, 'ring', () => heard?.());
    // Ten seconds never pass in this case: 'run' makes the removal itself call `written`, while
    // the timer after it is dropped by default.
    panel.after(10_000, () => written?.(), 'run');
    panel.after(10_000, () => dropped?.());
    expect(() => panel.remove()).toThrow('stuck');
    document.body.click();
    bus.trigger('ring');
    // In this order: the click and the ring come after the removal and reach nobody, `ended`,
    // `written` and `destroy` ran once, and `dropped` did not.
    const calls = [clicked, heard, ended, written, dropped, destroy].map((spy) => spy?.mock.calls.length);
    expect([calls, panel.el.isConnected]).toEqual([[0, 0, 1, 1, 0, 1], false]);
  });

  it('updates a component in place where it already stands', () => {
    const panel = aPanel();
    const container = document.createElement('div');
    class Field {
      mount(into: HTMLElement): void {
        into.append(document.createElement('input'));
      }
      update(): void {}
      destroy(): void {}
    }
    const first = panel.renderComponent({ container, component: Field, props: undefined });
    const input = container.firstChild;
    // Same container and same class, so `update` is called and not `mount`; a new mounting would
    // have replaced the input and whatever was typed in it.
    expect(panel.renderComponent({ container, component: Field, props: undefined })).toBe(first);
    expect(container.firstChild).toBe(input);
  });
});
