// What a teammate that thinks with a model does on its person's computer. Each step is made ready
// first, so that its card shows what will happen, and is carried out after the yes. At home the
// model's tools do both. For a service, this computer does, and the service only names the step.

import { basename } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { readPlainFile, truePath, wholePath, writeWhole } from "@orvane/agent-host";
import type { CoreWith } from "../core-base.ts";
import { MOST_DOCUMENT_BYTES, wordsIn } from "../teammates/minds/attached-words.ts";
import { countFrom, readingOn } from "../teammates/minds/attachments.ts";
import { mimeTypeOf } from "../teammates/minds/new-files.ts";
import {
  done,
  type Input,
  type OwnTool,
  record,
  type Told,
  text,
} from "../teammates/minds/tool-schema.ts";
import type { ComputerWish } from "../teammates/wish.ts";
import { changeInput, LONGEST_SHOWN, trueChange, withOldLineEnds } from "./file-wish.ts";
import { isPaused } from "./installation.ts";
import type { LocalPrograms } from "./programs.ts";
import { runCommand } from "./run-command.ts";

export interface ComputerStep {
  /** The tool by which the model asked for it. */
  readonly tool: string;
  readonly input: Input;
  /** So many letters of an answer fit into the model's memory. */
  readonly most: number;
}

export interface ReadyStep {
  readonly wish: ComputerWish;
  /** After the yes. */
  carryOut(stopped: AbortSignal): Promise<Told>;
}

/** Systems know none that is longer, and each folder in it is looked at. */
const LONGEST_PATH = 4096;
/** Systems run hardly any that is longer, and its card would stop the window. */
const LONGEST_COMMAND = 100_000;

const shortCommand = `At most ${LONGEST_COMMAND} letters: write a longer script to a file first, and run that`;

/** `folder`: where commands run, as far as the model may know. */
export function stepTools(folder: string): readonly Omit<OwnTool, "run">[] {
  const path = text("Absolute, or from the home folder on, as in ~/notes.txt");
  return [
    {
      name: "run_command",
      description: `Runs a shell command on the person's computer, in ${folder}, after they said yes. All that it started ends with it: a server can't be left running.`,
      parameters: record({ command: text(shortCommand) }, "command"),
    },
    {
      name: "read_file",
      description:
        "Reads a file of the person's computer, after they said yes: plain text, PDF, or a text document, sheet or slides of an office program.",
      parameters: record({ path, from: readingOn }, "path"),
    },
    {
      name: "write_file",
      description: "Writes a text file on the person's computer, after they said yes.",
      parameters: record({ path, content: text() }, "path", "content"),
    },
  ];
}

/** Commands run in the folder, and paths begin there. */
export async function readyStep(
  core: CoreWith<{ programs: LocalPrograms }>,
  folder: string,
  { tool, input, most }: ComputerStep,
): Promise<ReadyStep> {
  const ready = (
    name: string,
    wished: Input,
    act: (stopped: AbortSignal) => Promise<Told>,
  ): ReadyStep => ({
    wish: { kind: "computer", tool: name, summary: "", input: wished },
    carryOut: async (stopped) => {
      stopped.throwIfAborted();
      // It may have been turned off while the question was open.
      if (isPaused(core)) throw new Error("Access to this computer is off");
      return act(stopped);
    },
  });
  if (tool === "run_command") {
    if (String(input.command).length > LONGEST_COMMAND) throw new Error(shortCommand);
    const command = { command: String(input.command), cwd: await truePath(folder) };
    return ready("exec", command, async (stopped) => {
      await unmoved(command.cwd);
      return runCommand(core, command, stopped);
    });
  }
  if (String(input.path).length > LONGEST_PATH) throw new Error("The path is too long");
  // The file itself is asked about, and not the link that leads to it.
  const path = await truePath(wholePath(folder, String(input.path)));
  if (tool === "read_file")
    return ready("read", { path }, async () => {
      const bytes = await readPlainFile(await unmoved(path), MOST_DOCUMENT_BYTES);
      const about = { name: basename(path), mime_type: mimeTypeOf(path), size: bytes.length };
      // Nobody else reads at this computer.
      const file = { ...about, account_id: "", conversation_id: "" };
      const load = async (first?: number) => bytes.subarray(0, first);
      return done(await wordsIn(core, file, load, tool, { from: countFrom(input.from), most }));
    });
  if (tool !== "write_file") throw new Error(`There is no step ${tool}`);
  if (String(input.content).length > LONGEST_SHOWN)
    throw new Error(`At most ${LONGEST_SHOWN} letters are written at once`);
  const look = async () =>
    withOldLineEnds(await trueChange({ path, before: null, after: String(input.content) }));
  const change = await look();
  return ready(change.before === null ? "write" : "edit", changeInput(change), async () => {
    await unmoved(path);
    if (!isDeepStrictEqual(await look(), change))
      throw new Error(`${path} holds something else by now`);
    await writeWhole(path, change.after);
    return done("Written.");
  });
}

/** A link may have taken its place while the question was open. */
async function unmoved(place: string): Promise<string> {
  if ((await truePath(place)) !== place) throw new Error(`${place} leads elsewhere by now`);
  return place;
}
