/*
 * Shows the frog of the day as a draggable button, with words and actions that fit its state. Each
 * draw picks that state through chooseFace, from the store, the answers kept in local storage and
 * the server's time. Nothing else about it is remembered in the view, so settled changes, a new
 * day, an answer or the end of a delay simply cause another draw. Apart from that it watches tasks
 * and frogs being completed and starts the congratulations.
 */
import { html, type TemplateResult } from 'lit-html';
import { addDays, minuteMs, startOfDay, toInstant } from '../../../shared/days';
import { i18n } from '../../../shared/i18n/current';
import { localTimeZone, today } from '../../base/date/today';
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import { View } from '../../base/halvoran/view';
import { singularMarkup } from '../../base/i18n/markup';
import { serverNow } from '../../base/server_time/server_time';
import { clipPlain } from '../../base/text/clip';
import { create as withScrolling } from '../../canvas/autoscroll/util';
import type { EntityStore } from '../../collection/entities';
import { type DragSession, makeDraggable } from '../../kit/drag/drag';
import { type MenuEntry, openMenu } from '../../kit/menu';
import { getZoneOrderedTasks } from '../../model/list_positions/list_positions';
import { Task } from '../../model/task';
import { LocalStorage } from '../../sync/storage/local_storage';
import { columnScrolling } from '../column/util';
import { signedInUser } from '../common/signed_in';
import { hueClassOf, setLook } from '../list/task_look';
import { askOnTask } from '../list/task_rights';
import { CongratulationsAnimation } from './congratulations_animation';
import { chooseFace, type FrogAnswers, frogDrag, type FrogFace, frogPicture, putFrogOn } from './frogs';

/** So many of each zone are offered by the menu; any other one is reached by dragging. */
const mostOffered = 12;

const button = (className: string, label: string, run: (event: Event) => unknown): TemplateResult =>
  html`<button type="button" class="btn small ${className}" @click=${run}>${label}</button>`;

/** The frog of the day: the one task to do first. The frog is dragged onto a task, or clicked for a list of them. */
export class EatThatFrog extends View {
  readonly #store: EntityStore;
  readonly #storage = new LocalStorage();
  /**
   * Calls off the pending redraw at the end of a delay; unset until the frog has first been put
   * off.
   */
  #dropTimer: (() => void) | undefined;

  constructor({ entityManager }: { entityManager: EntityStore }) {
    super(document.createElement('section'));
    this.#store = entityManager;
    this.el.ariaLabel = i18n.getSingular('Frog of the day');
    this.el.toggleAttribute('data-keeps-details', true);
    const draw = (): void => this.requestRender();
    // Groups are followed too, because the colour of the section comes from the group of the task.
    for (const kind of ['FROG', 'TASK', 'GROUP'] as const)
      this.listenTo(entityManager.getCollection(kind), 'settled', draw);
    this.listenTo(Events, 'day:changed', draw);
    this.#celebrateEating();
    const dragging = withScrolling(columnScrolling, {
      items: '.etf-draggable',
      makeHelper: () => Object.assign(new Image(64, 56), { src: frogPicture, className: 'etf-helper' }),
      onStart: (drag: DragSession) => {
        frogDrag.carry(drag, true);
        this.el.classList.add('frog-away');
      },
      onEnd: () => this.el.classList.remove('frog-away'),
    });
    this.own(makeDraggable(this.el, dragging));
    this.initTooltips();
  }

