/** An outside service that collects failures. */
export interface ErrorReporter {
  setVersion(version: string): void;
  setMetadata(name: string, value: string): void;
  identify(user: string): void;
  report(error: unknown): void;
}

let reporter: ErrorReporter | undefined;
let writeLog: ((line: string) => void) | undefined;

/** Without a reporter, which is the usual state, failures stand in the log only. */
export function setErrorReporter(chosen: ErrorReporter | undefined): void {
  reporter = chosen;
}

/** Names the program's daily log as the place for failures. */
export function logFailuresTo(write: (line: string) => void): void {
  writeLog = write;
}

export const ErrorReporting = {
  setVersion: (version: string): void => reporter?.setVersion(version),
  setMetadata: (name: string, value: string): void => reporter?.setMetadata(name, value),
  identify: (user: string): void => reporter?.identify(user),
};

/** The one place for the unexpected. `what` says what did not work, without contents or secrets. */
export function reportFailure(what: string, error: unknown): void {
  console.error(what, error);
  writeLog?.(`FAILURE: ${what}: ${describe(error)}`);
  reporter?.report(error);
}

/** With the places where it and its causes happened. */
function describe(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const text = error.stack ?? `${error.name}: ${error.message}`;
  return error.cause === undefined ? text : `${text}\nCaused by ${describe(error.cause)}`;
}
