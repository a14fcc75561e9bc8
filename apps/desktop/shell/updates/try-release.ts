// The version that is known to work starts the one that is to follow it, and watches until that
// has shown a window. Should none come, the old version goes on itself, and refuses the newer one
// as soon as its own window is there: none comes either where the person's session has ended.

import { type ChildProcess, spawn } from "node:child_process";
import type { Installation } from "./installation.ts";

/**
 * Whatever keeps ending a release before its window comes, nobody is kept from working. People who
 * click again meanwhile may use up the tries: the old version then only hands over their links.
 */
const MOST_TRIES = 3;
const PATIENCE_MS = 60_000;

/** What ends a program by its own fault. All other signals come from people. */
const FAULTS = /^SIG(?:SEGV|ABRT|BUS|ILL|FPE|TRAP)$/;
const ENDS = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

/** The exit code of the newer release, or nothing where this version has to start. */
export async function tryNextRelease(
  installation: Installation,
  args: readonly string[],
  patienceMs = PATIENCE_MS,
): Promise<number | undefined> {
  const { next, version } = installation;
  if (!next || next.version === version || next.tries >= MOST_TRIES) return undefined;
  if (!installation.isWritable || !installation.has(next.version)) return undefined;
  const firstTryAt = next.firstTryAt || Date.now();
  installation.keepTrying({ ...next, tries: next.tries + 1, firstTryAt });

  const [program, script] = installation.commandOf(next.version);
  const child = spawn(program, [script, ...args], {
    stdio: ["inherit", "inherit", "inherit", "ipc"],
  });
  const end = (signal: NodeJS.Signals) => void child.kill(signal);
  for (const signal of ENDS) process.on(signal, end);
  // A yet newer one may have followed by the time it ends.
  const hasSettled = () => installation.current !== version;
  let isHanging = false;
  const patience = setTimeout(() => {
    isHanging = !hasSettled() && child.kill("SIGKILL");
  }, patienceMs);
  // All that it ever says is that people see it at work.
  child.once("message", () => clearTimeout(patience));
  const { code, signal } = await ended(child);
  clearTimeout(patience);
  for (const name of ENDS) process.off(name, end);
  // Otherwise it gave its links to one that runs, or was ended by the person.
  const hasFailed = code === null ? isHanging || FAULTS.test(signal ?? "") : code !== 0;
  if (hasSettled() || !hasFailed) return code ?? 1;
  console.warn(`[updater] ${next.version} shows no window; ${version} starts instead`);
  return undefined;
}

function ended(child: ChildProcess): Promise<{ code: number | null; signal: string | null }> {
  return new Promise((resolve) => {
    child.once("error", () => resolve({ code: 1, signal: null }));
    child.once("exit", (code, signal) => resolve({ code, signal }));
  });
}
