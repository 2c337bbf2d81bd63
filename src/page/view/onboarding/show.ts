/*
 * Draws a specimen with buttons that start a three-step tour, and a line that tells whether the
 * tour has been seen. The tour and that line share one store: the last step marks the tour as
 * seen, and `draw` asks the store again when the tour reports its removal. `start` replaces a tour
 * that is still running, and the function that `show` returns removes the last one.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { type OnboardingOptions, Onboarding } from './onboarding';

const key = 'WEBAPP_ONBOARDING_SHOWN_HERE';

export function show(place: HTMLElement): () => void {
  const store = new MemoryStore({ fullname: 'Maya Lindt' });
  let tour: Onboarding | undefined;
  let told = 'Not seen yet.';

  const start = (options: Partial<OnboardingOptions> = {}): void => {
    // An earlier tour goes first, or two would stand in the page at once.
    tour?.remove();
    // `tour` is read at the click, when it holds the running tour; while the options are being
    // built it is still unset or the old one.
    const next = (): void => tour?.renderNextStep();
    tour = new Onboarding({
      entityManager: store,
      seenInfoMessageKey: key,
      onRemove: () => draw(),
      steps: {
        INTRO: {
          hero: { colour: 'blue', title: 'Your first map', text: 'Begin in the middle. Order comes later, by itself.' },
          bubbles: [
            {
              animationDataKey: 'onboardingMindMapIntro',
              colour: 'blue',
              title: 'Let it grow',
              text: '<p>Click the plus at the end of a branch and type. Every idea can carry new ones.</p>',
              actionButtons: [{ text: 'Next', onClick: next }],
              actionLinks: ['quit'],
              position: { x: { align: 'center' }, y: { align: 'center' } },
              contentPercent: { top: 38, width: 72, height: 56 },
            },
          ],
        },
        POINT: {
          bubbles: [
            {
              animationDataKey: 'onboardingMindMapMultiSelectBar',
              colour: 'orange',
              title: 'Everything has its place',
              text: '<p>These tools act on what you have selected.</p>',
              actionButtons: [{ text: 'Next', onClick: next }],
              actionLinks: ['quit'],
              position: { x: { align: 'right', offset: 50 }, y: { align: 'bottom', offset: 50 } },
              baseResizePercent: 65,
              contentPercent: { top: 49, width: 52, height: 25 },
            },
          ],
          arrows: [
            {
              attachTo: '#tour-target',
              animationDataKey: 'onboardingArrowYellowTopLeft',
              position: { x: { align: 'right', offset: 6 }, y: { align: 'bottom', offset: -8 } },
            },
          ],
        },
        END: {
          // Marked when the last step is drawn, not at its button, so closing it in another way
          // counts as well.
          onRender: () => tour?.markAsSeen(),
          bubbles: [
            {
              animationDataKey: 'onboardingCompletedIntro',
              colour: 'red',
              title: 'That was all',
              text: '<p>You find this guide again in the menu.</p>',
              actionButtons: [{ text: 'Got it', onClick: () => tour?.remove() }],
              position: { x: { align: 'center' }, y: { align: 'center' } },
              baseResizePercent: 80,
              contentPercent: { top: 42, width: 32, height: 18 },
            },
          ],
        },
      },
      ...options,
    });
    // Put into the body rather than into `place`, whose contents `draw` renders again.
    document.body.append(tour.render().el);
  };

  const button = (label: string, options?: Partial<OnboardingOptions>): TemplateResult =>
    html`<button class="btn" @click=${() => start(options)}>${label}</button>`;
  const draw = (): void => {
    // Once set, the text stays; without a user or a mark, the former one is kept.
    told = store.user?.hasSeenInfoMessage(key) ? 'Seen: it starts again only when it is asked for.' : told;
    // The last button carries the id that the arrow of the POINT step looks for, so it must be
    // drawn before that step.
    render(
      specimens(
        specimen(
          'A guided tour',
          12,
          html`<div class="line">
              ${button('Start')} ${button('Replay', { replaying: true })}
              ${button('With backdrop and close button', {
                replaying: true,
                showBackdrop: true,
                showDismissBtn: true,
                onDismiss: () => tour?.quit(),
              })}
              <button class="btn" id="tour-target">The arrow points here</button>
            </div>
            <output>${told}</output>`,
          'The button of each step has the focus; Escape asks whether to leave.',
        ),
      ),
      place,
    );
  };
  draw();
  // Does nothing when no tour was started.
  return () => tour?.remove();
}
