import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import type { PaperItem } from '../../model/paper_item';
import type { PaperView } from '../paper/paper';
import { branchesOf } from './branch_order';
import { drawCheck, drawFormats, drawRadios, ExportBase, type Step } from './export';
import { outlineFile, outlineStem } from './outline';

type Picker = 'PDF' | 'DOC' | 'IMAGE';

/** Exports a mind map, or chosen branches of it: first the format, then what that format leaves to choose. */
export class PaperExporter extends ExportBase {
  #picker: Picker | undefined;
  #citationStyle = 'APA';
  #hideLinkText = false;
  #includeDescendants = true;
  #includeBranchIcons = false;

  constructor(
    private readonly map: PaperView,
    private readonly branches: readonly PaperItem[] = [],
  ) {
    super(map.entityManager);
  }

  protected step(): Step {
    if (!this.#picker) return this.#chooser();
    const pickers = { PDF: () => this.#pdf(), DOC: () => this.#doc(), IMAGE: () => this.#image() };
    return { ...pickers[this.#picker](), back: () => this.#pick(undefined) };
  }

  #pick(picker: Picker | undefined): void {
    this.#picker = picker;
    this.turn();
    // Only the outline serves several branches.
    if (picker === 'PDF' && this.branches.length > 1) this.#exportOutline();
  }

  #chooser(): Step {
    const { length } = this.branches;
    const text = length
      ? i18n.getSingular('Select a format below - you can export as a PDF or an image.')
      : i18n.getSingular(
          'Select a format below - you can export as a PDF, a Word document, a PowerPoint presentation or an image.',
        );
    const formats = drawFormats([
      hasAbility('PDF_EXPORT') && {
        id: 'PDF',
        icon: 'file',
        label: i18n.getSingular('PDF'),
        note: length > 1 ? i18n.getSingular('As a list') : i18n.getSingular('As drawn, or as a list'),
        run: () => this.#pick('PDF'),
      },
      !length &&
        hasAbility('DOC_EXPORT') && {
          id: 'DOC',
          icon: 'note',
          label: i18n.getSingular('Word Document'),
          note: i18n.getSingular('Headings, notes and references'),
          run: () => this.#pick('DOC'),
        },
      !length &&
        hasAbility('PPT_EXPORT') && {
          id: 'PPT',
          icon: 'present',
          label: `${i18n.getSingular('PowerPoint Presentation')} (${i18n.getSingular('Beta')})`,
          note: i18n.getSingular('Slides from your main branches'),
          run: () => this.send('exportPPT', this.#document('pptx')),
        },
      length < 2 &&
        hasAbility('IMAGE_EXPORT') && {
          id: 'IMAGE',
          icon: 'picture',
          label: i18n.getSingular('Image'),
          note: i18n.getSingular('PNG or JPG'),
          run: () => this.#pick('IMAGE'),
        },
    ]);
    return {
      title:
        length === 1
          ? i18n.getSingular('How would you like to export your branch?')
          : i18n.getSingular('How would you like to export your Mind Map?'),
      body: html`<p class="muted">${text}</p>
        ${formats}`,
    };
  }

  #pdf(): Step {
    const { map, branches } = this;
    const [title, ...paragraphs] = pdfTexts(branches.length);
    const mayDraw = branches.length < 2 && hasAbility('IMAGE_EXPORT');
    const formats = drawFormats([
      mayDraw && {
        id: 'image',
        icon: 'mind-map',
        label: i18n.getSingular('PDF image'),
        note: i18n.getSingular('As you see it, on one page'),
        run: () => this.#draw('PDF', `${map.model.getNameForExport()}.pdf`),
      },
      {
        id: 'document',
        icon: 'list',
        label: i18n.getSingular('PDF text document'),
        note: i18n.getSingular('A list with notes and images'),
        run: () => this.#exportOutline(),
      },
    ]);
    const words = paragraphs.map((text) => html`<p class="muted">${text}</p>`);
    return {
      title,
      body: html`<div class="lines">${words}</div>
        ${formats}${mayDraw ? this.#drawIconsCheck() : nothing}`,
    };
  }

  #doc(): Step {
    const styles = [
      ['APA', 'APA'],
      ['MLA', 'MLA'],
      ['CHICAGO', 'Chicago'],
    ] as const;
    const options = (): object => ({
      exportStyle: 'DEFAULT',
      citationStyle: this.#citationStyle,
      hideLinkText: this.#hideLinkText,
    });
    return {
      title: i18n.getSingular('Word Document'),
      body: html`<p class="muted">${i18n.getSingular('Each branch becomes a heading over its notes and links.')}</p>
        ${drawRadios('citationStyle', i18n.getSingular('Citation style'), styles, this.#citationStyle, (style) => (this.#citationStyle = style))}
        ${drawCheck('hideLinkText', i18n.getSingular('Show the addresses of links in place of their names'), this.#hideLinkText, (isOn) => (this.#hideLinkText = isOn))}`,
      submit: () => this.send('exportDoc', { ...this.#document('docx'), ...options() }),
    };
  }

  #image(): Step {
    const [branch] = this.branches;
    const stem = branch?.getTextForExport() ?? this.map.model.getNameForExport();
    const draw = (format: string) => (): void =>
      this.#draw(format.toUpperCase(), `${stem}.${format}`, { includeDescendants: this.#includeDescendants });
    const formats = drawFormats([
      {
        id: 'png',
        icon: 'picture',
        label: 'PNG',
        note: i18n.getSingular('The sharpest lines and letters'),
        run: draw('png'),
      },
      {
        id: 'jpeg',
        icon: 'image',
        label: 'JPG',
        note: i18n.getSingular('Good for maps with images'),
        run: draw('jpeg'),
      },
    ]);
    const label = i18n.getSingular('Include its child branches');
    const descendants = drawCheck(
      'include-descendants',
      label,
      this.#includeDescendants,
      (isOn) => (this.#includeDescendants = isOn),
    );
    return {
      title: i18n.getSingular('Choose an image type'),
      body: html`${formats}
        <div class="lines">${branch ? descendants : nothing}${this.#drawIconsCheck()}</div>`,
    };
  }

  #drawIconsCheck(): TemplateResult {
    const label = i18n.getSingular('Show the icons of notes and files in the image');
    return drawCheck(
      'include-branch-icons',
      label,
      this.#includeBranchIcons,
      (isOn) => (this.#includeBranchIcons = isOn),
    );
  }

  #draw(format: string, filename: string, more: object = {}): void {
    const [branch] = this.branches;
    const drawn = { entityType: 'PAPER', entityId: this.map.model.id, ...(branch && { selectedBranch: branch.id }) };
    this.send('exportWebappRenderer', {
      ...drawn,
      format,
      filename,
      includeBranchIcons: this.#includeBranchIcons,
      ...more,
    });
  }

  #exportOutline(): void {
    const { map, branches } = this;
    const stem = outlineStem(map, branches);
    const [only, another] = branches;
    // One branch comes with all that hangs on it, as in a picture; of several, those that were chosen.
    const shown = only && !another ? [only, ...only.getDescendantModels(map.entityManager)] : branches;
    const layout = { format: 'A4', showMargin: true, orientation: 'portrait' };
    void this.exportPdf(() => outlineFile(map, shown), {
      ...layout,
      pdfFileName: `${stem}.pdf`,
      htmlFileName: `${stem}.html`,
    });
  }

  #document(ending: string): Record<string, unknown> {
    const { map } = this;
    const idea = map.getCentralIdea();
    const main = idea ? branchesOf(map, idea).map(({ id }) => ({ paperItemId: id, level: 1, getChildren: true })) : [];
    return {
      fileName: `${map.model.getNameForExport()}.${ending}`,
      title: map.model.get('name'),
      paperId: map.model.id,
      items: idea ? [{ paperItemId: idea.id, level: 0 }, ...main] : [],
    };
  }
}

function pdfTexts(branchCount: number): [title: string, ...paragraphs: string[]] {
  if (branchCount === 0) {
    return [
      i18n.getSingular('Choose a PDF type'),
      i18n.getSingular(
        'You can export your Mind Map as you see it with a PDF image. Or, export it as a linear list with a PDF text document.',
      ),
      `${i18n.getSingular('To export a group of branches, multi-select branches before choosing to export.')} ${i18n.getSingular('(PDF export only)')}`,
    ];
  }
  return branchCount === 1
    ? [
        i18n.getSingular('Export branch?'),
        `${i18n.getSingular('Select a style to export your branch.')} ${i18n.getSingular('You can export your branch as you see it or as a list like document.')}`,
      ]
    : [
        i18n.getSingular('Export selected branches?'),
        `${i18n.getSingular('Select a style to export your branches.')} ${i18n.getSingular('You can export your branches as a list like document.')}`,
      ];
}
