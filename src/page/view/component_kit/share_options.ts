import { html, nothing, type TemplateResult } from 'lit-html';
import { conf } from '../../base/conf';
import { ViewComponent } from '../../base/halvoran/component';
import type { ShellEntityManager } from '../app/contracts';
import type { AnyBoard } from '../board/kinds';
import { MembersBar } from '../members_bar/members_bar';
import { drawPublicSharingButton } from '../public_sharing/button';

export interface ShareOptionsProps {
  entity: AnyBoard;
  entityManager: ShellEntityManager;
}

/** Who is on the board, and the ways to let others in. For its members only. */
export class ShareOptions extends ViewComponent<ShareOptionsProps> {
  #bar: MembersBar | undefined;

  /** For hosts whose cards take the faces that are dragged from it. */
  get membersBar(): MembersBar | undefined {
    return this.#bar;
  }

  protected override start(): void {
    const { entity: model, entityManager } = this.props;
    this.el.className = 'share-options';
    this.#bar = this.addView('members', new MembersBar({ entityManager, model })).render();
    this.listenTo(model, 'change:members', () => this.requestRender());
    this.listenTo(model, 'change:visibility', () => this.requestRender());
  }

  protected override template(): TemplateResult | typeof nothing {
    const { entity, entityManager } = this.props;
    const isShown = entity.isUserMember(entityManager.user?.id) && !conf.isBrindlewick;
    return isShown
      ? html`${this.slot('members')}${drawPublicSharingButton({ model: entity, entityManager })}`
      : nothing;
  }
}
