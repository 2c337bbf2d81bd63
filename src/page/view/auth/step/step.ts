import type { SignInAnswer, TeamInvite } from '../../../../shared/protocol/routes';
import type { SubView } from '../../../base/halvoran/view';

/** What a finished step says about the next one. */
export interface StepData {
  authToken?: string;
  nextStep?: string;
  accountTeamInvites?: TeamInvite[];
  zuvoPartnerId?: string;
}

/** Called once. After an error the step has told what is wrong. */
export type StepDone = (error: string | undefined, data?: StepData | Partial<SignInAnswer>) => void;

/** One step of the sign-up. It draws itself when it is made; the form in its element, if it has one, is sent by `submit`. */
export interface Step extends SubView {
  submit(done: StepDone): void;
}
