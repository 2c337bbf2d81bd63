/*
 * Builds the options popover of a map, with one section for its look, one for personal settings
 * and one for working together, and a second page for the styles. Each draw makes the rows anew
 * from the state of the model, the settings and the commands the map offers. A click changes that
 * state rather than the row, and the events subscribed to in the constructor bring the redraw;
 * where no such event is listened for, the row asks for it itself. Rows that open something else
 * close the popover first.
 */
import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { hasAbility } from '../../../base/abilities';
import { createEvent } from '../../../base/analytics/analytics';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { openDialog } from '../../../base/overlay/dialog';
import { getVideo } from '../../../base/video/util';
import { getPresenterMessage, maySwitchLiveShare } from '../../board/live_share';
import { BackgroundChooser } from '../../component_kit/background_chooser';
import {
  drawActionRow,
  drawFontRow,
  drawOptionSection,
  drawSwitchRow,
  type OptionRows,
} from '../../component_kit/option_rows';
import { VideoTutorial } from '../../video/video_tutorial';
import type { PaperView } from '../paper';
import { askToCleanUp } from '../style_change';
import { toggleLiveShare } from './live_share';
import { showPopover } from './popover';
import { StyleChooser } from './style_chooser';
import { faceOf } from './styles';

/** How the map looks and behaves, for oneself and for everybody. */
export class MoreOptions extends View {
  #showsStyles = false;

  constructor(private readonly map: PaperView) {
    super();
    this.el.className = 'option-rows';
    const { entityManager, model } = map;
    const redraw = (): void => this.requestRender();
    this.listenTo(model, 'change', redraw);
    this.listenTo(map, 'autoCollapseChanged', redraw);
    this.listenTo(Events, 'navigation-mode:changed', redraw);
    this.listenTo(Events, 'paper:toggleSpeedKeys', redraw);
    // Personal settings belong to the user, so without one there is nothing to listen to.
    if (entityManager.user) this.listenTo(entityManager.user, 'change:paperSettings2', redraw);
    // Created and rendered up front, so that turning to the second page only has to put it in its
    // slot.
    this.addView('style-chooser', new StyleChooser(map)).render();
    // Ends the constructor when there is no video, so set-up that doesn't concern the video has to
    // go above this line.
    if (!getVideo('mindMapOptions')) return;
    const videoKey = 'VIDEO_PROMPT_MINDMAP_OPTIONS';
    this.addView(
      'video',
      new VideoTutorial({ entityManager, videoIndex: 'mindMapOptions', videoKey, smallThumb: true }),
    )
      .render()
      .minimize();
  }

  protected override template(): TemplateResult {
    // The flag picks one of two pages within the same popover; the back row is the way to the
    // first.
    if (this.#showsStyles) {
      const back = { icon: 'arrow-left', label: i18n.getSingular('Map options'), run: () => this.#turn(false) };
      return html`${drawActionRow(back)}${this.slot('style-chooser')}`;
    }

    return html`${this.slot('video')} ${drawOptionSection(i18n.getSingular('Look'), this.#lookRows())}
    ${drawOptionSection(i18n.getSingular('Just for you'), this.#ownRows())}
    ${drawOptionSection(i18n.getSingular('Together'), this.#togetherRows())}`;
  }

  /**
   * Renders at once instead of requesting it, because the next step needs the new page's buttons.
   * The row that was clicked is gone by then, so the focus goes to the first button of the new
   * page, which for the styles is the back row.
   */
  #turn(showsStyles: boolean): void {
    this.#showsStyles = showsStyles;
    this.render().el.querySelector('button')?.focus();
  }

