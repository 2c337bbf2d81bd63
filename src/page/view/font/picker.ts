import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { View } from '../../base/halvoran/view';
import { standardFontFamily } from '../../base/text/font_families';
import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';
import { FontFamilyControl } from '../component_kit/font_family_control';

export interface FontPickerOptions {
  entityManager: EntityStore;
  /** The element whose content the picker becomes. */
  elementId: string;
  /** Runs after each new choice. */
  onSelect?: () => void;
}

/** Chooses the font of all boards that have none of their own. */
export class FontPicker extends View {
  readonly #user: User;
  #font: string | undefined;

  constructor(private readonly options: FontPickerOptions) {
    super();
    const { user } = options.entityManager;
    if (!user) throw new Error('Only somebody who is signed in has a default font');
    this.#user = user;
    this.#font = user.getSetting('defaultFontFamily') || standardFontFamily;
    this.renderComponent({
      container: this.el,
      component: FontFamilyControl,
      props: {
        onChange: this.#onChange,
        boardFontFamily: this.#font,
        configType: 'globalFontFamily' as const,
        defaultFont: this.#font,
      },
    });
    this.listenTo(user, 'change:settings', () => {
      this.#font = user.getSetting('defaultFontFamily');
    });
    document.getElementById(options.elementId)?.replaceChildren(this.el);
  }

  readonly #onChange = (family: string): void => {
    if (family === this.#font) return;
    this.#font = family;
    this.options.onSelect?.();
    const patches = new PatchBuilder().updateObject('settings', 'defaultFontFamily', family).getPatches();
    // The owner may close the picker at once: the choice must not be lost with it.
    this.after(0, () => this.options.entityManager.updateEntity({ entity: this.#user, patches }), 'run');
  };
}
