/*
 * Draws the part of the settings in which a template is described and published: status,
 * categories, partner, page, language and pictures. Plain values go through the form, which writes
 * them to the board. Pictures are uploaded first, and their address is written when that has
 * succeeded; until then their state lives in a map here, and every change of it asks for a new
 * render.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { conf } from '../../../base/conf';
import { View } from '../../../base/halvoran/view';
import { isOpenableAddress, webAddressOf } from '../../../base/text/web_address';
import { chooseFiles } from '../../../kit/drop_zone';
import type { API } from '../../../sync/api/api';
import { uploadPublicPicture } from '../../../sync/upload/stored_file';
import { siteAddress } from '../../common/site_links';
import { drawDocumentCategoryPicker } from './category_picker';
import type { SettingsForm } from './form';
import { PlainTextField } from './text_field';
import type { Variant } from './variants';

export type Uploads = Pick<API, 'getUploadLocation'>;
type Picture = Variant['pictures'][number];

const languages = ['en', 'de', 'es', 'fr', 'ja', 'ko', 'pt', 'zh'];

/** What staff set on a template that is offered to everybody. */
export class Publishing extends View {
  /** How much of a picture has been sent, from 0 to 1. */
  readonly #uploads = new Map<Picture, number | 'failed'>();

  constructor(
    private readonly form: SettingsForm,
    private readonly api: Uploads,
  ) {
    super(document.createElement('section'));
    // Created once and registered as a child view, so that it outlasts the renders of this
    // section; renderView puts it in its row.
    const field = new PlainTextField(form, {
      name: 'url',
      empty: i18n.getSingular('Set url'),
      prompt: siteAddress('/templates/...'),
      // Returning undefined accepts the text. An empty one passes, too, so that the address can be
      // taken away.
      validate: (text) => (!text || webAddressOf(text) ? undefined : i18n.getSingular('Please enter a web address.')),
      save: (text) => form.set('url', webAddressOf(text) ?? null),
    });
    this.addView('url', field);
  }

  /** It goes on, and is written, when the dialog has closed. */
  async upload(name: Picture, file: File): Promise<void> {
    // Also serves as the progress callback of the upload. A number moves the bar, 'failed' brings
    // the note, and no argument forgets the picture, which then looks as if nothing had been
    // started.
    const show = (state?: number | 'failed'): void => {
      if (state === undefined) this.#uploads.delete(name);
      else this.#uploads.set(name, state);
      this.requestRender();
    };
    // Before the first await, so that the bar replaces the button at once and an older failure
    // disappears.
    show(0);
    try {
      // The form checks the right here, when the upload has ended, and not when it began.
      this.form.set(name, await uploadPublicPicture(this.api, file, show));
      show();
    } catch (error) {
      console.error(name === 'thumbnailUrl' ? 'VIEW:THUMBNAIL_IMAGE:error' : 'VIEW:PREVIEW_IMAGE:error', error);
      // Stays until the next upload of the same picture begins.
      show('failed');
    }
  }

  async #choose(name: Picture): Promise<void> {
    // Without a chosen file the first element is undefined, and nothing is uploaded.
    const [file] = await chooseFiles({ accept: 'image/*', isMultiple: false });
    if (file) await this.upload(name, file);
  }

  protected override template(): TemplateResult {
    const { form } = this;
    const { board, variant } = form;
    // A board without a type counts as not published.
    const { type = 'TEMPLATE', language, featured = false } = board.attributes;
    // Goes into isDisabled below together with the right, because a value given there replaces the
    // form's own check.
    const isPublishable = variant.isPublishable(board);
    // Intl takes language tags with a hyphen and throws on an underscore, so 'pt_BR' becomes
    // 'pt-BR'. Names are asked for the listed codes only; another stored code is shown as it is,
    // since a malformed one would throw, too.
    const names = new Intl.DisplayNames([i18n.locale.replace('_', '-')], { type: 'language' });
    return html`<h3>${i18n.getSingular('Publishing')}</h3>
      ${form.select<string>({
        ...form.field('type'),
        label: i18n.getSingular('Status'),
        note: isPublishable ? undefined : i18n.getSingular('Fill in what stands below to publish it.'),
        value: type,
        values: ['TEMPLATE', 'ZUVO_TEMPLATE'],
        textOf: (key) => (key === 'TEMPLATE' ? i18n.getSingular('Not published') : i18n.getSingular('Published')),
        isDisabled: !isPublishable || !form.may('type'),
      })}
      ${drawDocumentCategoryPicker(form)} ${variant.isClassic ? nothing : this.#drawPartnerAndPage()}
      ${form.select({
        ...form.field('language'),
        label: i18n.getSingular('Language'),
        value: language || 'en',
        values: languages,
        textOf: (code) => (languages.includes(code) && names.of(code)) || code,
      })}
      ${form.switch({ ...form.field('featured'), label: i18n.getSingular('Featured'), value: featured })}
      ${variant.pictures.map((name) => this.#drawPicture(name))}`;
  }

  #drawPartnerAndPage(): TemplateResult[] {
    const { form } = this;
    // Keyed by the id that is stored on the board.
    const partners = new Map(Object.entries(conf.zuvoPartnerAssets));
    return [
      form.select({
        name: 'zuvoPartnerId',
        label: i18n.getSingular('Partner'),
        value: form.board.attributes.zuvoPartnerId ?? '',
        values: ['', ...partners.keys()],
        // An id that is no longer configured is shown as itself, and the empty one as 'No
        // partner'.
        textOf: (id) => partners.get(id)?.label ?? (id || i18n.getSingular('No partner')),
        // The select needs a string, the board gets null for no partner.
        write: (id) => form.field('zuvoPartnerId').write(id || null),
      }),
      form.row({ name: 'url', label: i18n.getSingular('Page on the web site') }, this.renderView('url')),
    ];
  }

  /**
   * The state decides what is drawn: a number gives the bar, anything else the button. The test is
   * for the type because 0 is a running upload as well; 0.25 fills the bar to 25%. An address that
   * isOpenableAddress refuses gets neither link nor picture.
   */
  #drawPicture(name: Picture): TemplateResult {
    const { form } = this;
    const url = form.board.attributes[name];
    const state = this.#uploads.get(name);
    const label = name === 'thumbnailUrl' ? i18n.getSingular('Thumbnail') : i18n.getSingular('Preview image');
    const note =
      state === 'failed' ? i18n.getSingular('The image could not be uploaded. Please try again.') : undefined;
    return form.row(
      { name, label, note },
      html`${
        url && isOpenableAddress(url)
          ? html`<a href=${url} target="_blank" rel="noopener"><img class="board-art" src=${url} alt=${label} /></a>`
          : nothing
      }
      ${
        typeof state === 'number'
          ? html`<span class="progress" role="progressbar" aria-label=${label}
              ><i style="--value: ${state * 100}%"></i
            ></span>`
          : html`<button
              type="button"
              class="btn small"
              ?disabled=${!form.may(name)}
              @click=${() => void this.#choose(name)}
            >
              <i class="icon-upload"></i>${i18n.getSingular('Upload')}
            </button>`
      }`,
    );
  }
}
