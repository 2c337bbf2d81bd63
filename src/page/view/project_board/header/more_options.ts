import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { hasAbility } from '../../../base/abilities';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { openDialog } from '../../../base/overlay/dialog';
import { getVideo } from '../../../base/video/util';
import { closePopupOf, closePopups, openPopover } from '../../../kit/popover';
import { mayOnBoard } from '../../board/kinds';
import { maySwitchLiveShare, startLiveShare, stopLiveShare } from '../../board/live_share';
import { BackgroundChooser } from '../../component_kit/background_chooser';
import {
  drawActionRow,
  drawFontRow,
  drawOptionSection,
  drawSwitchRow,
  type OptionRows,
} from '../../component_kit/option_rows';
import { openExporter } from '../../export/open_exporter';
import { requestExport } from '../../export/requests';
import { writeSetting } from '../../common/write_setting';
import { exportFormats } from '../export';
import type { ProjectBoard } from '../project_board';
import { drawShortcuts } from '../shortcuts';

type Page = 'options' | 'export' | 'keys';

const leadsOn = html`<i class="icon-chevron-right"></i>`;

/** For what opens in place of the popover. */
const leaving = (run: () => unknown) => (): void => {
  closePopups();
  run();
};

/** How the whiteboard looks and behaves, for oneself and for everybody. */
export class MoreOptions extends View {
  constructor(
    private readonly host: ProjectBoard,
    private page: Page = 'options',
  ) {
    super();
    this.el.className = 'option-rows';
    const redraw = (): void => this.requestRender();
    this.listenTo(host.model, 'change', redraw);
    this.listenTo(Events, 'navigation-mode:changed', redraw);
    if (host.entityManager.user) this.listenTo(host.entityManager.user, 'change', redraw);
  }

  protected override template(): TemplateResult {
    if (this.page === 'options') {
      return html`${drawOptionSection(i18n.getSingular('Look'), this.#lookRows())}
      ${drawOptionSection(i18n.getSingular('Just for you'), this.#ownRows())}
      ${drawOptionSection(i18n.getSingular('Together'), this.#togetherRows())}`;
    }
    const back = {
      icon: 'arrow-left',
      label: i18n.getSingular('Whiteboard options'),
      run: () => this.#turn('options'),
    };
    const mayEdit = this.host.canvas?.edits.may('create') === true;
    if (this.page === 'keys') return html`${drawActionRow(back)}${drawShortcuts(mayEdit)}`;
    return html`${drawActionRow(back)}
    ${hasAbility('IMAGE_EXPORT') ? drawOptionSection(i18n.getSingular('Export the Whiteboard'), this.#pictureRows()) : nothing}
    ${drawOptionSection(i18n.getSingular('Export the selection'), this.#selectionRows())}`;
  }

