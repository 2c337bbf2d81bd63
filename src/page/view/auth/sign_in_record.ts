import type { SignInAnswer } from '../../../shared/protocol/routes';
import type { ApiResult } from '../../sync/service_types';

/** What the controller needs of an answer that lets somebody in; nothing when it doesn't. */
export function readSignIn({ status, body }: ApiResult<SignInAnswer>): SignInAnswer | undefined {
  if (status !== 200 || !body?.authToken) return undefined;
  const { authToken, nextStep, accountTeamInvites, zuvoPartnerId } = body;
  return {
    authToken,
    ...(nextStep && { nextStep }),
    ...(accountTeamInvites && { accountTeamInvites }),
    ...(zuvoPartnerId && { zuvoPartnerId }),
  };
}
