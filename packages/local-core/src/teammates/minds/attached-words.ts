// What a teammate reads of a file that somebody attached, or why it can't.

import { buffer } from "node:stream/consumers";
import { areText, decodeTextBytes } from "@orvane/protocol/text-bytes";
import { beginningOf } from "../../beginning-of.ts";
import type { CoreBase } from "../../core-base.ts";
import { sizeText } from "../../files/file-store.ts";
import { readWords } from "../../office/office-work.ts";
import { documentKindOf } from "../../office/reading/file-words.ts";
import type { FileRow } from "../../store/rows.ts";

const MOST_CHARACTERS = 30_000;
const MOST_DOCUMENT_BYTES = 32 * 1024 * 1024;
const MOST_BYTES_OF_LETTER = 4;

export async function wordsOfFile(
  { files, preferences }: CoreBase,
  file: FileRow,
  most = MOST_CHARACTERS,
): Promise<string> {
  const { name, mime_type: type, size } = file;
  if (size === 0) return nothing;
  const kind = documentKindOf(type, name);
  if (!kind) {
    if (/^(?:image|audio|video)\//.test(type) && !/xml|mp2t/.test(type))
      return `(It is no text, but ${type}. Pictures can be seen where they are attached, up to 4 MB.)`;
    const end = Math.min(size, most * MOST_BYTES_OF_LETTER);
    const bytes = await buffer(files.read(file, { start: 0, end: end - 1 }));
    if (!areText(bytes)) return `(Files of this kind can't be read here: ${type}.)`;
    const isStart = size > end;
    return shortened(decodeTextBytes(bytes, preferences.locale, isStart), most, isStart);
  }
  if (size > MOST_DOCUMENT_BYTES)
    return `(The file has ${sizeText(size)}. At most ${sizeText(MOST_DOCUMENT_BYTES)} can be read here.)`;
  const load = () => buffer(files.read(file));
  const { text, trouble } = await readWords(file.account_id, kind, load, most);
  if (trouble === undefined) return shortened(text, most, false);
  const reason = `(${text === "" ? "The file" : "The rest"} can't be read. ${trouble}.)`;
  return text === "" ? reason : `${shortened(text, most, false)}\n\n${reason}`;
}

const nothing = "(There is no text in it.)";

const shortened = (text: string, most: number, hasMore: boolean): string =>
  text.trim() === "" ? nothing : beginningOf(text, most, hasMore);