  #turn(page: Page): void {
    this.page = page;
    this.render().el.querySelector('button')?.focus();
  }

  #lookRows(): OptionRows {
    const { host } = this;
    const { model, entityManager } = host;
    return [
      mayOnBoard(model, 'update/boardFontFamily') && drawFontRow(this, model, entityManager),
      drawActionRow({
        id: 'background-colour',
        icon: 'background',
        label: i18n.getSingular('Background color'),
        end: html`<span class="colour-sample" style=${styleMap({ background: host.backgroundColour })}></span>`,
        isDisabled: !mayOnBoard(model, 'update/backgroundColor'),
        run: leaving(() => openDialog(host.replaceView('background', new BackgroundChooser({ model, entityManager })))),
      }),
    ];
  }

  #ownRows(): OptionRows {
    const { host } = this;
    const { entityManager, settings } = host;
    const { showCreatorAvatars = false, hideToolbarText = false } = settings;
    const isCentring = entityManager.user?.getSetting('centreSelected') === true;
    const usesTrackpad = entityManager.user?.getNavigationMode(entityManager) === 1;
    return [
      drawSwitchRow({
        id: 'centre-selected',
        icon: 'focus-in',
        label: i18n.getSingular('Center the selection'),
        note: i18n.getSingular('Bring the selected element to centre of the screen'),
        isOn: isCentring,
        run: () => writeSetting(entityManager, 'centreSelected', !isCentring),
      }),
      drawSwitchRow({
        id: 'show-creators',
        icon: 'user',
        label: i18n.getSingular('Show creators'),
        isOn: showCreatorAvatars,
        run: () => host.updateSettings('showCreatorAvatars', !showCreatorAvatars),
      }),
      drawSwitchRow({
        id: 'toolbar-text',
        icon: 'display',
        label: i18n.getSingular('Words in the toolbar'),
        isOn: !hideToolbarText,
        run: () => host.updateSettings('hideToolbarText', !hideToolbarText),
      }),
      drawActionRow({
        id: 'navigation-mode',
        icon: 'mouse',
        label: i18n.getSingular('Navigation mode'),
        end: usesTrackpad ? i18n.getSingular('Trackpad') : i18n.getSingular('Mouse'),
        run: leaving(() => Events.trigger('navigation-mode:show')),
      }),
      drawActionRow({
        id: 'keyboard-shortcuts',
        icon: 'keyboard',
        label: i18n.getSingular('Keyboard shortcuts'),
        end: leadsOn,
        run: () => this.#turn('keys'),
      }),
      getVideo('whiteboards') &&
        drawActionRow({
          icon: 'video',
          label: i18n.getSingular('Watch the video'),
          run: leaving(() => Events.trigger('event:watch-whiteboards-video')),
        }),
    ];
  }

  #togetherRows(): OptionRows {
    const { model, entityManager } = this.host;
    const isShared = model.isPresentationActive();
    return [
      drawSwitchRow({
        id: 'voting',
        icon: 'vote',
        label: i18n.getSingular('Voting'),
        isOn: model.isVotingEnabled(),
        isDisabled: !mayOnBoard(model, 'update/voting'),
        run: () => model.updateProperty(entityManager, 'voting', !model.isVotingEnabled()),
      }),
      drawSwitchRow({
        id: 'live-share',
        icon: 'present',
        label: i18n.getSingular('Live share'),
        isOn: isShared,
        isDisabled: !maySwitchLiveShare(model, entityManager.user?.id),
        run: () => (isShared ? stopLiveShare : startLiveShare)(entityManager, model),
      }),
      drawActionRow({
        id: 'export',
        icon: 'export',
        label: i18n.getSingular('Export'),
        end: leadsOn,
        isDisabled: !mayOnBoard(model, 'export'),
        run: () => this.#turn('export'),
      }),
    ];
  }

  #pictureRows(): OptionRows {
    const { model, entityManager } = this.host;
    const request = { entityType: 'PROJECT_BOARD', entityId: model.id };
    return exportFormats.map((format) =>
      drawActionRow({
        icon: format === 'PDF' ? 'file' : 'picture',
        label: format,
        isDisabled: !mayOnBoard(model, 'export'),
        run: leaving(() => requestExport(entityManager, 'exportWebappRenderer', { ...request, format })),
      }),
    );
  }

  #selectionRows(): OptionRows {
    const { host } = this;
    const { model: projectBoard, entityManager, selection } = host;
    const row = (entityType: 'PROJECT' | 'PAPER', icon: string, label: string): TemplateResult =>
      drawActionRow({
        id: `export-to-${entityType.toLowerCase()}`,
        icon,
        label,
        note: selection.length < 2 ? i18n.getSingular('Select two or more elements first') : undefined,
        isDisabled: selection.length < 2 || !mayOnBoard(projectBoard, 'export'),
        run: leaving(() =>
          openExporter(
            host,
            ({ ProjectBoardExporter }) =>
              new ProjectBoardExporter({ entityManager, projectBoard, entityType, selection }),
          ),
        ),
      });
    return [
      row('PROJECT', 'task-board', i18n.getSingular('To a new Task Board')),
      row('PAPER', 'mind-map', i18n.getSingular('To a new Mind Map')),
    ];
  }
}

/** A second press on the button closes it. */
export function showMoreOptions(host: ProjectBoard, anchor: HTMLElement, page?: Page): void {
  if (closePopupOf(anchor)) return;
  const view = host.replaceView('more-options', new MoreOptions(host, page)).render();
  const popup = openPopover(view.el, {
    anchor,
    className: 'whiteboard-options',
    label: i18n.getSingular('Whiteboard options'),
    placement: 'bottom-end',
    hasArrow: false,
    onClose: () => host.removeView('more-options'),
  });
  view.own(() => popup?.close());
}
