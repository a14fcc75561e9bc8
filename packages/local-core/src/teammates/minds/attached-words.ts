// What a teammate reads of a file that somebody attached, or why it can't.

import { buffer } from "node:stream/consumers";
import type { CoreBase } from "../../core-base.ts";
import { sizeText } from "../../files/file-store.ts";
import { readWords } from "../../office/office-work.ts";
import { documentKindOf } from "../../office/reading/file-words.ts";
import type { FileRow } from "../../store/rows.ts";

const MOST_CHARACTERS = 30_000;
const MOST_DOCUMENT_BYTES = 32 * 1024 * 1024;
const MOST_BYTES_OF_LETTER = 4;

export async function wordsOfFile(
  { files }: CoreBase,
  file: FileRow,
  most = MOST_CHARACTERS,
): Promise<string> {
  const { mime_type: type, size } = file;
  if (/^text\/|json|xml$|csv|markdown/.test(type)) {
    const end = most * MOST_BYTES_OF_LETTER;
    const text = new TextDecoder().decode(await buffer(files.read(file, { start: 0, end })));
    return shortened(text, most, size > end);
  }
  const kind = documentKindOf(type);
  if (!kind) return `(Files of this kind can't be read here: ${type}.)`;
  if (size > MOST_DOCUMENT_BYTES)
    return `(The file has ${sizeText(size)}. At most ${sizeText(MOST_DOCUMENT_BYTES)} can be read here.)`;
  const { text, trouble } = await readWords(kind, await buffer(files.read(file)), most);
  const words = shortened(text, most, false);
  return trouble ? [words, troubles[trouble]].filter(Boolean).join("\n\n") : words;
}

const troubles = {
  protected: "(The file is protected with a password. Somebody has to save it without one.)",
  damaged: "(The file is damaged, or not what its name says: nothing more of it can be read.)",
  slow: "(The file takes too long to be read: this is all that there is of it.)",
} as const;

function shortened(text: string, most: number, hasMore: boolean): string {
  if (text.trim() === "") return "(There is no text in it.)";
  return text.length > most || hasMore ? `${text.slice(0, most)}\n… (the rest is left out)` : text;
}
