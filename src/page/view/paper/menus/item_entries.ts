import { i18n } from '../../../../shared/i18n/current';
import { hasAbility } from '../../../base/abilities';
import { pasteFromClipboardAction } from '../../../base/clipboard/util';
import { linkTo } from '../../../base/router/links';
import type { PickedEmoji } from '../../../base/emoji/catalogue';
import { EmojiGrid } from '../../../base/emoji/emoji_grid';
import type { PaperItem } from '../../../model/paper_item';
import { mayUpload } from '../../attachment/rights';
import type { ContextMenuItem, ContextMenuItems } from '../../component_kit/context_menu';
import type { PicturePlace } from '../contracts';
import type { PaperView } from '../paper';
import { showsPicture } from '../paper_styles';
import { shortcut } from './shortcuts';

// The entries that the context menu and the toolbars share. Each is there when the map has its command and the person the right.

type Items = readonly PaperItem[];

export const isBranchOrCentre = (item: PaperItem): boolean => item.isNode() || item.getType() === 'mainidea';

/** As opposed to the lines and outlines between and around ideas. */
export const isIdea = (item: PaperItem): boolean => isBranchOrCentre(item) || item.getType() === 'floatingidea';

export const mayEdit = (map: PaperView, items: Items): boolean =>
  items.every((item) => map.may('paperItem/update', item));

export function mayDelete(map: PaperView, items: Items): boolean {
  // Only a right to one's own items needs a look at all that hangs below them.
  if (map.may('paperItem/update/deleted')) return true;
  return map.model.canDeletePaperItems({ paperItems: items, entityManager: map.entityManager });
}

/** A category by itself stands for its members. */
export function itemsActedOn(map: PaperView, items: Items): Items {
  const [only, another] = items;
  return only?.getType() === 'category' && !another
    ? map.paperItems.filterByIds(only.getCategoryMembers()).models
    : items;
}

/** An export of these holds the ideas among them. */
export const itemsExported = (map: PaperView, items: Items): Items => itemsActedOn(map, items).filter(isIdea);

/** What can be opened for an item: a button of the toolbar, or an entry of its menu. */
export interface ItemTool {
  icon: string;
  label: string;
  run: (button?: HTMLElement) => unknown;
}

export function styleTools(map: PaperView, items: Items): ItemTool[] {
  const { styleItems } = map.commands;
  if (!styleItems || !mayEdit(map, items)) return [];
  return [{ icon: 'brush', label: i18n.getSingular('Style'), run: (button) => styleItems(items, button) }];
}

export function detailTools(map: PaperView, item: PaperItem): ItemTool[] {
  const { showDetails, showAttachments, showTasks } = map.commands;
  const tools: (ItemTool | false | undefined)[] = [
    showDetails && {
      icon: 'comment',
      label: i18n.getSingular('Comments and notes'),
      run: () => showDetails(item, isIdea(item) ? undefined : 'comment'),
    },
    showAttachments &&
      isIdea(item) && { icon: 'attach', label: i18n.getSingular('Attachments'), run: () => showAttachments(item) },
    showTasks && isIdea(item) && { icon: 'tasks', label: i18n.getSingular('Tasks'), run: () => showTasks(item) },
  ];
  return tools.filter((tool) => tool !== false && tool !== undefined);
}

export function clipboardEntries(map: PaperView, items: Items): ContextMenuItems {
  const { cut, copy, paste } = map.commands;
  const mayCreate = map.may('paperItem/create');
  const isDisabled = !items.some((item) => item.isNode());
  return [
    copy &&
      mayCreate && {
        label: i18n.getSingular('Copy'),
        icon: 'copy',
        rightLabel: shortcut('copy'),
        isDisabled,
        onClick: () => copy(),
      },
    cut &&
      mayDelete(map, items) && {
        label: i18n.getSingular('Cut'),
        icon: 'cut',
        rightLabel: shortcut('cut'),
        isDisabled,
        onClick: () => cut(),
      },
    paste &&
      mayCreate && {
        label: i18n.getSingular('Paste'),
        icon: 'paste',
        rightLabel: shortcut('paste'),
        isDisabled: !items.some(isBranchOrCentre),
        onClick: () => paste(),
      },
  ];
}

