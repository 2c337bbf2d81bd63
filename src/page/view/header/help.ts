import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { type ArticleKey, getArticle } from '../../base/article/util';
import { hasAbility } from '../../base/abilities';
import { conf } from '../../base/conf';
import { blurBehind } from '../../base/overlay/modal';
import { track } from '../../base/tracking/tracking';
import { getVideo, type TutorialVideo, type VideoKey } from '../../base/video/util';
import { tabs } from '../../kit/tabs';
import type { Guide } from '../onboarding/guide';
import { VideoPopup } from '../video/popup';
import { drawCloseButton } from '../common/dialog_parts';
import { Popup } from '../widgets/popups/popup';

const guidesId = 'guides';

interface Section {
  id: string;
  label: string;
  videos: readonly VideoKey[];
  articles?: readonly ArticleKey[];
}

const tutorialSections = (): Section[] => [
  {
    id: 'mindmaps',
    label: i18n.getSingular('Mind maps'),
    videos: ['mindMaps', 'mindMapRadial', 'mindMapOptions', 'branchEditor', 'floatingText'],
    articles: ['organicMindMaps'],
  },
  { id: 'whiteboards', label: i18n.getSingular('Whiteboards'), videos: ['whiteboards', 'documentEditor'] },
  {
    id: 'taskboards',
    label: i18n.getSingular('Task boards'),
    videos: [
      'taskBoards',
      'taskBoardCanvas',
      'taskBoardWorkflow',
      'taskBoardGantt',
      'taskBoardDyslexiaView',
      'taskSidebar',
    ],
  },
  { id: 'popular', label: i18n.getSingular('Popular'), videos: ['taskBar', 'planner', 'chat'] },
];

/** The guides of the program, tutorial videos and articles by subject, and the ways to people who can help. */
export class Help extends Popup {
  #open = guidesId;

  constructor(private readonly guides: readonly Guide[]) {
    super();
    this.own(blurBehind());
  }

  protected override onOpen(): void {
    track('header [help]');
  }

  protected override template(): TemplateResult {
    const sections = tutorialSections();
    const section = sections.find(({ id }) => id === this.#open);
    const open = (id: string): void => {
      this.#open = id;
      this.render();
    };
    const all = [{ id: guidesId, label: i18n.getSingular('Guides') }, ...sections];
    const choices = all.map(({ id, label }) => ({ id, label, panelId: 'help-section' }));
    return html`<div class="modal" id="modal-help">
      <header>
        <h2>${i18n.getSingular('Help & tutorials')}</h2>
        ${drawCloseButton()}
      </header>
      ${tabs(choices, this.#open, open)}
      <div
        class="body video-section"
        id="help-section"
        role="tabpanel"
        aria-label=${all.find(({ id }) => id === this.#open)?.label ?? nothing}
      >
        ${section ? this.#drawSection(section) : this.#drawGuides()}
      </div>
      <footer>${drawLinks()}</footer>
    </div>`;
  }

  #drawGuides(): TemplateResult {
    const start = (run: () => void): void => {
      // It looks for its place on the screen when the dialog has left it.
      this.on('view:closed', run);
      this.close();
    };
    const here = this.guides.flatMap(({ label, start: run }) =>
      run
        ? html`<li>
            <button type="button" class="btn" @click=${() => start(run)}><i class="icon-present"></i>${label}</button>
          </li>`
        : [],
    );
    const elsewhere = this.guides.filter((guide) => !guide.start);
    return html`<div class="guides">
      <h3>${i18n.getSingular('On this screen')}</h3>
      <ul>
        ${here}
      </ul>
      <h3>${i18n.getSingular('On other screens')}</h3>
      <p class="small muted">${i18n.getSingular('Open the place, then come back here to start its guide.')}</p>
      <dl>
        ${elsewhere.map(
          ({ label, place }) =>
            html`<div>
              <dt>${label}</dt>
              <dd class="muted">${place}</dd>
            </div>`,
        )}
      </dl>
    </div>`;
  }

  #drawSection({ videos, articles = [] }: Section): TemplateResult {
    const thumbs = [
      ...videos.flatMap((key) => {
        const video = getVideo(key);
        return video ? this.#drawThumb(video.videoUrl, video, (event) => this.#watch(event, video)) : [];
      }),
      ...articles.flatMap((key) => {
        const article = getArticle(key);
        return article ? this.#drawThumb(article.articleUrl, article) : [];
      }),
    ];
    return thumbs.length
      ? html`<div class="video-thumbs">${thumbs}</div>`
      : html`<p class="empty muted">${i18n.getSingular('There are no videos on this subject yet.')}</p>`;
  }

  #drawThumb(
    address: string,
    { smallThumbUrl, caption }: Pick<TutorialVideo, 'smallThumbUrl' | 'caption'>,
    watch?: (event: Event) => void,
  ): TemplateResult {
    return html`<a
      class="card link video-thumb"
      href=${address}
      target=${watch ? nothing : '_blank'}
      rel="noopener"
      @click=${watch}
      ><img src=${this.assetUrl(smallThumbUrl)} alt="" /><span>${caption}</span></a
    >`;
  }

  #watch(event: Event, video: TutorialVideo): void {
    event.preventDefault();
    event.stopPropagation();
    const popup = this.replaceView('tutorial-video-popup', new VideoPopup(video));
    popup.on('view:closing', () => {
      this.el.classList.remove('stands-back');
      this.onOpen();
    });
    popup.on('view:closed', () => this.removeView('tutorial-video-popup'));
    this.el.classList.add('stands-back');
    popup.render();
  }
}

/** Those whose address is set. */
function drawLinks(): unknown {
  const { supportUrl, services } = conf;
  const email = i18n.supportEmail || conf.supportEmail;
  const demoUrl = hasAbility('DEMO') && i18n.locale !== 'ko' && `${services.account.url}/request-demo`;
  const links = [
    ['view-guides', supportUrl, i18n.getSingular('Support guides'), 'help [support articles]'],
    ['contact-us', email && `mailto:${email}`, i18n.getSingular('Contact us'), 'help [contact us]'],
    ['request-demo', demoUrl, i18n.getSingular('Request a demo'), 'help [request demo]'],
  ] as const;
  return links.map(([name, address, label, event]) =>
    address
      ? html`<a class="btn ${name}" href=${address} target="_blank" rel="noopener" @click=${() => track(event)}
          >${label}</a
        >`
      : nothing,
  );
}
