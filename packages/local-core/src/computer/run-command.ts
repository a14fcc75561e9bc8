// What an agent of a model does on this computer, once it is allowed.

import { mkdir } from "node:fs/promises";
import { startCommand } from "@orvane/agent-host";
import { plainOutput } from "@orvane/protocol/terminal-text";
import { beginningOf } from "../beginning-of.ts";
import type { LocalPrograms } from "./programs.ts";

/** There is room behind it for how the command ended. */
const MOST_OUTPUT = 50_000;
const LONGEST_MINUTES = 5;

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
  let output = "";
  // A letter may come in two pieces.
  running.output.setEncoding("utf8");
  running.output.on("data", (piece: string) => {
    if (output.length <= MOST_OUTPUT) output += piece;
  });
  let isLate = false;
  const timer = setTimeout(() => {
    isLate = true;
    running.end();
  }, LONGEST_MINUTES * 60_000);
  over.addEventListener("abort", () => running.end(), { once: true });
  const closed = new Promise((resolve) => running.output.once("close", resolve));
  const { code, signal } = await running.ended;
  clearTimeout(timer);
  await closed;
  const how = isLate
    ? `It was ended: ${LONGEST_MINUTES} minutes are the most.`
    : signal
      ? `It was ended (${signal}).`
      : `It ended with code ${code}.`;
  const text = `${plainOutput(beginningOf(output, MOST_OUTPUT))}\n${how}`;
  return { text, outcome: code === 0 ? "done" : "failed" };
}
