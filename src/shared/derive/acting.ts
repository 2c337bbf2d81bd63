/** Who makes a change and when: what functions without a clock have to be told. */
export interface Acting {
  userId: string;
  /** The server's time. */
  now: string;
}
