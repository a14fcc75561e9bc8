// Programs that end with this process, however it ends. Each runs in a process group of
// its own, together with a shell that holds the other end of a pipe: once our end is
// closed, by us or by the system after a kill, the shell ends the whole group.

import { type ChildProcess, spawn } from "node:child_process";
import { type Readable, Transform, type Writable } from "node:stream";
import { withExactNumbers } from "@orvane/protocol/exact-numbers";
import { valueLimit } from "@orvane/protocol/limited-json";
import { plainOutput } from "@orvane/protocol/terminal-text";
import type { Surroundings } from "./surroundings.ts";

export interface ProgramStart {
  readonly command: string;
  readonly args: readonly string[];
  readonly folder: string;
  readonly surroundings: Surroundings;
}

interface ProgramEnd {
  readonly code: number | null;
  readonly signal: NodeJS.Signals | null;
}

export interface RunningProgram {
  readonly input: Writable;
  readonly output: Readable;
  /** The end of what it told on its error output, without the colours. */
  complaint(): Promise<string>;
  readonly ended: Promise<ProgramEnd>;
  end(): void;
}

const guardedStart =
  '(trap "" TERM; read _ <&3; kill -TERM 0; sleep 1; kill -KILL 0) >/dev/null 2>&1 & exec "$0" "$@" 3<&-';
const COMPLAINT_LENGTH = 2000;

const LONGEST_LINE = 64 * 1024 * 1024;
const LINE_FEED = 10;

/** Its records, a line each. A program that writes one without an end is ended. */
export function linedOutput({ output, end }: RunningProgram): Readable {
  let begun: Buffer[] = [];
  let length = 0;
  let isFew = valueLimit();
  const lines = new Transform({
    transform(piece: Buffer, _encoding, done) {
      const lineEnd = piece.lastIndexOf(LINE_FEED) + 1;
      const ended = lineEnd > 0 ? [...begun, piece.subarray(0, lineEnd)] : [];
      if (lineEnd > 0) [begun, length, isFew] = [[], 0, valueLimit()];
      const rest = piece.subarray(lineEnd);
      begun.push(rest);
      length += rest.length;
      if (length > LONGEST_LINE || !isFew(rest)) {
        begun = [];
        end();
      }
      const text = Buffer.concat(ended).toString();
      done(null, text.split("\n").map(withExactNumbers).join("\n"));
    },
    flush: (done) => done(null, Buffer.concat(begun)),
  });
  return output.pipe(lines);
}

const hasGuard = process.platform !== "win32";

export function startProgram(start: ProgramStart): RunningProgram {
  const { command, args, folder, surroundings } = start;
  const options = { cwd: folder, env: surroundings };
  return follow(
    hasGuard
      ? spawn("/bin/sh", ["-c", guardedStart, command, ...args], {
          ...options,
          stdio: ["pipe", "pipe", "pipe", "pipe"],
          detached: true,
        })
      : spawn(command, args, { ...options, stdio: ["pipe", "pipe", "pipe"], windowsHide: true }),
    command,
  );
}

/** A line for the shell, whose complaints stand among its output. */
export function startCommand({
  command,
  folder,
  surroundings,
}: Omit<ProgramStart, "args">): RunningProgram {
  if (hasGuard) {
    const args = ["-c", `exec 2>&1\n${command}`];
    return startProgram({ command: "/bin/sh", args, folder, surroundings });
  }
  const options = { cwd: folder, env: surroundings, shell: true, windowsHide: true };
  return follow(spawn(`(${command}) 2>&1`, { ...options, stdio: "pipe" }), command);
}

function follow(child: ChildProcess, command: string): RunningProgram {
  const { stdin: input, stdout: output, stderr: errors } = child;
  if (!input || !output || !errors) throw new Error(`${command} was started without its pipes`);

  const lifeline = child.stdio[3];
  const cut = () => {
    lifeline?.destroy();
    if (!hasGuard && child.exitCode === null && child.pid !== undefined)
      spawn("taskkill", ["/pid", String(child.pid), "/t", "/f"]).on("error", () => child.kill());
  };
  lifeline?.on("error", () => undefined);
  // A program that is gone no longer reads; its end tells of it.
  input.on("error", () => undefined);
  let complaint = "";
  errors.setEncoding("utf8");
  errors.on("data", (text: string) => {
    complaint = (complaint + text).slice(-COMPLAINT_LENGTH);
  });
  const complained = new Promise((resolve) => errors.once("close", resolve));
  const ended = new Promise<ProgramEnd>((resolve) => {
    child.once("error", (error) => {
      complaint ||= error.message;
      resolve({ code: null, signal: null });
    });
    child.once("exit", (code, signal) => resolve({ code, signal }));
  });
  void ended.then(cut);
  return {
    input,
    output,
    async complaint() {
      // Its last words may still be on their way; a child of it may hold the output open.
      await Promise.race([complained, new Promise((resolve) => setTimeout(resolve, 200))]);
      return plainOutput(complaint).trim();
    },
    ended,
    end: cut,
  };
}