  /** One's own tick is praised at once, also offline, and not again when the service completes the frog. */
  #celebrateEating(): void {
    const wellDone = this.addView('well-done', new CongratulationsAnimation(this.#store));
    const frogs = this.#store.getCollection('FROG');
    // Frogs praised for one's own tick whose own completion hasn't been seen yet.
    const praised = new Set<string>();
    this.listenTo(this.#store.getCollection('TASK'), 'settled', (news) => {
      // Completions from elsewhere are left to the listener on the frogs below.
      if (news.origin !== 'own') return;
      for (const task of news.changed) {
        // Passes over a task whose tick was taken away, and a completed one in which something
        // else changed.
        if (!task.get('completedAt') || !news.hasChanged(task, 'completedAt')) continue;
        // Frogs of this task that were eaten earlier don't count; without an open one there is
        // nothing to praise.
        const frog = frogs.filterByTaskId(task.id).filterByNotCompleted().first();
        if (!frog) continue;
        praised.add(frog.id);
        wellDone.animate(frog);
      }
    });
    this.listenTo(frogs, 'change:completedAt', (frog) => {
      // delete both asks and forgets. After one's own tick it finds the id, returns true and so
      // prevents a second leap; for a completion from elsewhere it returns false and the frog
      // leaps. It has to stand last, so that the id is used up only by a real step from open to
      // completed.
      if (frog.isCompleted() && !frog.previous('completedAt') && !praised.delete(frog.id)) wellDone.animate(frog);
    });
  }

