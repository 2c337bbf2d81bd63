// In no screen of the program.
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { ShellEntityManager } from '../app/contracts';
import { openBoardSettings, startFromTemplate } from '../board/actions';
import { type AnyBoard, openBoard } from '../board/kinds';
import { TemplateBoards } from '../board/template_boards';
import { offerNewEntity } from '../folder/board_actions';

/** The templates of all kinds as tiles, to use, edit and add to. */
export class TemplatesPanel extends View {
  readonly #entityManager: ShellEntityManager;

  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    super();
    this.#entityManager = entityManager;
    this.el.className = 'home-panel templates-panel';
  }

  override render(): this {
    const entityManager = this.#entityManager;
    // With Korean the panel stays empty. It still returns itself, so callers can go on to use its
    // element.
    if (i18n.locale === 'ko') return this;
    this.renderComponent({
      container: this.el,
      component: TemplateBoards,
      props: {
        entityManager,
        showEditButtons: true,
        // The handlers are arrow functions so that this remains the panel when the component calls
        // them.
        onSelect: (template: AnyBoard, action: string) => this.onEntitySelect(template, action),
        onClickNewEntity: (anchor: HTMLElement) => offerNewEntity(entityManager, anchor, { isTemplate: true }),
      },
    });
    return this;
  }

  /**
   * Decides what a click on a tile does; the order of the checks matters. SETTINGS comes first and
   * applies to anybody's template. After that, a template owned by someone else is opened whatever
   * the action, and only the remaining ones start a new board.
   */
  onEntitySelect(template: AnyBoard, action: string): void {
    const entityManager = this.#entityManager;
    // Without a signed-in user the id is undefined, so a template that has an owner counts as
    // someone else's.
    const isOfOthers = template.isTypeTemplate() && template.attributes.ownerUserId !== entityManager.user?.id;
    if (action === 'SETTINGS') void openBoardSettings(entityManager, template);
    else if (action === 'EDIT' || isOfOthers) openBoard(template);
    else void startFromTemplate(entityManager, template);
  }
}
