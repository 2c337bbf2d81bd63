// The dialogs of boards are loaded together, after the start.
export { AddMembers } from '../members/add_members';
export { InviteFollowers } from '../presentation_invite/invite_followers';
export { BoardChooser } from './create';
export { CreateBoard } from './create_dialog';
export { BoardSettings } from './settings/settings';
export { ViewPicker } from './view_picker';
