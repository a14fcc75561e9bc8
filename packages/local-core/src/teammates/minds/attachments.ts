// Files that were attached in a conversation, as a teammate's tools find them: by their names.

import { buffer } from "node:stream/consumers";
import { readName } from "@orvane/protocol/names";
import { messageById } from "../../conversation/messages.ts";
import type { CoreBase } from "../../core-base.ts";
import type { FileRow } from "../../store/rows.ts";
import { wordsOfFile } from "./attached-words.ts";
import { filesOf } from "./earlier-messages.ts";
import type { Task } from "./mind.ts";
import { seenPicture } from "./seen-pictures.ts";
import { type OwnTool, record, text } from "./tool-schema.ts";

/**
 * Eight MiB, 8,388,608 bytes. A picture of exactly this size still passes in `attachedPicture`,
 * and one byte more makes it count as absent.
 */
const MOST_PICTURE_BYTES = 8 * 1024 * 1024;
const MOST_NAMES = 20;

/** The latest first. */
const sentFiles = ({ store }: CoreBase, { place }: Task) =>
  store.all<FileRow>(
    "SELECT * FROM files WHERE conversation_id = ? ORDER BY created_at DESC, rowid DESC",
    place.conversation.id,
  );

/** Those of the question, and all that were named. What isn't there is told. */
export function filesToHandOn(core: CoreBase, task: Task, names: readonly string[]): FileRow[] {
  // Both the lookup by name and the list in the error work on this one result, ordered latest
  // first.
  const sent = sentFiles(core, task);
  const question = messageById(core.store, task.answersId);
  const named = names.map((name) => {
    // `filesNamed` keeps the order of `sent`, so the first hit is the latest file with that name.
    const [file] = filesNamed(sent, name);
    if (!file) throw new Error(noneNamed(sent));
    return file;
  });
  const found = [...(question ? filesOf(core.store, question) : []), ...named];
  // A file of the question that is also named would be handed on twice. The map holds one entry
  // for each key, and an entry keeps the place where it first stood, so the question's files stay
  // in front.
  return [...new Map(found.map((file) => [file.key, file])).values()];
}

function noneNamed(files: readonly FileRow[]): string {
  // Duplicates go before the cut: ten versions of one file take up one of the 20 names, not ten.
  const names = [...new Set(files.map(({ name }) => name))].slice(0, MOST_NAMES);
  const others = names.length > 0 ? `. There are: ${names.join(", ")}` : "";
  return `There is no file with this name here${others}`;
}

/** Models write a plain space, and a letter in one piece, whatever the name has. */
function filesNamed(files: readonly FileRow[], wanted: string): readonly FileRow[] {
  const same = files.filter(({ name }) => name === wanted);
  const read = readName(wanted);
  // An exact name wins, and names that merely read the same count when there is none. The order of
  // `files` survives either way, and callers rely on it to find the latest.
  return same.length > 0 ? same : files.filter(({ name }) => readName(name) === read);
}

/** `most`: so many letters fit into an answer. */
export function readingAttachments(core: CoreBase, task: Task, most: number): OwnTool {
  return {
    name: "read_attachment",
    description: "Reads a file that was attached earlier in this conversation, or shows a picture.",
    parameters: record(
      {
        name: text(),
        from: readingOn,
        before: {
          type: "integer",
          description: "Where several have this name: 1 for the one before the latest, and so on",
        },
      },
      "name",
    ),
    run: async ({ name, from, before }) => {
      const files = sentFiles(core, task);
      const named = filesNamed(files, String(name));
      // Doubles as an index, since the list runs from the latest back: left out or 0 is the
      // latest, 1 the one before it.
      const place = countFrom(before);
      const file = named[place];
      // With two files of this name and `before` 2, `named[2]` is undefined and the model hears
      // how many there are. If no file has the name, this is passed over and the last line lists
      // the names that exist.
      if (named.length > 0 && !file) throw new Error(`${named.length} files have this name`);
      // Whoever compares two must know which one this is.
      const which =
        named.length > 1 ? `(Of ${named.length} files with this name, ${whichOf(place)}.)\n\n` : "";
      const picture = file && (await seenPicture(core, file));
      if (picture) return { text: `${which}${file.name} is shown below.`, pictures: [picture] };
      // What didn't come back as a picture is read as words, from the asked letter on and up to
      // `most`.
      if (file) return which + (await wordsOfFile(core, file, { from: countFrom(from), most }));
      throw new Error(noneNamed(files));
    },
  };
}

export const readingOn = {
  type: "integer",
  description: "The letter to begin with, to read on in a long one",
} as const;

/**
 * Left out and null both become 0, and so does a negative number. A number that came as text, such
 * as "12", is converted.
 */
export const countFrom = (value: unknown) => Math.max(0, Number(value ?? 0));

const whichOf = (place: number) => (place === 0 ? "the latest" : `${place} before the latest`);

export async function attachedPicture(
  core: CoreBase,
  task: Task,
  name: string,
): Promise<Uint8Array | undefined> {
  const [file] = filesNamed(sentFiles(core, task), name);
  // A missing file and one that is too large both give undefined, so the caller can't tell which
  // it was. The size is compared before anything is read.
  return file && file.size <= MOST_PICTURE_BYTES ? buffer(core.files.read(file)) : undefined;
}