export function linkEntries(map: PaperView, items: Items): ContextMenuItems {
  const [first, another] = items;
  if (!first) return [];
  const { showMapLinks, exportItems } = map.commands;
  const exported = itemsExported(map, items);
  return [
    showMapLinks &&
      mayEdit(map, items) && {
        label: i18n.getSingular('Mind map links'),
        icon: 'mind-map',
        // They are those of one item.
        isDisabled: another !== undefined,
        onClick: () => showMapLinks(first),
      },
    exportItems &&
      map.may('export') && {
        label: another ? i18n.getSingular('Export branches') : i18n.getSingular('Export'),
        icon: 'export',
        isDisabled: !exported.length,
        onClick: () => exportItems(exported),
      },
    {
      id: 'copy-branch-link',
      label: i18n.getSingular('Copy branch link'),
      icon: 'link',
      // The service knows nothing of a branch that waits for its first text.
      isDisabled: items.some((item) => item.marks.localAdd === true && !item.hasText()),
      copies: items.map(({ id }) => linkTo('paperItem', { paperItemId: id })).join('\n'),
    },
  ];
}

export function deleteEntry(map: PaperView, items: Items): ContextMenuItem | undefined {
  const { deleteItems } = map.commands;
  const others = items.filter((item) => item.getType() !== 'mainidea');
  if (!deleteItems || !others.length || !mayDelete(map, others)) return undefined;
  return { label: i18n.getSingular('Delete'), icon: 'delete', isDanger: true, onClick: () => deleteItems(items) };
}

/** What "More" holds in both toolbars. */
export const moreOptions = (map: PaperView, items: Items): ContextMenuItems => [
  ...clipboardEntries(map, items),
  'divider',
  ...linkEntries(map, items),
  'divider',
  deleteEntry(map, items),
];

export const emojiEntry = (label: string, icon: string, onPick: (emoji: PickedEmoji) => void): ContextMenuItem => ({
  label,
  icon,
  fill: (el, close) => {
    const grid = new EmojiGrid((emoji) => {
      close();
      onPick(emoji);
    });
    el.append(grid.el);
    queueMicrotask(() => grid.start());
    return () => grid.el.remove();
  },
});

export function pictureEntries(map: PaperView, place: PicturePlace): ContextMenuItems {
  const { item } = place;
  if (item && !showsPicture(item, map.model, map.entityManager)) return [];
  if (!(item ? isIdea(item) && map.may('paperItem/update/coverImage', item) : map.may('paperItem/create'))) return [];
  const { searchImages, setCoverEmoji, editImage } = map.commands;
  const { uploadImage, generateImage, pasteImage }: PaperView['commands'] = mayUpload(map.entityManager)
    ? map.commands
    : {};
  const pasteFromClipboard = (): void => {
    const target = { trigger: (_event: string, picture: ClipboardItem) => pasteImage?.(place, picture) };
    // The menu has gone by the time the clipboard answers.
    const beside = (item && document.getElementById(`node-${item.id}`)) ?? map.el.querySelector('.zoom') ?? map.el;
    void pasteFromClipboardAction(beside, target, 'picture', undefined);
  };
  return [
    editImage &&
      item?.hasCoverImage() && {
        label: i18n.getSingular('Edit image'),
        icon: 'sliders',
        onClick: () => editImage(item),
      },
    uploadImage && { label: i18n.getSingular('Upload image'), icon: 'upload', onClick: () => uploadImage(place) },
    searchImages &&
      hasAbility('PHOTO_SEARCH') && {
        label: i18n.getSingular('Search for an image'),
        icon: 'search',
        onClick: () => searchImages(place),
      },
    generateImage &&
      hasAbility('AI') && {
        label: i18n.getSingular('Generate image'),
        icon: 'credits',
        onClick: () => generateImage(place),
      },
    pasteImage && { label: i18n.getSingular('Paste image'), icon: 'paste', onClick: pasteFromClipboard },
    setCoverEmoji && emojiEntry(i18n.getSingular('Emoji'), 'smile', (emoji) => setCoverEmoji(place, emoji)),
  ];
}
