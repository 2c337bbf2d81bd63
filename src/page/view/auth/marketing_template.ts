/*
 * Gives each panel of the sign-up its picture: a small tree drawn from three short labels and one
 * further text. The entries are functions, so texts are translated when a panel is drawn and not
 * when the module loads.
 */
import type { TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { smallTree } from './tree_template';

/** The pictures beside the steps of a sign-up, by the name of the panel. */
export const marketingPanels: Readonly<Record<string, () => TemplateResult>> = {
  // The keys are plain strings that the compiler doesn't compare with the panels' names. A name
  // without an entry gives `undefined` instead of a function, so a renamed panel has to be renamed
  // here too.
  account_creation: () =>
    smallTree(
      [i18n.getSingular('Map it'), i18n.getSingular('Plan it'), i18n.getSingular('Share it')],
      i18n.getSingular('Your first idea'),
    ),
  data_collection: () =>
    smallTree(
      [i18n.getSingular('At home'), i18n.getSingular('At work'), i18n.getSingular('In class')],
      i18n.getSingular('Your plans'),
    ),
  tvl_data_collection: () =>
    smallTree(
      [i18n.getSingular('Your maps'), i18n.getSingular('New tasks'), i18n.getSingular('Your team')],
      i18n.getSingular('Welcome back'),
    ),
  email_confirmation: () =>
    smallTree(
      [i18n.getSingular('Letter'), i18n.getSingular('Link'), i18n.getSingular('Click')],
      i18n.getSingular('Almost there'),
    ),
  personal: () =>
    smallTree(
      [i18n.getSingular('Garden'), i18n.getSingular('Holidays'), i18n.getSingular('Friends')],
      i18n.getSingular('Your year'),
    ),
  work: () =>
    smallTree(
      [i18n.getSingular('Ideas'), i18n.getSingular('Dates'), i18n.getSingular('Team')],
      i18n.getSingular('Your project'),
    ),
  educator: () =>
    smallTree(
      [i18n.getSingular('Topics'), i18n.getSingular('Lessons'), i18n.getSingular('Class')],
      i18n.getSingular('Your course'),
    ),
  student: () =>
    smallTree(
      [i18n.getSingular('Notes'), i18n.getSingular('Exams'), i18n.getSingular('Group')],
      i18n.getSingular('Your essay'),
    ),
};
