// In no screen of the program.
import { html, nothing } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { View } from '../../base/halvoran/view';
import { segmented } from '../../kit/tabs';
import type { ShellEntityManager } from '../app/contracts';
import { FoldersPanel } from './folders_panel';
import { Home } from './home';
import { MindmapsPanel } from './mindmaps_panel';
import { type HomePlace, isHomeContent } from './places';
import { ProjectsPanel } from './projects_panel';

const typeFilterKey = 'home.typeFilter';

/** The home that begins with a column for each of two kinds of boards; where there is room for only one, the person chooses. */
export class Home2 extends Home {
  protected override readonly widths = [625, 1100] as const;
  #showsColumns = true;

  constructor(options: { entityManager: ShellEntityManager }) {
    super(options);
    this.addView('mindmaps-panel', new MindmapsPanel(options)).render();
    this.addView('projects-panel', new ProjectsPanel(options)).render();
  }

  /** Anything but a place of the home shows the columns. */
  override loadView(typeId: string, options?: Readonly<Record<string, unknown>>): void {
    this.#showsColumns = !isHomeContent(typeId);
    super.loadView(typeId, options);
    this.render();
  }

  protected override makePanel(place: HomePlace): View {
    return new FoldersPanel({ entityManager: this.entityManager, ...place });
  }

  protected override drawContent(): unknown {
    if (!this.#showsColumns) return super.drawContent();
    const storage = this.entityManager.getStorage();
    const typeFilter = (storage.get(typeFilterKey) ?? 'taskboards') === 'taskboards' ? 'taskboards' : 'mindmaps';
    const choices = [
      { id: 'mindmaps', label: i18n.getSingular('Mind Maps') },
      { id: 'taskboards', label: i18n.getSingular('Task Boards') },
    ];
    const choose = (id: string): void => {
      storage.set(typeFilterKey, id);
      this.render();
    };
    const isWide = this.size === 'large';
    return html`<div class="recent-columns">
      ${isWide ? nothing : segmented(choices, typeFilter, choose, i18n.getSingular('Kind of board'))}
      ${isWide || typeFilter === 'mindmaps' ? this.slot('mindmaps-panel') : nothing}
      ${isWide || typeFilter === 'taskboards' ? this.slot('projects-panel') : nothing}
    </div>`;
  }
}
