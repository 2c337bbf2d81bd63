import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { conf } from '../../../base/conf';
import { Events } from '../../../base/halvoran/events';
import { settle } from '../../../base/halvoran/settle';
import type { CollectionPaperItem } from '../../../collection/paper_item';
import { closePopupOf, openPopup } from '../../../kit/popover';
import type { Paper } from '../../../model/paper';
import type { PaperItem } from '../../../model/paper_item';
import { hasPermission } from '../../../model/permissions/permissions';
import { drawSpinner } from '../../common/states';
import { drawTool } from '../../common/tool_button';
import { EntityList, type EntityRow } from '../../component_kit/entity_list';
import { mayOnBranch } from '../../entity/item';
import type { TaskContext } from '../context';
import { drawAction, drawProperty, drawValueButton, TaskField } from './field';
import { areLinksComing, checkNobodyMissing, getUserIdsNotOnProject } from './move';

const nameOfMap = (paper: Paper): string => paper.getName() || i18n.getSingular('Unnamed map');

/** The maps and branches that the task is linked to. The links are stored there; one to a whole map is on its central idea. */
export class MapLinks extends TaskField {
  /** In the order in which they were first seen: a row keeps its place while others come and go. */
  #linked: readonly PaperItem[] = [];
  #isFetching = false;
  /** Gives the list that was opened last what there is by now. */
  #fillList: (() => void) | undefined;

