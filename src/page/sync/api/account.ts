import { Common } from './common';

/** The account site; callers take its address for links. */
export class Account extends Common {}
