// Documents are read and written in threads of their own, each with a limit of time and of
// memory: a small file can be made so that it takes minutes, or all the memory there is.

import { dirname, extname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { Worker } from "node:worker_threads";
import { FairTurns } from "./fair-turns.ts";
import type { FailureCause, OfficeAnswer, OfficeTask, WritingTask } from "./office-task.ts";
import type { DocumentKind } from "./reading/file-words.ts";
import type { WrittenFile } from "./written-file.ts";

/** Long enough for the largest ones that people write, on a slow computer. */
const MOST_MS = 15_000;
const MOST_MEBIBYTES = 768;

/** Lies beside this file, be it the source or what was built of it. */
const here = fileURLToPath(import.meta.url);
const program = join(dirname(here), `office-thread${extname(here) === ".ts" ? ".ts" : ".js"}`);

const turns = new FairTurns(2);

type Ending = "done" | "slow" | "broken";

/** `hear` says whether it has heard enough. */
const runTask = (task: OfficeTask, hear: (answer: OfficeAnswer) => boolean): Promise<Ending> =>
  new Promise((resolve) => {
    const worker = new Worker(program, {
      workerData: task,
      resourceLimits: { maxOldGenerationSizeMb: MOST_MEBIBYTES },
    });
    const end = (ending: Ending) => {
      clearTimeout(timer);
      // Whatever it still says comes too late.
      worker.removeAllListeners("message");
      void worker.terminate();
      resolve(ending);
    };
    const timer = setTimeout(() => end("slow"), MOST_MS);
    worker.on("message", (answer: OfficeAnswer) => {
      if (hear(answer)) end("done");
    });
    worker.on("error", (error) => {
      console.warn("[Core] a thread for documents broke off:", error);
      end("broken");
    });
    worker.on("exit", () => end("broken"));
  });

/** `owner` is whoever it is done for. */
export async function writeFile(owner: string, task: WritingTask): Promise<WrittenFile> {
  let file: WrittenFile | undefined;
  let trouble = "It took too long. Try something smaller";
  const hear = (answer: OfficeAnswer) => {
    if (answer.kind === "file") file = answer.file;
    if (answer.kind === "failed") trouble = answer.message;
    return true;
  };
  const ending = await turns.run(owner, () => runTask(task, hear));
  if (file) return file;
  throw new Error(ending === "broken" ? "The file could not be written" : trouble);
}

/** Undefined for a picture that nobody can read. */
export async function shrinkPicture(
  owner: string,
  load: () => Promise<Uint8Array>,
): Promise<Uint8Array | undefined> {
  let bytes: Uint8Array | undefined;
  const hear = (answer: OfficeAnswer) => {
    if (answer.kind === "picture") bytes = answer.bytes;
    return true;
  };
  await turns.run(owner, async () => runTask({ kind: "picture", bytes: await load() }, hear));
  return bytes;
}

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

/** No more than is wanted is read, and nothing is held in memory before its turn. */
export async function readWords(
  owner: string,
  document: DocumentKind,
  load: () => Promise<Uint8Array>,
  mostCharacters: number,
): Promise<ReadWords> {
  let text = "";
  let trouble: string | undefined;
  const hear = (answer: OfficeAnswer) => {
    if (answer.kind === "failed") trouble = troubleOf(answer.cause, answer.message);
    if (answer.kind !== "words") return true;
    text += answer.text;
    return text.length > mostCharacters;
  };
  const ending = await turns.run(owner, async () =>
    runTask({ kind: "read", document, bytes: await load(), mostCharacters }, hear),
  );
  if (ending === "slow") trouble = "It takes too long to read";
  if (ending === "broken")
    trouble = "Reading it broke off: it may need more memory than there is for it";
  return { text: text.trim(), ...(trouble !== undefined && { trouble }) };
}
