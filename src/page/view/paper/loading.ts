import type { TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { cssFont, loadFonts } from '../../base/measure/text_width';
import { cssFontFamily } from '../../base/text/font_families';
import { fontFamilyOf } from '../../tvl/layout/label';
import { drawLoadFailure } from '../common/states';
import type { PaperView } from './paper';
import { needTasks } from './tasks/needed_tasks';

interface Steps {
  ready(): void;
  waiting(isWaiting: boolean): void;
}

class CannotLoad extends View<{ retry: [] }> {
  protected override template(): TemplateResult {
    return drawLoadFailure(
      i18n.getSingular('This Mind Map could not be loaded. Check your connection and try again.'),
      () => this.trigger('retry'),
      'map-failure',
    );
  }
}

/** Gets the items of the map, its tasks and its font. With all at hand, `ready` runs at once. */
export function loadMap(map: PaperView, steps: Steps): void {
  const { model, entityManager } = map;
  const { importLoading } = model.marks;
  if (importLoading && !importLoading.loaded) {
    map.listenToOnce(Events, importLoading.loadedEventName, () => {
      importLoading.loaded = true;
      loadMap(map, steps);
    });
    return;
  }
  if (model.loaded) return whenAllIsThere(map, steps);
  const request = entityManager.retrieveEntity({
    type: 'PAPER',
    id: model.id,
    force: true,
    success: () => {
      entityManager.setPaperLoaded(model, conf.supportOffline);
      if (map.isRemoved) return;
      whenAllIsThere(map, steps);
      Events.trigger('event:board-loaded', model.id);
    },
    error: ({ status }) => {
      if (map.isRemoved) return;
      steps.waiting(false);
      if (status !== 401) offerRetry(map, steps);
    },
  });
  map.own(() => request?.abort());
}

function offerRetry(map: PaperView, steps: Steps): void {
  const notice = map.replaceView('failure', new CannotLoad());
  const retry = (): void => {
    map.removeView('failure');
    steps.waiting(true);
    loadMap(map, steps);
  };
  notice.on('retry', retry);
  notice.listenTo(Events, 'app:network', (state) => state === 'online' && retry());
  map.el.append(notice.render().el);
}

function whenAllIsThere(map: PaperView, steps: Steps): void {
  const font = { family: cssFontFamily(fontFamilyOf(map.model, map.entityManager)) };
  const goOn = (): void => {
    // One that is gone by now has no items either; the shell leads away from it.
    if (map.isRemoved || !map.entityManager.getCollection('PAPER').has(map.model.id)) return;
    if (map.getCentralIdea()) return steps.ready();
    console.warn('PAPER: No root entities available');
    steps.waiting(false);
    const text = 'An unexpected error occurred. Please contact Zuvo support if the problem persists.';
    Alert.info(i18n.getSingular(text), () => Events.trigger('controller/load/view', 'all'));
  };
  const waits: Promise<unknown>[] = [];
  const tasks = needTasks(map);
  if (tasks) waits.push(tasks);
  if (!document.fonts.check(cssFont(font, 16), 'Aa')) waits.push(loadFonts([font]));
  if (waits.length) void Promise.all(waits).then(goOn);
  else goOn();
}
