import type { Settled } from '../../base/halvoran/collection';
import { debounce } from '../../base/timing/debounce';
import type { PaperItem } from '../../model/paper_item';
import type { PaperView } from './paper';

/** What the news mean for the drawing of this map. An item that `isDrawn` may have left for another one. */
export function newsOfMap({ model }: PaperView, news: Settled<PaperItem>, isDrawn: (item: PaperItem) => boolean) {
  const isOurs = (item: PaperItem): boolean => item.getPaperId() === model.id || isDrawn(item);
  return {
    added: news.added.filter(isOurs),
    changed: news.changed.filter((item) => isOurs(item) && isSeen(item, news)),
    removed: news.removed.filter(isOurs),
  };
}

/** The answer of the service to an edit changes nothing but its stamps. */
const stamps: readonly string[] = ['version', 'updatedBy', 'updatedAt'];

function isSeen(item: PaperItem, news: Settled<PaperItem>): boolean {
  const names = Object.keys(item.attributes).filter((name) => !stamps.includes(name));
  return news.hasChanged(item, ...(names as (keyof PaperItem['attributes'])[]));
}

/** Another alphabet, weight or family is fetched when it is first drawn: what was measured until then had a stand-in. */
export function onFontsLoaded(map: PaperView, measure: () => void): void {
  const measureAgain = debounce(measure, 0);
  const onLoaded = ({ fontfaces }: FontFaceSetLoadEvent): void => {
    if (fontfaces.some(({ family }) => !family.includes('Variable'))) measureAgain();
  };
  document.fonts.addEventListener('loadingdone', onLoaded);
  map.own(() => {
    document.fonts.removeEventListener('loadingdone', onLoaded);
    measureAgain.cancel();
  });
}
