// Runs a command for an agent that thinks with a model, once it is allowed.

import { mkdir } from "node:fs/promises";
import { startCommand } from "@orvane/agent-host";
import { plainOutput } from "@orvane/protocol/terminal-text";
import type { LocalPrograms } from "./programs.ts";

/**
 * So much of the beginning and of the end: a build says last what has failed. There is room behind
 * it for how the command ended.
 */
const HALF_OUTPUT = 25_000;
const LONGEST_MINUTES = 5;

const gap = "\n… (the middle is left out)\n";
/** The lines that are cut go as a whole, with half of a colour maybe. */
const lineBegun = /\n[^\n]{0,500}$/;
const lineEnded = /^[^\n]{0,500}\n/;

/**
 * The command runs in the person's own environment, which holds no secret of ours. All that
 * it began ends with it.
 */
export async function runCommand(
  { programs }: { readonly programs: LocalPrograms },
  { command, cwd }: { readonly command: string; readonly cwd: string },
  stopped: AbortSignal,
): Promise<{ readonly outcome: "done" | "failed"; readonly text: string }> {
  const over = AbortSignal.any([stopped, programs.accessEnded]);
  const surroundings = await programs.host.environment();
  await mkdir(cwd, { recursive: true, mode: 0o700 });
  over.throwIfAborted();
  const running = startCommand({ command, folder: cwd, surroundings });
  running.input.end();
  let [beginning, end, length] = ["", "", 0];
  // A letter may come in two pieces.
  running.output.setEncoding("utf8");
  running.output.on("data", (piece: string) => {
    const room = HALF_OUTPUT - beginning.length;
    beginning += piece.slice(0, room);
    end = (end + piece.slice(room)).slice(-HALF_OUTPUT);
    length += piece.length;
  });
  let isLate = false;
  const timer = setTimeout(() => {
    isLate = true;
    running.end();
  }, LONGEST_MINUTES * 60_000);
  over.addEventListener("abort", running.end);
  const closed = new Promise((resolve) => running.output.once("close", resolve));
  const { code, signal } = await running.ended;
  clearTimeout(timer);
  // Node keeps a combined signal, and all that listens to it, until nobody does.
  over.removeEventListener("abort", running.end);
  await closed;
  const how = isLate
    ? `It was ended: ${LONGEST_MINUTES} minutes are the most.`
    : signal
      ? `It was ended (${signal}).`
      : `It ended with code ${code}.`;
  const isWhole = length === beginning.length + end.length;
  const output = isWhole
    ? beginning + end
    : `${beginning.replace(lineBegun, "")}${gap}${end.replace(lineEnded, "")}`;
  const text = `${plainOutput(output.toWellFormed())}\n${how}`;
  return { text, outcome: code === 0 ? "done" : "failed" };
}

/** What came of a command stands at its end, and what it began with at the beginning. */
export function withoutMiddle(output: string, most: number): string {
  if (output.length <= most) return output;
  const half = Math.floor(most / 2);
  const [beginning, end] = [output.slice(0, half), output.slice(-half)];
  return (beginning.replace(lineBegun, "") + gap + end.replace(lineEnded, "")).toWellFormed();
}
