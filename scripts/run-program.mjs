// Runs a program of this tree in the place of the script that was started: what ends the
// one ends the other.

import { spawn } from "node:child_process";

const starter = process.ppid;
const LOOK_MS = 1000;

/**
 * Calls back with each order to end. An npm that is ended by its process number tells
 * nobody: its scripts only find themselves with another parent.
 * @param {(signal: "SIGINT" | "SIGTERM") => void} end
 */
export function onOrderToEnd(end) {
  for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"]))
    process.on(signal, () => end(signal));
  if (!process.env.npm_lifecycle_event) return;
  const looking = setInterval(() => {
    if (process.ppid === starter) return;
    clearInterval(looking);
    end("SIGTERM");
  }, LOOK_MS);
  looking.unref();
}

/** @param {string} program @param {NodeJS.ProcessEnv} [env] */
export function runProgram(program, env = process.env) {
  const child = spawn(process.execPath, [program, ...process.argv.slice(2)], {
    stdio: "inherit",
    env,
  });
  onOrderToEnd((signal) => child.kill(signal));
  child.on("exit", (code) => process.exit(code ?? 1));
}
