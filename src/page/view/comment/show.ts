import { html, render } from 'lit-html';
import { boardPermissions } from '../../../shared/derive/permissions';
import { View } from '../../base/halvoran/view';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import type { AttachmentStore } from '../attachment/sources';
import { drawTool } from '../common/tool_button';
import { LabelEditor } from '../editor/label_editor';
import { RichNotes } from '../editor/rich_notes';
import { Attachments, type AttachmentsOptions } from '../entity/attachments';
import { drawLinkAttachment } from '../entity/attachments/link_attachment';
import { ChatComment } from '../entity/sidebar/chat/chat_comment';
import { CommentInputView } from './comment_input';
import { CommentInputView as PlainCommentInput } from './comment_input_paper';

/** There is no service behind this page: each call ends as it does without a connection. */
function offline(_request: unknown, done?: (result: { status: number }) => void): { abort(): void } {
  queueMicrotask(() => done?.({ status: 0 }));
  return { abort: () => {} };
}
const api = { getUploadLocation: offline, getDownloadLocation: offline, getEntityAttachmentThumbnailUrls: offline };

const stamp = { addedBy: 'ben', addedAt: '2024-05-02T09:38:00.000Z' };
const link = {
  _id: 'link',
  ...stamp,
  filename: 'Timber yard',
  url: 'https://example.org/larch',
  filesize: 0,
  thumbnailUrl: null,
  type: 'LINK',
};

function makeSample() {
  const store = new MemoryStore({ _id: 'ann', fullname: 'Ann Lee' });
  store.put('USER', { _id: 'ben', fullname: 'Ben Okafor' });
  const members = ['ann', 'ben'].map((userId) => ({
    _id: userId,
    userId,
    permissionGroup: 'ADMIN' as const,
    ...stamp,
  }));
  const board = { _id: 'board', createdBy: 'ann', members };
  store.put('PROJECT', { ...board, permissions: boardPermissions('PROJECT', board, 'ann') });
  const text = '<entity type="USER" id="ann" mention="true">@Ann Lee</entity> three shelves fit :)';
  const model = store.put('TASK', {
    projectId: board._id,
    richNotes: '<h2>Wood</h2><ul><li><p>Larch lasts <strong>longest</strong></p></li></ul>',
    attachments: [link, { ...link, _id: 'plan', filename: 'Site plan.pdf', type: 'UPLOAD' }],
    comments: [{ _id: 'first', ...stamp, text, notifiedUsers: [], attachments: [{ attachmentId: 'plan' }] }],
  });
  const served = { getAPI: () => api, getAuth: () => ({}) } as unknown as AttachmentStore &
    AttachmentsOptions['entityManager'];
  return { entityManager: Object.assign(store, served), model };
}

/** The editors, and what tasks, branches and whiteboard elements have in common: comments, notes and files. */
export function show(place: HTMLElement): () => void {
  const owner = new View();
  const sample = makeSample();
  const own = (id: string, view: View): HTMLElement => owner.addView(id, view).render().el;
  const comments = document.createElement('div');
  const addComments = (): void => {
    for (const comment of sample.model.get('comments')) {
      if (!owner.hasView(comment._id)) comments.append(own(comment._id, new ChatComment({ ...sample, comment })));
    }
  };
  addComments();
  owner.listenTo(sample.model, 'change:comments', addComments);
  const label = new LabelEditor({
    content: 'Reading corner',
    styles: ['fontsize-24', 'fontfamily-Caveat'],
    label: 'Label',
  });
  owner.own(() => label.destroy());
  const field = { ...sample, allowAttachments: true };
  render(
    specimens(
      specimen(
        'Comments',
        4,
        html`${comments}<br />${own('field', new CommentInputView({ ...field, sidebar: true }))}`,
        'Type "@" or ":".',
      ),
      specimen('Notes', 4, html`<div>${own('notes', new RichNotes(sample))}</div>`),
      specimen(
        'Files',
        4,
        html`<div>${own('files', new Attachments(sample))}</div>`,
        'Uploads fail here: this page has no service.',
      ),
      specimen('A plain comment field', 4, own('plain', new PlainCommentInput(field)), 'Ctrl and Enter sends.'),
      specimen('A label', 4, html`${drawTool('bold', 'Bold', () => label.toggle('BOLD'))}${label.el}`),
      specimen('A link as a card', 4, drawLinkAttachment(link)),
    ),
    place,
  );
  return () => owner.remove();
}
