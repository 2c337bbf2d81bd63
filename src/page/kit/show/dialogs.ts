import { html, render, type TemplateResult } from 'lit-html';
import { Dialog, openDialog } from '../../base/overlay/dialog';
import { blurBehind } from '../../base/overlay/modal';
import { specimen, specimens } from './specimen';

class NewBoard extends Dialog<{ name: string }> {
  protected override template(): TemplateResult {
    return html`<div class="modal">
      <header>
        <h2>New task board</h2>
        <button class="btn btn-quiet btn-icon close" title="Close"><i class="icon-close"></i></button>
      </header>
      <div class="body">
        <label class="field"><span class="label">Name</span><input class="input" value="Spring fair" /></label>
        <label class="choice"><input type="checkbox" class="check" checked />Copy completed tasks too</label>
      </div>
      <footer>
        <button class="btn btn-quiet" @click=${() => this.close()}>Cancel</button>
        <button class="btn" @click=${() => void openDialog(new Question())}>Delete</button>
        <button
          class="btn btn-primary"
          @click=${() => this.close({ name: this.el.querySelector('input')?.value ?? '' })}
        >
          Create
        </button>
      </footer>
    </div>`;
  }
}

class Question extends Dialog<{ isConfirmed: boolean }> {
  constructor() {
    super({ isAlert: true });
  }

  protected override template(): TemplateResult {
    return html`<div class="modal alert">
      <span class="sign danger"><i class="icon-delete"></i></span>
      <h2>Delete this task?</h2>
      <p>“Measure the shed” and its 3 comments go away for everyone.</p>
      <div class="actions">
        <button class="btn" @click=${() => this.close()}>Cancel</button>
        <button class="btn btn-primary btn-danger" @click=${() => this.close({ isConfirmed: true })}>Delete</button>
      </div>
    </div>`;
  }
}

class LongText extends Dialog {
  protected override template(): TemplateResult {
    return html`<div class="modal">
      <header>
        <h2>Terms</h2>
        <button class="btn btn-quiet btn-icon close" title="Close"><i class="icon-close"></i></button>
      </header>
      <div class="body">
        ${Array.from({ length: 30 }, () => html`<p>Every board belongs to the people who made it, and to nobody else.</p>`)}
      </div>
      <footer><button class="btn btn-primary" @click=${() => this.close()}>Agree</button></footer>
    </div>`;
  }
}

export function show(place: HTMLElement): void {
  let answer = 'Not asked yet';
  const draw = (): void =>
    void render(
      specimens(
        specimen(
          'Dialogs',
          12,
          html`<div class="line">
              <button class="btn" id="form" @click=${() => void ask()}>A form</button>
              <button class="btn" id="question" @click=${() => void openDialog(new Question())}>A question</button>
              <button class="btn" id="long" @click=${() => void openDialog(new LongText())}>
                Higher than the window
              </button>
              <button class="btn" id="blurred" @click=${() => void askBlurred()}>With a blurred screen</button>
            </div>
            <p class="muted">${answer}</p>`,
          'The focus stays inside and goes back where it was. Escape closes the one on top.',
        ),
      ),
      place,
    );
  const ask = async (): Promise<void> => {
    const result = await openDialog(new NewBoard());
    answer = result ? `Create “${result.name}”` : 'Canceled';
    draw();
  };
  const askBlurred = async (): Promise<void> => {
    const unblur = blurBehind();
    await ask();
    unblur();
  };
  draw();
}
