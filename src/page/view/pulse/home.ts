import { html, type TemplateResult } from 'lit-html';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { ScreenEvents } from '../app/contracts';
import type { Place } from '../app/screens';
import { findPulse } from '../header/pulse_reminder';
import { PulseFeedPanel } from './feed_panel';
import { MainHeaderContent } from './main_header_content';
import { MenuPanel } from './menu_panel';
import type { PulseOptions, PulseRoute } from './util';

/** The screen of the team pulse: the menu of teams beside one feed. */
export class Home extends View<ScreenEvents> {
  constructor(place: Place) {
    super();
    const [options, route] = [optionsOf(place), routeOf(place)];
    this.el.className = 'pulse-home';
    this.addView('menu-panel', new MenuPanel(options, route)).start();
    this.addView('pulse-feed-panel', new PulseFeedPanel(options, route)).start();
    // Whoever joins or leaves a plan gets another pulse.
    this.listenTo(place.entityManager.getCollection('DISCUSSION'), 'settled', ({ removed }) => {
      if (removed.includes(options.discussion)) this.after(0, () => Events.trigger('controller/load/view', 'pulse'));
    });
  }

  protected override template(): TemplateResult {
    return html`${this.slot('menu-panel')}${this.slot('pulse-feed-panel')}`;
  }
}

export const makeHeaderContent = (place: Place): MainHeaderContent =>
  new MainHeaderContent(optionsOf(place), routeOf(place));

function optionsOf({ entityManager }: Place): PulseOptions {
  const discussion = findPulse(entityManager);
  if (!discussion) throw new Error('There is no pulse to show');
  return { entityManager, discussion };
}

function routeOf({ options: { userId, discussionMessageId, teamId } }: Place): PulseRoute {
  if (userId) return { userId };
  return discussionMessageId ? { discussionMessageId } : { teamId };
}
