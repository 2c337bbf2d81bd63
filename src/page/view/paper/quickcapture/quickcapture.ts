import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { createEvent } from '../../../base/analytics/analytics';
import { Events } from '../../../base/halvoran/events';
import { clipAndEscape, containsSubString } from '../../../base/text/util';
import { getVideo } from '../../../base/video/util';
import { announce } from '../../../kit/announce';
import { makeDraggable } from '../../../kit/drag/drag';
import { openMenu } from '../../../kit/menu';
import { RowList } from '../../../kit/row_list';
import { PaperItem } from '../../../model/paper_item';
import type { User } from '../../../model/user';
import { drawFace, followFaces } from '../../avatar/face_template';
import { typedIn } from '../../common/dialog_parts';
import { drawSearchField } from '../../common/search_field';
import { drawTool } from '../../common/tool_button';
import { SidePanel } from '../../component_kit/side_panel';
import { VideoTutorial } from '../../video/video_tutorial';
import { labelValues } from '../edit/adding';
import { inOneStep } from '../edit/step';
import type { PaperView } from '../paper';
import { takeIdeaBankRequest } from './bank_request';
import { ideaDrag, isBanked, takeIdeas } from './idea_drag';

/** The ideas of a map that have no place on it yet, the newest first. */
export class QuickCapture extends SidePanel {
  readonly #rows = new RowList<PaperItem>(
    ({ id }) => id,
    (idea) => this.#drawRow(idea),
    (row) => {
      row.classList.add('map-quickcapture-idea');
      row.tabIndex = 0;
    },
  );
  #ideas: readonly PaperItem[] = [];
  #searched = '';
  #member: User | undefined;
  /** Typed here since the search began: they show although they may not match. */
  readonly #typed = new Set<PaperItem>();
  #edited: PaperItem | undefined;
  #isDragging = false;

  constructor(private readonly map: PaperView) {
    super('left', i18n.getSingular('Idea bank'), 'map-quickcapture');
    const { entityManager, paperItems, model } = map;
    this.#rows.el.className = 'map-quickcapture-scroll';
    this.listenTo(paperItems, 'settled', ({ added, changed, removed }) => {
      const isConcerned = (item: PaperItem): boolean => isBanked(item) || this.#ideas.includes(item);
      if ([...added, ...changed, ...removed].some(isConcerned)) this.requestRender();
    });
    for (const name of ['permissions', 'captureMode'] as const) {
      this.listenTo(model, `change:${name}`, () => this.requestRender());
    }
    followFaces(this, entityManager, () => this.requestRender());
    this.listenToDom(this.#rows.el, 'keydown', (event) => this.#onRowKey(event));
    this.own(this.#makeDraggable());
    if (!getVideo('ideaBank')) return;
    const video = new VideoTutorial({ entityManager, videoIndex: 'ideaBank', videoKey: 'VIDEO_PROMPT_IDEA_BANK' });
    this.addView('video', video).render();
  }

  override open(): this {
    super.open().el.querySelector<HTMLElement>('.quickcapture-input')?.focus({ preventScroll: true });
    return this;
  }

  #ideaOf(row: EventTarget | null): PaperItem | undefined {
    return row instanceof HTMLLIElement ? this.map.paperItems.get(row.dataset['id']) : undefined;
  }

  #mayMove(idea: PaperItem | undefined): idea is PaperItem {
    return idea !== undefined && isBanked(idea) && this.map.mayChange(idea, 'paperItem/update/parentId');
  }

  #makeDraggable(): () => void {
    return makeDraggable(this.#rows.el, {
      items: 'li',
      findScreen: () => this.el,
      isThere: (row) => {
        const idea = this.#ideaOf(row);
        return idea !== undefined && isBanked(idea);
      },
      canDrag: (row) => this.#mayMove(this.#ideaOf(row)) && this.#ideaOf(row) !== this.#edited,
      onStart: (drag) => {
        const idea = this.#ideaOf(drag.item);
        if (idea) ideaDrag.carry(drag, idea);
        drag.item.classList.add('dragging');
        this.#isDragging = true;
      },
      onEnd: (drag) => {
        drag.item.classList.remove('dragging');
        this.#isDragging = false;
        this.requestRender();
      },
    });
  }

  /** The way onto the map for those who don't drag. */
  #onRowKey(event: KeyboardEvent): void {
    const { map } = this;
    const idea = this.#ideaOf(event.target);
    const parent = map.getSelectedModel();
    if (event.key !== 'Enter' || !this.#mayMove(idea) || !parent) return;
    const row = event.target instanceof Element ? event.target : undefined;
    const next = row?.nextElementSibling ?? row?.previousElementSibling ?? this.el.querySelector('input');
    if (!map.commands.placeIdea?.(idea, parent)) return;
    announce(i18n.getSingular('Added to {{name}}', { name: parent.getLabel() }));
    if (next instanceof HTMLElement) next.focus();
  }

  #add(event: KeyboardEvent): void {
    const text = typedIn(event).trim();
    if (event.key !== 'Enter' || event.isComposing || !text || !this.map.may('paperItem/create')) return;
    const idea = { type: 'node', parentId: null, position: { x: 0, y: 0 }, text } as const;
    this.#typed.add(inOneStep(this.map, (step) => step.add(idea)));
    if (event.target instanceof HTMLInputElement) event.target.value = '';
  }

  #edit(idea: PaperItem): void {
    this.#edited = idea;
    const field = this.render().el.querySelector('textarea');
    if (!field) return;
    field.value = idea.getLabel();
    field.focus();
  }

  #endEdit(idea: PaperItem, typed: string): void {
    if (this.#edited !== idea) return;
    const text = typed.trim();
    this.#edited = undefined;
    if (text && text !== idea.getLabel() && isBanked(idea))
      inOneStep(this.map, (step) => step.update(idea, labelValues(text)));
    this.requestRender();
  }

  #delete(idea: PaperItem): void {
    const { map } = this;
    if (!map.mayChange(idea, 'paperItem/update/deleted')) {
      return Alert.warn(i18n.getSingular('You do not have the permission to delete this idea.'));
    }
    Alert.deleteConfirm(
      {
        entityType: i18n.getSingular('Idea'),
        canBeUndone: true,
        name: clipAndEscape({ text: idea.getLabel(), maxLength: 200 }),
      },
      (isConfirmed) => {
        if (isConfirmed && isBanked(idea)) inOneStep(map, (step) => step.update(idea, { deleted: true }));
      },
    );
  }

  #filter(searched: string, member: User | undefined): void {
    this.#searched = searched;
    this.#member = member;
    this.#typed.clear();
    this.render();
  }

  #nameOf(member: User | undefined): string {
    if (!member) return i18n.getSingular('All Members');
    return member === this.map.entityManager.user ? i18n.getSingular('Me') : member.getDisplayName();
  }

  readonly #chooseMember = ({ currentTarget }: Event): void => {
    const { entityManager, model } = this.map;
    const members = entityManager.getCollection('USER').getByIds(model.getMemberUserIds()).orderByFullname().models;
    const entries = [undefined, ...members].map((member) => ({
      label: html`<span class="idea-member"
        >${member ? drawFace(member, { size: 22, showPresence: true, isDecorative: true }) : nothing}${this.#nameOf(member)}</span
      >`,
      isActive: member === this.#member,
      run: () => this.#filter(this.#searched, member),
    }));
    if (currentTarget instanceof Element) openMenu(currentTarget, entries, { placement: 'bottom-end' });
  };

  override remove(): void {
    const typed = this.el.querySelector('textarea')?.value;
    if (this.#edited && typed) this.#endEdit(this.#edited, typed);
    super.remove();
  }

  override render(): this {
    const { paperItems, model } = this.map;
    // The rows hold still under a drag.
    if (this.#isDragging) return this;
    const searched = this.#searched.trim();
    this.#ideas = paperItems
      .filterByPaperIdAndType(model.id, 'node')
      .models.filter((item) => isBanked(item) && (!this.#member || item.get('createdBy') === this.#member.id))
      .filter((idea) => this.#typed.has(idea) || containsSubString(idea.getWords(this.map.entityManager, ''), searched))
      .toReversed()
      .toSorted((a, b) => (b.get('createdAt') ?? '').localeCompare(a.get('createdAt') ?? ''));
    this.#rows.show(this.#ideas);
    return super.render();
  }

  protected override template(): TemplateResult {
    const count = this.#ideas.length;
    const isFiltering = Boolean(this.#searched || this.#member);
    const none = isFiltering
      ? html`<div class="empty map-quickcapture-noresults"><p>${i18n.getSingular('No ideas match.')}</p></div>`
      : html`<div class="empty map-quickcapture-placeholder">
          <span class="sign gone"><i class="icon-idea-bank"></i></span>
          <p>${i18n.getSingular('Keep ideas here until you know where they belong.')}</p>
        </div>`;
    return html`${this.drawHeader(`(${count})`)}
      <div class="idea-fields">
        <input
          class="input quickcapture-input"
          autocomplete="off"
          dir="auto"
          maxlength=${PaperItem.MaxTextLength}
          placeholder=${i18n.getSingular('Type an idea')}
          aria-label=${i18n.getSingular('New idea')}
          ?disabled=${!this.map.may('paperItem/create')}
          @keydown=${(event: KeyboardEvent) => this.#add(event)}
        />
        <div ?hidden=${!count && !isFiltering}>
          ${drawSearchField(i18n.getSingular('Search'), (text) => this.#filter(text, this.#member), { type: 'search', value: this.#searched })}
          <button type="button" class="btn selected-member" aria-haspopup="menu" @click=${this.#chooseMember}>
            <span class="clip">${this.#nameOf(this.#member)}</span><i class="icon-chevron-down"></i>
          </button>
        </div>
      </div>
      <div class="panel-body">${this.#rows.el}${count ? nothing : none}${this.slot('video')}</div>
      ${count ? html`<footer>${i18n.getSingular('Drag an idea onto the map.')}</footer>` : nothing}`;
  }

  #drawRow(idea: PaperItem): TemplateResult {
    const { map } = this;
    if (idea === this.#edited) return this.#drawEditor(idea);
    const creator = map.entityManager.getCollection('USER').get(idea.get('createdBy'));
    const edit = drawTool('edit', i18n.getSingular('Edit'), () => this.#edit(idea));
    return html`<span class="quick-capture-idea-label" dir="auto">${idea.getWords(this.map.entityManager, '')}</span>
      ${creator ? drawFace(creator, { size: 24 }) : nothing}
      ${map.mayChange(idea, 'paperItem/update/text') ? edit : nothing}
      ${drawTool('delete', i18n.getSingular('Delete'), () => this.#delete(idea))}`;
  }

  #drawEditor(idea: PaperItem): TemplateResult {
    const onKey = (event: KeyboardEvent): void => {
      if (event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
      event.preventDefault();
      event.stopPropagation();
      this.#endEdit(idea, event.key === 'Enter' ? typedIn(event) : '');
      if (event.target instanceof Element) event.target.closest('li')?.focus();
    };
    return html`<textarea
      rows="1"
      dir="auto"
      maxlength=${PaperItem.MaxTextLength}
      aria-label=${i18n.getSingular('Idea')}
      @keydown=${onKey}
      @blur=${(event: Event) => this.#endEdit(idea, typedIn(event))}
    ></textarea>`;
  }
}

export function offerIdeaBank(map: PaperView): void {
  /** The map's window gives way to the bank, but what it shows stays where it is. */
  const change = (run: () => void): void => {
    const { scroller } = map;
    const origin = { x: 0, y: 0 };
    const before = scroller.toClient(origin).x;
    run();
    scroller.reflow();
    scroller.scrollBy(scroller.toClient(origin).x - before, 0);
    map.keepSelectionInSight();
    map.trigger('ideaBankToggled');
  };
  const close = (): void => {
    if (map.hasView('quick-capture')) change(() => map.removeView('quick-capture'));
  };
  const { user } = map.entityManager;
  takeIdeas(map);
  if (user) map.listenTo(user, 'change:paperSettings2', () => map.settings.showIdeaBank || close());
  const open = (): void => {
    map.commands.stopEditing?.();
    change(() => map.addView('quick-capture', new QuickCapture(map)).open().on('view:closed', close));
  };
  map.provide({ toggleIdeaBank: () => (map.hasView('quick-capture') ? close() : open()) });
  const answerRequest = (): void => {
    if (!takeIdeaBankRequest(map.model.id) || map.hasView('quick-capture')) return;
    // The bank stays open only while its button is shown.
    if (!map.settings.showIdeaBank) map.updateSettings('showIdeaBank', true);
    createEvent({ type: 'OPEN_IDEA_BANK' });
    open();
  };
  map.listenTo(Events, 'papers:toggleIdea', answerRequest);
  map.listenTo(Events, 'paper:viewLoaded', () => map.after(0, answerRequest));
}
