/*
 * Turns the state of a photo search into thumbnails with credits, a button for the next page and a
 * line for messages. It holds nothing itself: clicks go out through `select` and `loadMore`, and
 * the caller draws again with the changed state and selection.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../shared/i18n/current';
import type { PhotoSearchState } from './photo_search';
import type { StockPhoto } from './stock_photo';

export interface PhotoGridOptions {
  state: PhotoSearchState;
  /** After a choice the others are out of reach. */
  selected: StockPhoto | undefined;
  select: (photo: StockPhoto) => void;
  loadMore: () => void;
}

const referral = '?utm_source=halvoran&utm_medium=referral';

/** Photos with their makers' names, the way to more of them, or why there are none. */
export function drawPhotoGrid({ state, selected, select, loadMore }: PhotoGridOptions): TemplateResult {
  // The button for more lies inside the hidden part, so it shows only when there are photos, a
  // next page and no search under way.
  const { photos, isSearching, message, nextPage } = state;
  return html`<div class="image-results" ?hidden=${!photos.length}>
      ${repeat(
        photos,
        ({ id }) => id,
        (photo) => drawPhoto(photo, selected, select),
      )}
      ${
        nextPage !== undefined && !isSearching
          ? html`<button
              type="button"
              class="btn image-chooser-unsplash-more"
              ?disabled=${selected !== undefined}
              @click=${loadMore}
            >
              ${i18n.getSingular('More images')}
            </button>`
          : nothing
      }
    </div>
    <div class="image-error" role="alert">${message ?? nothing}</div>`;
}

/**
 * The chosen photo's button stays enabled to keep its pressed state, so its click handler has to
 * check `selected` as well: a second click there calls nothing.
 */
function drawPhoto(
  photo: StockPhoto,
  selected: StockPhoto | undefined,
  select: (photo: StockPhoto) => void,
): TemplateResult {
  const { urls, user } = photo;
  const name = `${user.first_name} ${user.last_name}`.trim();
  // Compared by id, so a photo that was parsed anew from a later page still counts as the chosen
  // one.
  const isSelected = selected?.id === photo.id;
  const state = isSelected ? 'selected' : selected ? 'disable' : '';
  return html`<figure class="image-chooser-unsplash-result ${state}">
    <button
      type="button"
      aria-label=${i18n.getSingular('Image by {{userName}}', { userName: name })}
      aria-pressed=${isSelected}
      ?disabled=${selected !== undefined && !isSelected}
      @click=${() => selected ?? select(photo)}
    >
      <img src=${urls.thumb} alt="" loading="lazy" />
      ${isSelected ? html`<i class="icon-check"></i>` : nothing}
    </button>
    <figcaption>${drawCredit(name, user.links.html)}</figcaption>
  </figure>`;
}

/** One sentence with two links, in the order of the language. */
function drawCredit(name: string, profile: string): unknown {
  // The referral is joined on as plain text, which relies on an address without a query of its
  // own.
  const link = (text: string, address: string): TemplateResult =>
    html`<a href=${address + referral} target="_blank" rel="noopener">${text}</a>`;
  const parts: Readonly<Record<string, TemplateResult>> = {
    '{{website}}': link('Unsplash', 'https://unsplash.com/'),
    '{{userName}}': profile ? link(name, profile) : html`${name}`,
  };
  const sentence = i18n.getSingular('From {{website}} by {{userName}}');
  // The capturing group makes `split` keep the placeholders: the English sentence becomes "From ",
  // "{{website}}", " by ", "{{userName}}" and "". Placeholders are swapped for their links and
  // other text stays as it is, so a translation may put them in either order.
  return sentence.split(/(\{\{\w+\}\})/).map((part) => parts[part] ?? part);
}