  constructor(
    context: TaskContext,
    /** The map on the screen behind. */
    private readonly openPaper: string | undefined,
  ) {
    super(context, 'task-map-links');
    this.listenTo(context.entityManager.getCollection('PAPER'), 'settled', () => this.requestRender());
    this.listenTo(this.#items, 'settled', (news) => {
      const isConcerned = (item: PaperItem): boolean => news.hasChanged(item, 'linkedEntities', 'text');
      if (news.added.length || news.removed.length || news.changed.some(isConcerned)) this.requestRender();
    });
  }

  protected override template(): TemplateResult | typeof nothing {
    this.#fillList?.();
    // Asked in any case: a reader sees all links, too, and some may lead to maps that were never opened here.
    const isComing = areLinksComing(this.context);
    const found = this.#found;
    const linked = (this.#linked = [...new Set([...this.#linked.filter((item) => found.includes(item)), ...found])]);
    if (!linked.length && (this.context.isReadOnly || !this.#mayAdd)) return nothing;
    return drawProperty(
      'mind-map',
      i18n.getSingular('Mind Map'),
      html`<ul class="value-rows">
        ${repeat(
          linked,
          ({ id }) => id,
          (item) => this.#drawRow(item),
        )}
        <li class="value-line">${this.#drawAdd()}${this.#isFetching || isComing ? drawSpinner('small') : nothing}</li>
      </ul>`,
    );
  }

  get #items(): CollectionPaperItem {
    return this.context.entityManager.getCollection('PAPER_ITEM');
  }

  get #found(): readonly PaperItem[] {
    return this.#items.filterByLinkedTaskId(this.context.task.id).models;
  }

  /** Whoever is on a map must be on the board, too: no map of a visitor can take the task. */
  get #mayAdd(): boolean {
    const { board, userId } = this.context;
    return !board || board.isUserMember(userId);
  }

  get #isKnown(): boolean {
    const { entityManager, task } = this.context;
    return entityManager.needs.branchesOf([task.id]);
  }

  #drawAdd(): unknown {
    if (!this.#mayAdd) return nothing;
    const pick = (button: HTMLElement): void => this.#openMaps(button);
    if (this.#linked.length) return drawAction('plus', i18n.getSingular('Add to another Mind Map'), pick);
    if (areLinksComing(this.context)) return nothing;
    const text = this.#isKnown ? i18n.getSingular('Mind Map not set') : i18n.getSingular('Select a Mind Map...');
    return drawValueButton(text, pick, { isEmpty: true });
  }

  #mapOf(item: PaperItem): Paper | undefined {
    return this.context.entityManager.getCollection('PAPER').get(item.get('paperId'));
  }

  #may(change: 'add' | 'remove', item: PaperItem): boolean {
    return mayOnBranch(this.context.entityManager, item, `paperItem/update/linkedEntities/${change}`);
  }

  #drawRow(item: PaperItem): TemplateResult {
    const paper = this.#mapOf(item);
    const isOnBranch = paper !== undefined && item.get('type') !== 'mainidea';
    const mayLeave = paper !== undefined && mayTakeTasks(paper);
    const mayChange = this.#may('add', item);
    const view = (): unknown =>
      Events.trigger('controller/load/view', 'paperItem', { paperItemId: item.id, editorTabId: 'tasks' });
    const draw = (name: string): TemplateResult => html`<bdi class="clip" title=${name}>${name}</bdi>`;
    return html`<li class="value-line">
      ${drawValueButton(draw(paper ? nameOfMap(paper) : i18n.getSingular('Mind Map not set')), (button) => mayLeave && this.#openMaps(button, item), { isEnabled: mayLeave })}
      <span class="value-line">
        ${drawValueButton(draw(isOnBranch ? item.getWords(this.context.entityManager) : i18n.getSingular('No Branch')), (button) => mayChange && this.#openBranches(button, item), { isEnabled: mayChange, isEmpty: !isOnBranch })}
        ${item.get('paperId') === this.openPaper ? nothing : drawTool('arrow-right', i18n.getSingular('View Mind Map'), view)}
      </span>
    </li>`;
  }

  #openList(
    anchor: HTMLElement,
    hint: string,
    nothingFound: string,
    find: () => { rows: EntityRow[]; isComing: boolean },
  ): void {
    if (closePopupOf(anchor)) return;
    const list = this.replaceView('list', new EntityList(hint, nothingFound));
    const fill = (): void => {
      const { rows, isComing } = find();
      list.setRows(rows, isComing);
    };
    fill();
    this.#fillList = fill;
    const onClose = (): void => {
      list.remove();
      if (this.#fillList === fill) this.#fillList = undefined;
    };
    const { close } = openPopup(list.el, { anchor, placement: 'bottom-start', onClose });
    list.on('view:closed', close).own(close);
    list.showActive();
  }

  #openMaps(anchor: HTMLElement, former?: PaperItem): void {
    this.#openList(anchor, i18n.getSingular('Type to find a Mind Map'), i18n.getSingular('No Mind Maps found'), () =>
      // None is offered on which the task may stand already.
      areLinksComing(this.context) ? { rows: [], isComing: true } : { rows: this.#mapRows(former), isComing: false },
    );
  }

  #mapRows(former: PaperItem | undefined): EntityRow[] {
    const { entityManager } = this.context;
    const { user } = entityManager;
    const papers = user ? entityManager.getCollection('PAPER').getActivePapers(user).models : [];
    const rows = papers
      .filter((paper) => paper.get('type') === 'NORMAL')
      .map((paper) => ({
        name: nameOfMap(paper),
        mark: nothing,
        isChosen: paper.id === former?.get('paperId'),
        isDisabled: this.#isLinkedTo(paper) || this.#findMissing(paper).length > 0,
        run: () => this.#pickMap(paper, former),
      }))
      .sort((a, b) => Number(a.isDisabled) - Number(b.isDisabled));
    if (!former) return rows;
    const leave = (): void => this.#relink(former, undefined);
    return [{ name: i18n.getSingular('None'), mark: nothing, isChosen: false, run: leave }, ...rows];
  }

  #openBranches(anchor: HTMLElement, former: PaperItem): void {
    const { entityManager } = this.context;
    const paperId = former.get('paperId');
    this.#openList(anchor, i18n.getSingular('Type to find a Branch'), i18n.getSingular('No branches'), () => ({
      isComing: !entityManager.needs.contentsOf('PAPER', paperId) && !entityManager.needs.isCutOff,
      rows: this.#branchRows(former),
    }));
  }

  #branchRows(former: PaperItem): EntityRow[] {
    const paperId = former.get('paperId');
    const rowOf = (item: PaperItem, name: string): EntityRow => ({
      name,
      mark: nothing,
      isChosen: item === former,
      run: () => item === former || this.#relink(former, item),
    });
    const idea = former.get('type') === 'mainidea' ? undefined : this.#findIdea(paperId);
    const branches = this.#items
      .filterByPaperIdAndType(paperId, 'node')
      .models.map((item) => rowOf(item, item.getWords(this.context.entityManager)));
    return [...(idea ? [rowOf(idea, i18n.getSingular('No Branch'))] : []), ...branches];
  }

  #isLinkedTo({ id }: Paper): boolean {
    return this.#found.some((item) => item.get('paperId') === id);
  }

  #findMissing(paper: Paper): string[] {
    const { board } = this.context;
    return board ? getUserIdsNotOnProject(this.context, board, [paper]) : [];
  }

  #findIdea(paperId: string): PaperItem | undefined {
    return this.#items.filterByPaperIdAndType(paperId, 'mainidea').models[0];
  }

  #pickMap(paper: Paper, former: PaperItem | undefined): void {
    const { entityManager } = this.context;
    if (!mayTakeTasks(paper)) return warnOfAdding();
    if (!checkNobodyMissing(this.context, this.#findMissing(paper))) return;
    const link = (): void => {
      const idea = this.#findIdea(paper.id);
      if (this.#isLinkedTo(paper)) Alert.warn(i18n.getSingular('This task is already linked to the selected Mind Map'));
      else if (idea) this.#relink(former, idea);
      else Alert.warn(i18n.getSingular("You don't have access to this Mind Map"));
    };
    if (this.#findIdea(paper.id) && (paper.loaded || this.#isKnown)) return link();
    if (this.#isFetching) return;
    const setFetching = (isFetching: boolean): void => {
      this.#isFetching = isFetching;
      this.requestRender();
    };
    setFetching(true);
    entityManager.retrieveEntity({
      type: 'PAPER',
      id: paper.id,
      force: true,
      skipDefaultErrorHandling: true,
      success: () => {
        setFetching(false);
        entityManager.setPaperLoaded(paper, conf.supportOffline);
        link();
      },
      error: ({ aborted }) => {
        setFetching(false);
        if (!aborted) Alert.warn(i18n.getSingular('The Mind Map could not be loaded. Please check you are online.'));
      },
    });
  }

  /** All is asked before anything is written, and the new link comes first: no refusal leaves the task without one. */
  #relink(from: PaperItem | undefined, to: PaperItem | undefined): void {
    const { entityManager, task } = this.context;
    if (from && !this.#may('remove', from))
      return Alert.warn(i18n.getSingular("You don't have permission to remove tasks from this Mind Map"));
    if (to && !this.#may('add', to)) return warnOfAdding();
    if (to?.getTaskIds().includes(task.id))
      return Alert.warn(i18n.getSingular('This task is already linked to the selected Branch'));
    if (to) this.#linked = this.#linked.map((item) => (item === from ? to : item));
    settle(() =>
      entityManager.compound(() => {
        to?.addTask(entityManager, task.id);
        from?.removeTask(entityManager, task.id);
      }),
    );
  }
}

const mayTakeTasks = (paper: Paper): boolean => hasPermission('paper/paperItem/update', paper.get('permissions'));
const warnOfAdding = (): void =>
  Alert.warn(i18n.getSingular("You don't have permission to add tasks to this Mind Map"));
