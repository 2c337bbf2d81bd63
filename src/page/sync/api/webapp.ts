import { Common } from './common';

/** The web application's site; callers take its address for links. */
export class Webapp extends Common {}
