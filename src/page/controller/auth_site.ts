/** What a sign-up on the sign-in site begins with. */
export interface SignupWishes {
  invitee?: boolean;
  business?: boolean;
  isFromPublicBoard?: boolean;
}

interface AuthSiteOptions {
  authUrl: string;
  page: 'login' | 'signup';
  clientId: string;
  /** Where the site sends the person afterwards. */
  continueAt: string;
  wishes: SignupWishes;
}

/** For a program without sign-in screens of its own. */
export function authSiteAddress({ authUrl, page, clientId, continueAt, wishes }: AuthSiteOptions): string {
  const { invitee, business, isFromPublicBoard } = wishes;
  const query = [
    `continue=${encodeURIComponent(continueAt)}`,
    `clientId=${clientId}`,
    'source=web',
    invitee && 'invitee=true',
    business && !invitee && 'business=true',
    isFromPublicBoard && 'from_public_board=true',
  ];
  return `${authUrl}/${page}?${query.filter(Boolean).join('&')}`;
}
