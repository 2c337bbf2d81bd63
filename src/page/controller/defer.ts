/** Runs once what is being done now is done; what is deferred keeps its order. */
export const defer = (run: () => void): void => void setTimeout(run);
