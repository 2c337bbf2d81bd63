import { html } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { openDialog } from '../../base/overlay/dialog';
import { Onboarding } from '../onboarding/onboarding';
import { MapStyleChooser } from './header/style_chooser';
import { choiceOf, styleEntries } from './header/styles';
import type { PaperView } from './paper';

interface Question {
  title: string;
  text: string;
  no: string;
  yes: string;
  isRisky?: boolean;
}

/** Asked each time; a second question replaces the first. */
function ask(map: PaperView, { title, text, no, yes, isRisky = false }: Question, proceed: () => void): void {
  const answer = (isYes: boolean) => (): void => {
    map.removeView('onboarding');
    if (isYes) map.after(0, proceed);
  };
  map.hidePopovers();
  const question = new Onboarding({
    entityManager: map.entityManager,
    ignoreQuitConfirm: true,
    repeatable: true,
    steps: {
      STYLE_CHANGE: {
        delay: 0,
        bubbles: [
          {
            animationDataKey: 'onboardingMindMapStyleChange',
            class: 'style-change',
            colour: 'blue',
            title,
            text: html`<p>${text}</p>`,
            position: { x: { align: 'center' }, y: { align: 'center' } },
            baseResizePercent: 80,
            contentPercent: { top: 42, width: 73, height: 36 },
            actionButtons: [
              { text: no, className: 'outlined', onClick: answer(false) },
              { text: yes, className: isRisky ? 'risky' : '', onClick: answer(true) },
            ],
          },
        ],
      },
    },
  });
  document.body.append(map.replaceView('onboarding', question).el);
  question.render();
}

export function askToCleanUp(map: PaperView): void {
  const question = {
    title: i18n.getSingular("Are you sure you want to 'Clean up'?"),
    text: i18n.getSingular(
      "By applying 'Clean up', some of your style settings may be lost. Are you sure you wish to continue?",
    ),
    no: i18n.getSingular('No, cancel'),
    yes: i18n.getSingular('Yes, clean up!'),
  };
  ask(map, question, () => map.commands.runLocalCleanup?.());
}

/** A change of style is asked about first; a new map may wait for its first one. */
export function guardStyleChanges(map: PaperView): void {
  const { model } = map;
  map.listenTo(model, 'stylechooser:styleButtonClicked', (id) => {
    const entry = styleEntries().find(({ buttonId }) => buttonId === id);
    if (!entry || choiceOf(map, entry).isDisabled) return;
    const question = {
      title: i18n.getSingular('Are you sure you want to change views?'),
      text: i18n.getSingular(
        'By changing map views, your view settings may be lost. Are you sure you wish to continue?',
      ),
      no: i18n.getSingular('No, keep view'),
      yes: i18n.getSingular('Yes, change'),
      isRisky: true,
    };
    ask(map, question, () => {
      model.trigger('setStyle', entry.styleId);
      map.focus();
    });
  });

  map.once('paperViewLoaded', () => {
    if (!model.marks.showStyleChooser) return;
    model.marks.showStyleChooser = false;
    void openDialog(map.replaceView('overlay', new MapStyleChooser())).then((choice) => {
      if (choice) model.trigger('setStyle', choice.styleId);
    });
  });
}
