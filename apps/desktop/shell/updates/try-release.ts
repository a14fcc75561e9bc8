// The version that is known to work starts the one that is to follow it, and watches until
// that has shown a window. Should none come, the old version goes on itself.

import { type ChildProcess, spawn } from "node:child_process";
import { type Candidate, type Installation, isRunning } from "./installation.ts";

const MOST_TRIES = 3;
/** People who see nothing yet may start it several times: that is still one try. */
const ONE_TRY_MS = 10_000;
const PATIENCE_MS = 60_000;

/** What ends a program by its own fault. All other signals come from people. */
const FAULTS = /^SIG(?:SEGV|ABRT|BUS|ILL|FPE|TRAP)$/;

/** The exit code of the newer release, or nothing where this version has to start. */
export async function tryNextRelease(
  installation: Installation,
  args: readonly string[],
  patienceMs = PATIENCE_MS,
): Promise<number | undefined> {
  const { next, version } = installation;
  if (!next || next.version === version || !installation.isWritable) return undefined;
  // Whoever clicks again while it works on the store only hands over a link.
  if (isRunning(next.busyId)) {
    const { code } = await ended(start(installation, next.version, args));
    return code ?? 1;
  }
  const now = Date.now();
  const tries = next.tries + (now - next.lastTryAt > ONE_TRY_MS ? 1 : 0);
  if (tries > MOST_TRIES || !installation.has(next.version)) return giveUp(installation, next);
  const firstTryAt = next.firstTryAt || now;
  const tried = { ...next, tries, firstTryAt, lastTryAt: now, busyId: 0 };
  installation.keepTrying(tried);

  const child = start(installation, next.version, args);
  // A yet newer one may have followed by the time it ends.
  const hasSettled = () => installation.current !== version;
  let isHanging = false;
  const patience = setTimeout(() => {
    isHanging =
      !hasSettled() && !isRunning(installation.next?.busyId ?? 0) && child.kill("SIGKILL");
  }, patienceMs);
  const { code, signal } = await ended(child);
  clearTimeout(patience);
  if (hasSettled()) return code ?? 1;
  // It gave its links to one that runs, or was ended by the person.
  if (code === 0 || (signal && !isHanging && !FAULTS.test(signal))) return code ?? 1;
  return giveUp(installation, tried);
}

function start(installation: Installation, version: string, args: readonly string[]) {
  const [program, script] = installation.commandOf(version);
  const child = spawn(program, [script, ...args], { stdio: "inherit" });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
    process.on(signal, () => child.kill(signal));
  return child;
}

function giveUp(installation: Installation, candidate: Candidate): undefined {
  const { version } = installation;
  console.warn(`[updater] ${candidate.version} shows no window; ${version} starts instead`);
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.removeAllListeners(signal);
  installation.refuse(candidate);
}

function ended(child: ChildProcess): Promise<{ code: number | null; signal: string | null }> {
  return new Promise((resolve) => {
    child.once("error", () => resolve({ code: 1, signal: null }));
    child.once("exit", (code, signal) => resolve({ code, signal }));
  });
}
