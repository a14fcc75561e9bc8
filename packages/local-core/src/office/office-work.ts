// Documents are read and written by programs of their own, which the system ends when they take
// too much: a small file can be made so that it takes minutes, or all the memory there is. A
// thread would be no wall: its limit counts no arrays, and one that grows too long ends the whole
// process.

import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { dirname, extname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { serialize } from "node:v8";
import { FairTurns, type Owner } from "@orvane/protocol/fair-turns";
import type { FailureCause, OfficeAnswer, OfficeTask, WritingTask } from "./office-task.ts";
import type { DocumentKind } from "./reading/file-words.ts";
import type { WrittenFile } from "./written-file.ts";

/** Of the processor's time, so that a busy computer is no fault of a document's. */
const MOST_SECONDS = 15;
const MOST_MEBIBYTES = 768;
/** While a photograph is made smaller, all of it is in the memory. */
const MOST_MEBIBYTES_OF_PICTURE = 1536;

/** Lies beside this file, be it the source or what was built of it. */
const here = fileURLToPath(import.meta.url);
const program = join(dirname(here), `office-program${extname(here) === ".ts" ? ".ts" : ".js"}`);

const turns = new FairTurns(2);

function start({ kind }: OfficeTask): ChildProcess {
  const mebibytes = kind === "picture" ? MOST_MEBIBYTES_OF_PICTURE : MOST_MEBIBYTES;
  const node = [...process.execArgv, `--max-old-space-size=${MOST_MEBIBYTES}`, program];
  const options: SpawnOptions = {
    stdio: ["pipe", "inherit", "inherit", "ipc"],
    serialization: "advanced",
  };
  // It has no such limits: a clock has to do.
  if (process.platform === "win32")
    return spawn(process.execPath, node, {
      ...options,
      timeout: MOST_SECONDS * 1000,
      windowsHide: true,
    });
  const limits = `ulimit -c 0; ulimit -d ${mebibytes * 1024}; ulimit -S -t ${MOST_SECONDS}`;
  return spawn("/bin/sh", ["-c", `${limits}; exec "$0" "$@"`, process.execPath, ...node], options);
}

/** What a program has said by its end. */
interface Told extends OfficeAnswer {
  readonly text: string;
  readonly ending: "done" | "slow" | "broken";
}

/** `owner` is whoever it is done for. Nothing is held in memory before its turn. */
const runTask = (owner: Owner, load: () => Promise<OfficeTask>): Promise<Told> =>
  turns.run(owner, async () => {
    const task = await load();
    return new Promise((resolve) => {
      let told = { text: "" };
      const child = start(task);
      child.on("message", ({ text = "", ...answer }: OfficeAnswer) => {
        told = { ...told, ...answer, text: told.text + text };
      });
      child.on("error", (error) => console.warn("[Core] no program for documents:", error));
      // All that it said has been heard by then.
      child.on("close", (code, signal) => {
        const isSlow = signal === "SIGXCPU" || signal === "SIGTERM";
        resolve({ ...told, ending: isSlow ? "slow" : code === 0 ? "done" : "broken" });
      });
      // It may end before it has heard everything.
      child.stdin?.on("error", () => undefined).end(serialize(task));
    });
  });

export async function writeFile(owner: Owner, task: WritingTask): Promise<WrittenFile> {
  const { ending, file, failure } = await runTask(owner, async () => task);
  if (file) return file;
  if (ending === "broken") throw new Error("The file could not be written");
  throw new Error(failure?.message ?? "It took too long. Try something smaller");
}

/** Undefined for a picture that nobody can read. */
export const shrinkPicture = async (
  owner: Owner,
  load: () => Promise<Uint8Array>,
): Promise<Uint8Array | undefined> =>
  (await runTask(owner, async () => ({ kind: "picture", bytes: await load() }))).picture;

export interface ReadWords {
  readonly text: string;
  /** Why there is nothing, or no more; undefined for the end of the file, or of the wish. */
  readonly trouble?: string;
}

function troubleOf(cause: FailureCause, message: string): string {
  switch (cause) {
    case "protected":
      return "It is protected with a password. Somebody has to save it without one";
    case "tooOld":
      return "It was written before 1997. Somebody has to save it in a newer format";
    case "other":
      return `It is damaged, or not what it says it is: ${message}`;
  }
}

/** No more than is wanted is read. */
export async function readWords(
  owner: Owner,
  document: DocumentKind,
  load: () => Promise<Uint8Array>,
  mostCharacters: number,
): Promise<ReadWords> {
  const { ending, text, failure } = await runTask(owner, async () => {
    return { kind: "read", document, bytes: await load(), mostCharacters };
  });
  let trouble = failure && troubleOf(failure.cause, failure.message);
  if (ending === "slow") trouble = "It takes too long to read";
  if (ending === "broken")
    trouble = "Reading it broke off: it may need more memory than there is for it";
  return { text: text.trim(), ...(trouble !== undefined && { trouble }) };
}
