// Files that were attached in a conversation, as a teammate's tools find them: by their names.

import { buffer } from "node:stream/consumers";
import { canBeSeen } from "@orvane/model-servers";
import type { CoreBase } from "../../core-base.ts";
import type { FileRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";
import { wordsOfFile } from "./attached-words.ts";
import type { Task } from "./mind.ts";
import { type OwnTool, record, text } from "./tool-schema.ts";

const MOST_PICTURE_BYTES = 8 * 1024 * 1024;
const MOST_NAMES = 20;

/** The latest, where several have the name. */
const attachedFile = (store: Store, { place }: Task, name: string) =>
  store.get<FileRow>(
    `SELECT * FROM files WHERE conversation_id = ? AND name = ? ORDER BY created_at DESC LIMIT 1`,
    place.conversation.id,
    name,
  );

export function readingAttachments(core: CoreBase, task: Task): OwnTool {
  return {
    name: "read_attachment",
    description: "Reads a file that was attached earlier in this conversation, or shows a picture.",
    parameters: record({ name: text() }, "name"),
    run: async ({ name }) => {
      const file = attachedFile(core.store, task, String(name));
      if (file && canBeSeen(file.mime_type, file.size)) {
        const picture = { mimeType: file.mime_type, bytes: core.files.bytesOf(file) };
        return { text: `${file.name} is shown below.`, pictures: [picture] };
      }
      if (file) return wordsOfFile(core, file);
      const names = core.store.values<string>(
        "SELECT DISTINCT name FROM files WHERE conversation_id = ? ORDER BY created_at DESC LIMIT ?",
        task.place.conversation.id,
        MOST_NAMES,
      );
      const others = names.length > 0 ? `. There are: ${names.join(", ")}` : "";
      throw new Error(`There is no file with this name here${others}`);
    },
  };
}

export async function attachedPicture(
  { store, files }: CoreBase,
  task: Task,
  name: string,
): Promise<Uint8Array | undefined> {
  const file = attachedFile(store, task, name);
  return file && file.size <= MOST_PICTURE_BYTES ? buffer(files.read(file)) : undefined;
}