  /** For what opens in its place. */
  #leaving(run: () => unknown): () => void {
    // Hiding comes first: the other way round, a popover that run has just opened could be hidden
    // along with this one.
    return () => {
      this.map.hidePopovers();
      run();
    };
  }

  #lookRows(): OptionRows {
    const { map } = this;
    const { model, entityManager } = map;
    const isOrganic = model.isOrganicTheme();
    const mayArrange = map.may('paperItem/update');
    // Besides setting its own switch, dark mode disables the background row, whatever the
    // permissions say.
    const isDark = model.getDarkMode();
    // A failed condition leaves false in the array instead of a row. The remaining entries keep
    // the order given here.
    return [
      faceOf(model) !== 'organic' &&
        faceOf(model) !== 'radial' &&
        drawActionRow({
          id: 'map-styles',
          icon: 'display',
          label: i18n.getSingular('Map style'),
          end: html`<i class="icon-chevron-right"></i>`,
          isDisabled: !mayArrange,
          run: () => this.#turn(true),
        }),
      map.may('update/boardFontFamily') && drawFontRow(this, model, entityManager),
      drawActionRow({
        id: 'background-colour',
        icon: 'background',
        label: i18n.getSingular('Background color'),
        end: html`<span class="colour-sample" style=${styleMap({ background: map.backgroundColour })}></span>`,
        isDisabled: isDark || !map.may('update/backgroundColor'),
        run: this.#leaving(() =>
          openDialog(map.replaceView('paper-background-chooser', new BackgroundChooser({ model, entityManager }))),
        ),
      }),
      drawSwitchRow({
        id: 'dark-mode',
        icon: 'dark',
        label: i18n.getSingular('Dark mode'),
        isOn: isDark,
        isDisabled: !map.may('update/dark'),
        // Writes the opposite of the value read at this draw. The redraw on each model change
        // keeps the two in step.
        run: () => model.updateProperty(entityManager, 'dark', !isDark),
      }),
      isOrganic &&
        drawSwitchRow({
          id: 'auto-layout',
          icon: 'layout',
          label: i18n.getSingular('Auto layout'),
          note: i18n.getSingular('Branches make room for each other'),
          isOn: model.isLayoutOn(),
          isDisabled: !mayArrange,
          // Only announces the click on the model; the switch moves once a redraw finds a new
          // value in isLayoutOn.
          run: () => model.trigger('subheader:layoutButtonClicked'),
        }),
      isOrganic &&
        mayArrange &&
        drawActionRow({
          id: 'clean-up',
          icon: 'clean-up',
          label: i18n.getSingular('Clean up'),
          run: () => askToCleanUp(map),
        }),
    ];
  }

  #ownRows(): OptionRows {
    const { map } = this;
    const { model, entityManager, commands } = map;
    // A setting that was never stored counts as off.
    const { showCreatorAvatars = false, showIdeaBank = false } = map.settings;
    // A map without this command gives undefined here, which the comparison turns into a plain
    // false.
    const isRotating = commands.isRotatingMode?.() === true;
    // Without a user the comparison is false, so the row reads "Mouse".
    const usesTrackpad = entityManager.user?.getNavigationMode(entityManager) === 1;
    return [
      commands.toggleAutoFocus &&
        !model.isOrganicTheme() &&
        drawSwitchRow({
          id: 'auto-focus',
          icon: 'focus-in',
          label: i18n.getSingular('Auto-Focus'),
          note: i18n.getSingular('Only the branch you work on is open'),
          isOn: map.autoCollapse,
          run: commands.toggleAutoFocus,
        }),
      commands.setRotatingMode &&
        drawSwitchRow({
          id: 'rotation',
          icon: 'rotate',
          label: i18n.getSingular('Rotation'),
          note: i18n.getSingular('The selected branch turns to the top'),
          isOn: isRotating,
          // The constructor listens to no event for rotation, so the redraw that moves the switch
          // is requested here.
          run: () => {
            commands.setRotatingMode?.(!isRotating);
            this.requestRender();
          },
        }),
      drawSwitchRow({
        id: 'show-creators',
        icon: 'user',
        label: i18n.getSingular('Show creators'),
        isOn: showCreatorAvatars,
        isDisabled: model.get('captureMode'),
        run: () => map.updateSettings('showCreatorAvatars', !showCreatorAvatars),
      }),
      commands.toggleIdeaBank &&
        drawSwitchRow({
          id: 'show-idea-bank',
          icon: 'idea-bank',
          label: i18n.getSingular('Idea bank'),
          isOn: showIdeaBank,
          run: () => {
            map.updateSettings('showIdeaBank', !showIdeaBank);
            // The variable still holds the state from before the click: true means that the bank
            // has just been hidden.
            createEvent({ type: showIdeaBank ? 'HIDE_IDEA_BANK' : 'SHOW_IDEA_BANK' });
          },
        }),
      drawSwitchRow({
        id: 'speed-keys',
        icon: 'keyboard',
        label: i18n.getSingular('Speed keys'),
        isOn: map.hasView('speed-keys'),
        // The constructor redraws on this same event, and the switch then depends on whether the
        // map has the view.
        run: () => Events.trigger('paper:toggleSpeedKeys'),
      }),
      drawActionRow({
        id: 'navigation-mode',
        icon: 'mouse',
        label: i18n.getSingular('Navigation mode'),
        end: usesTrackpad ? i18n.getSingular('Trackpad') : i18n.getSingular('Mouse'),
        run: this.#leaving(() => Events.trigger('navigation-mode:show')),
      }),
    ];
  }

  #togetherRows(): OptionRows {
    const { map } = this;
    const { model, entityManager } = map;
    // These commands are optional, and one that the map doesn't offer takes its row away.
    const { onPresentationStart, showPublicSharing, startMeeting, exportItems } = map.commands;
    const isSolo = model.get('captureMode');
    // Gives undefined where meetings can't be started, so the entry drops out like the false ones,
    // even if the ability is there.
    const meeting = (type: 'ZOOM' | 'JITSI', label: string): TemplateResult | undefined =>
      startMeeting && drawActionRow({ icon: 'video', label, run: this.#leaving(() => startMeeting(type)) });
    // Solo mode isn't offered on organic and radial maps, but while it is on, its row shows there
    // too, so that it can still be turned off.
    return [
      (isSolo || !(model.isOrganicTheme() || model.isRadialTheme())) &&
        drawSwitchRow({
          id: 'capture-mode',
          icon: 'hide',
          label: i18n.getSingular('Brainstorm Solo mode'),
          note: model.isUserAdmin(entityManager.user?.id)
            ? i18n.getSingular('Members see only their own ideas')
            : i18n.getSingular('Only admins can turn this on or off'),
          isOn: isSolo,
          isDisabled: !map.may('update/captureMode'),
          run: () => model.updateProperty(entityManager, 'captureMode', !isSolo),
        }),
      drawSwitchRow({
        id: 'voting',
        icon: 'vote',
        label: i18n.getSingular('Voting'),
        isOn: model.isVotingEnabled(),
        isDisabled: !map.may('update/voting'),
        run: () => this.#toggleVoting(),
      }),
      onPresentationStart &&
        drawSwitchRow({
          id: 'live-share',
          icon: 'present',
          label: i18n.getSingular('Live share'),
          note: getPresenterMessage(map.model, map.entityManager),
          isOn: model.isPresentationActive(),
          isDisabled: !maySwitchLiveShare(model, entityManager.user?.id),
          // The right to switch is checked again in the function called, so the disabled state of
          // the row isn't the only guard.
          run: () => toggleLiveShare(map),
        }),
      showPublicSharing &&
        drawActionRow({
          icon: 'public',
          label: i18n.getSingular('Public sharing'),
          run: this.#leaving(showPublicSharing),
        }),
      hasAbility('VIDEO_MEETING') && meeting('JITSI', i18n.getSingular('Start a video meeting')),
      hasAbility('ZOOM') && meeting('ZOOM', i18n.getSingular('Start a Zoom meeting')),
      exportItems &&
        drawActionRow({
          icon: 'export',
          label: i18n.getSingular('Export'),
          isDisabled: !map.may('export'),
          run: this.#leaving(() => exportItems()),
        }),
    ];
  }

  /** Visitors can't go on voting where members can't. */
  #toggleVoting(): void {
    const { model, entityManager } = this.map;
    // This is the state to come, not the present one: with voting enabled now, it is false.
    const isOn = !model.isVotingEnabled();
    const builder = new PatchBuilder().update('voting', isOn);
    // Only turning voting off touches the visitors' right, and only if they have it. Turning
    // voting on again doesn't give it back.
    if (!isOn && model.get('publicPermissions').vote) builder.updateObject('publicPermissions', 'vote', false);
    // Both patches go out in one update, so voting and the visitors' right change together.
    entityManager.updateEntity({ entity: model, patches: builder.getPatches() });
  }
}

/**
 * Connects the map to the events that ask for the options or the export. It is meant to run once
 * for each map, as a second call would add the listeners again.
 */
export function offerOptions(map: PaperView): void {
  const { model } = map;
  map.listenTo(model, 'subheader:moreButtonClicked', (anchor) =>
    showPopover(map, 'more-options', { anchor, label: i18n.getSingular('Map options') }, () => new MoreOptions(map)),
  );
  // The menu of the board offers the export only where somebody answers.
  map.once('paperViewLoaded', () => {
    // Looked up after loading and just once, so an export command added to the map later isn't
    // noticed.
    const { exportItems } = map.commands;
    if (exportItems) map.listenTo(model, 'boardOptions:export', () => exportItems());
  });
}
