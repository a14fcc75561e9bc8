// Programs that end with this process, however it ends. Each runs in a process group of
// its own, together with a shell that holds the other end of a pipe: once our end is
// closed, by us or by the system after a kill, the shell ends the whole group.

import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import type { Surroundings } from "./surroundings.ts";

export interface ProgramStart {
  readonly command: string;
  readonly args: readonly string[];
  readonly folder: string;
  readonly surroundings: Surroundings;
}

export interface RunningProgram {
  readonly input: Writable;
  readonly output: Readable;
  /** The end of what it told on its error output. */
  complaint(): Promise<string>;
  readonly ended: Promise<void>;
  end(): void;
}

const guardedStart =
  '(trap "" TERM; read _ <&3; kill -TERM 0; sleep 1; kill -KILL 0) >/dev/null 2>&1 & exec "$0" "$@" 3<&-';
const COMPLAINT_LENGTH = 2000;

export function startProgram(start: ProgramStart): RunningProgram {
  const { command, args, folder, surroundings } = start;
  const hasGuard = process.platform !== "win32";
  const options = { cwd: folder, env: surroundings };
  const child: ChildProcess = hasGuard
    ? spawn("/bin/sh", ["-c", guardedStart, command, ...args], {
        ...options,
        stdio: ["pipe", "pipe", "pipe", "pipe"],
        detached: true,
      })
    : spawn(command, args, { ...options, stdio: ["pipe", "pipe", "pipe"], windowsHide: true });
  const { stdin: input, stdout: output, stderr: errors } = child;
  if (!input || !output || !errors) throw new Error(`${command} was started without its pipes`);

  const lifeline = child.stdio[3];
  const cut = () => {
    lifeline?.destroy();
    if (!hasGuard) child.kill();
  };
  lifeline?.on("error", () => undefined);
  // A program that is gone no longer reads; its end tells of it.
  input.on("error", () => undefined);
  let complaint = "";
  errors.on("data", (text) => {
    complaint = (complaint + text).slice(-COMPLAINT_LENGTH);
  });
  const complained = new Promise((resolve) => errors.once("close", resolve));
  const ended = new Promise<void>((resolve) => {
    child.once("error", (error) => {
      complaint ||= error.message;
      resolve();
    });
    child.once("exit", () => resolve());
  });
  void ended.then(cut);
  return {
    input,
    output,
    async complaint() {
      // Its last words may still be on their way; a child of it may hold the output open.
      await Promise.race([complained, new Promise((resolve) => setTimeout(resolve, 200))]);
      return complaint.trim();
    },
    ended,
    end: cut,
  };
}
