// A program that reads or writes one document and ends. The system stops it when it takes too
// much: nobody else waits for what somebody sent.

import { buffer } from "node:stream/consumers";
import { deserialize } from "node:v8";
import { errorCode } from "@orvane/core/errors/coded-errors";
import { ParserLimitError } from "@orvane/parsers/package/parser-limits";
import type {
  FailureCause,
  OfficeAnswer,
  OfficeTask,
  ReadingTask,
  WritingTask,
} from "./office-task.ts";
import { fileWords, ProtectedFile } from "./reading/file-words.ts";
import type { WrittenFile } from "./written-file.ts";

const answer = (told: OfficeAnswer) => process.send?.(told);

async function written(task: WritingTask): Promise<WrittenFile> {
  switch (task.kind) {
    case "document":
      return (await import("./documents/document.ts")).textDocument(task.asked);
    case "sheet":
      return (await import("./sheets/asked-sheet.ts")).askedSheet(task.asked);
    case "slides":
      return (await import("./slides/asked-slides.ts")).askedSlides(task.asked);
  }
}

/**
 * One message has about so many characters. Thousands of small ones would keep the listener
 * busy.
 */
const ENOUGH_TO_TELL = 8000;

async function read({ document, bytes, mostCharacters }: ReadingTask): Promise<void> {
  let text = "";
  let told = 0;
  for await (const piece of fileWords(document, bytes)) {
    text += `${piece}\n\n`;
    if (text.length < ENOUGH_TO_TELL) continue;
    // One table or page may have millions more than anybody wants.
    const wanted = text.slice(0, mostCharacters - told + ENOUGH_TO_TELL);
    answer({ text: wanted });
    told += text.length;
    text = "";
    if (told > mostCharacters) break;
  }
  answer({ text });
}

async function run(task: OfficeTask): Promise<void> {
  if (task.kind === "read") await read(task);
  else if (task.kind === "picture") {
    const { smallerPicture } = await import("./smaller-picture.ts");
    answer({ picture: await smallerPicture(task.bytes) });
  } else answer({ file: await written(task) });
}

function causeOf(error: Error): FailureCause {
  if (error instanceof ProtectedFile || error.name === "PasswordException") return "protected";
  return errorCode(error) === "legacy-binary-format" ? "tooOld" : "other";
}

try {
  await run(deserialize(await buffer(process.stdin)) as OfficeTask);
} catch (thrown) {
  const error = thrown as Error;
  // Such a file isn't damaged. Whoever asked hears that reading it broke off.
  const isTooLarge = error instanceof ParserLimitError || /allocation failed/.test(error.message);
  if (isTooLarge) process.exitCode = 1;
  else answer({ failure: { cause: causeOf(error), message: error.message } });
}
