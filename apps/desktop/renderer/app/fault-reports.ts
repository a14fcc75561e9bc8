// Errors of the page go to the shell, which reports them where a build says so. The
// page itself reaches no network.

/** One fault often repeats with every frame. */
const MOST_REPORTS = 20;
let reported = 0;

export function reportFault(error: unknown, componentStack = ""): void {
  reported += 1;
  if (reported > MOST_REPORTS) return;
  const { name, message, stack = "" } = error instanceof Error ? error : new Error(String(error));
  const fault = { name, message, stack, componentStack };
  // Where nobody answers, the console has it.
  window.orvane?.command("diagnostics.reportFault", fault).catch(() => undefined);
}

export function reportUncaughtFaults(): void {
  addEventListener("error", ({ error, message }) => reportFault(error ?? message));
  addEventListener("unhandledrejection", ({ reason }) => reportFault(reason));
}