  /**
   * Holds the person's id, so that several people who use one browser keep separate answers.
   */
  get #key(): string {
    return `frogNotices:${signedInUser(this.#store).id}`;
  }

  /**
   * Read anew each time; anything stored that isn't an object counts as no answers.
   */
  get #answers(): FrogAnswers {
    const stored = this.#storage.getObj(this.#key);
    return typeof stored === 'object' && stored ? stored : {};
  }

  #answer(answers: FrogAnswers): void {
    // Merges with the earlier answers: putting the frog off doesn't erase stillWorkingOn.
    this.#storage.setObj(this.#key, { ...this.#answers, ...answers });
    // Draws at once instead of requesting it, since the focus is moved in the next step and the
    // notice must be gone by then.
    this.render();
    // The button has gone with its notice.
    this.el.querySelector<HTMLElement>('.etf-draggable')?.focus();
  }

  protected override template(): TemplateResult {
    // The time is read once, so that the choice of the face and the length of the timer rest on
    // the same instant.
    const [answers, now] = [this.#answers, serverNow()];
    const face = chooseFace(this.#store, answers, now);
    const hue = 'task' in face ? hueClassOf(this.#store, face.task.get('groupId')) : 'no-task';
    setLook(this.el, `frog frog-${face.kind} ${hue}`);
    // Each draw replaces the timer of the one before; otherwise they would pile up, each asking
    // for a redraw of its own.
    this.#dropTimer?.();
    if (face.kind === 'empty') {
      // Waits for the rest of the delay: put off until 09:15 and drawn at 09:05, that is 600,000
      // ms. The redraw then chooses the face again.
      this.#dropTimer = this.after(Date.parse(answers.putOffUntil ?? now) - Date.parse(now), () =>
        this.requestRender(),
      );
    }
    return html`<button
        type="button"
        class="etf-draggable"
        data-autoscroll-delay="2000"
        aria-haspopup="menu"
        aria-label=${i18n.getSingular('Choose your frog')}
        title=${i18n.getSingular('Drag the frog onto a task')}
        @click=${(event: Event) => openMenuAt(event, this.#tasksOnOffer())}
      >
        <img src=${frogPicture} alt="" draggable="false" />
      </button>
      ${this.#drawFace(face)}`;
  }

  #drawFace(face: FrogFace): TemplateResult {
    const words = (heading: string, line: unknown): TemplateResult =>
      html`<div class="words">
        <h3>${heading}</h3>
        <p dir="auto">${line}</p>
      </div>`;
    const name = i18n.getSingular('Frog of the day');
    switch (face.kind) {
      case 'pick':
        return html`${words(i18n.getSingular("Pick today's frog"), i18n.getSingular('Drag it onto the task to do first.'))}
        ${button('btn-quiet etf-dismiss', i18n.getSingular('Not now'), (event) => openMenuAt(event, this.#delays()))}`;
      case 'empty':
        return words(name, i18n.getSingular('Drag it onto the task to do first.'));
      case 'eaten':
        return words(name, i18n.getSingular('Eaten for today.'));
      case 'task':
        return html`${words(name, face.task.getName())}
        ${button('btn-quiet etf-show-task', i18n.getSingular('Show Task'), () => showTask(face.task))}`;
      case 'reminder': {
        // The bdi keeps a name written in the other direction from disturbing the order of the
        // sentence around it.
        const taskName = html`<strong><bdi>${clipPlain(face.task.getName(), 85)}</bdi></strong>`;
        const line = singularMarkup('{{taskName}} is still incomplete.', { taskName });
        const goOn = (): void => {
          // Answering moves the focus to the frog button, so the details are opened after it and
          // not before.
          this.#answer({ stillWorkingOn: today() });
          showTask(face.task);
        };
        return html`${words(i18n.getSingular("You didn't eat your frog!"), line)}
          <div class="actions">
            ${button('etf-dismiss', i18n.getSingular('Still working on it'), goOn)}
            ${button('etf-complete', i18n.getSingular("It's complete"), () => this.#complete(face.task))}
          </div>`;
      }
    }
  }

  #complete(task: Task): void {
    const store = this.#store;
    // Without the right to change the status it ends here, and the task stays as it is.
    if (!askOnTask(store, task, 'task/update/status')) return;
    settle(() => task.updateStatus(store, store.user?.getSetting('autoArchiveTasks') ? 'ARCHIVED' : 'COMPLETED'));
  }

  #delays(): MenuEntry[] {
    // Takes a function, so the delay counts from the choice and not from the opening of the menu:
    // opened at 09:00 and chosen at 09:05, 15 minutes end at 09:20.
    const until = (label: string, instant: () => string): MenuEntry => ({
      label,
      run: () => this.#answer({ putOffUntil: instant() }),
    });
    // Reckons from the server's time, the same clock that the template measures the delay against.
    const inMinutes = (minutes: number) => (): string => toInstant(Date.parse(serverNow()) + minutes * minuteMs);
    // Tomorrow is the start of the next local day and not 24 hours: chosen at 22:00, it is two
    // hours away.
    return [
      { heading: i18n.getSingular('Ask me again') },
      until(i18n.getSingular('In 15 minutes'), inMinutes(15)),
      until(i18n.getSingular('In an hour'), inMinutes(60)),
      until(i18n.getSingular('Tomorrow'), () => startOfDay(addDays(today(), 1), localTimeZone())),
    ];
  }

  /**
   * Built when the frog is clicked, so it offers the tasks as they are then, by zone and in the
   * order of each zone.
   */
  #tasksOnOffer(): MenuEntry[] {
    const entityManager = this.#store;
    const userId = signedInUser(entityManager).id;
    const entries = (['NOW', 'NEXT', 'LATER'] as const).flatMap((zone): MenuEntry[] => {
      // Completed tasks are taken out before the cut, so they use up no places: with 5 completed
      // and 14 open ones, the first 12 open ones are offered.
      const open = getZoneOrderedTasks({ zone, userId, entityManager }).filterByNotCompleted(entityManager, false);
      const tasks = open.models
        .slice(0, mostOffered)
        .map((task) => ({ label: clipPlain(task.getName(), 50), run: () => putFrogOn(entityManager, task) }));
      // A zone without open tasks gets no heading either.
      return tasks.length ? [{ heading: Task.GetFriendlyZoneName(zone) }, ...tasks] : [];
    });
    // With nothing to offer, one disabled entry says what to do instead of an empty menu.
    return entries.length
      ? entries
      : [{ label: i18n.getSingular('Plan a task first'), isDisabled: true, run: () => {} }];
  }
}

/**
 * Declared after the class that uses it, which works because it is only called on a click, long
 * after the module has been evaluated.
 */
const showTask = (task: Task): void => void Events.trigger('entity/details/view', task);

function openMenuAt({ currentTarget }: Event, entries: readonly MenuEntry[]): void {
  // currentTarget is the button even when the click hits the image inside it. The browser clears
  // it once the event has been handled, so it must be read during the handler.
  if (currentTarget instanceof HTMLElement) openMenu(currentTarget, entries, { placement: 'top-start' });
}
