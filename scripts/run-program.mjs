// Runs a program of this tree in the process of the script that was started: another process
// takes a while to start, and has to be told of all that ends the first.

import { pathToFileURL } from "node:url";

const starter = process.ppid;
const LOOK_MS = 1000;

/**
 * An npm that is ended by its process number tells nobody: its scripts only find themselves
 * with another parent. They are then told to end like any other program.
 */
export function endWithNpm() {
  if (!process.env.npm_lifecycle_event) return;
  const looking = setInterval(() => {
    if (process.ppid === starter) return;
    clearInterval(looking);
    process.kill(process.pid, "SIGTERM");
  }, LOOK_MS);
  looking.unref();
}

/** @param {string} program */
export async function runProgram(program) {
  endWithNpm();
  // By this name it has links start it, too.
  process.argv[1] = program;
  await import(pathToFileURL(program).href);
}
