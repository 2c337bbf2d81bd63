/** Who sees a team: its members, or everybody who shares the account plan. */
export const UserGroupVisibilities = { MEMBERS: 'MEMBERS', PLAN_MEMBERS: 'PLAN_MEMBERS' } as const;
export type UserGroupVisibility = keyof typeof UserGroupVisibilities;

export interface UserGroupMember {
  userId: string;
  addedBy: string;
  addedAt: string;
}

/** A team. */
export interface UserGroupFields {
  name: string;
  avatarUrl: string | null;
  avatarPalette: string | null;
  visibility: UserGroupVisibility;
  members: UserGroupMember[];
  createdBy?: string;
}
