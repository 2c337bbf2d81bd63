type Send = (category: string, action: string, label?: string) => void;

let send: Send | undefined;

/** Without a sender, as in tests and while no outside service is set, events go nowhere. */
export function setWebAnalytics(sender: Send | undefined): void {
  send = sender;
}

/** Records one user action, such as "Task" / "Complete". */
export function sendWebEvent(category: string, action: string, label?: string): void {
  send?.(category, action, label);
}
