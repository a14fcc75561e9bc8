// What a teammate reads of a file, be it attached or on its person's computer, or why it can't.

import { buffer } from "node:stream/consumers";
import { cutText } from "@orvane/protocol/cut-text";
import { areText, decodeTextBytes } from "@orvane/protocol/text-bytes";
import { beginningOf } from "../../beginning-of.ts";
import type { CoreBase } from "../../core-base.ts";
import { sizeText } from "../../files/file-store.ts";
import { readWords } from "../../office/office-work.ts";
import { documentKindOf } from "../../office/reading/file-words.ts";
import type { FileRow } from "../../store/rows.ts";

const MOST_CHARACTERS = 30_000;
export const MOST_DOCUMENT_BYTES = 32 * 1024 * 1024;
const MOST_BYTES_OF_LETTER = 4;
/** Every document that is no text has a zero among its first ones. */
const HEAD_BYTES = 512;
/** Whoever reads on begins here at the latest: all before it is read again. */
const LATEST_BEGINNING = 4_000_000;

interface Stretch {
  readonly from?: number;
  readonly most?: number;
}

type FileToRead = Pick<FileRow, "name" | "mime_type" | "size" | "account_id" | "conversation_id">;

/** Gives the whole file, or so many of its first bytes. */
type Load = (most?: number) => Promise<Uint8Array>;

export function wordsOfFile(core: CoreBase, file: FileRow, stretch?: Stretch): Promise<string> {
  const load: Load = (most) =>
    buffer(core.files.read(file, most === undefined ? most : { start: 0, end: most - 1 }));
  return wordsIn(core, file, load, "read_attachment", stretch);
}

/** `tool`: the one that reads on. */
export async function wordsIn(
  { preferences }: Pick<CoreBase, "preferences">,
  file: FileToRead,
  load: Load,
  tool: string,
  { from: wanted = 0, most = MOST_CHARACTERS }: Stretch = {},
): Promise<string> {
  const { name, mime_type: type, size } = file;
  if (size === 0) return nothing;
  const from = Math.min(Math.max(0, wanted), LATEST_BEGINNING);
  const kind = documentKindOf(type, name);
  // Banks and shops name their tables of plain text or HTML ".xls"; some letters are RTF in a ".doc".
  if (!kind || (kind !== "pdf" && areText(await load(Math.min(size, HEAD_BYTES))))) {
    if (/^(?:image|audio|video)\//.test(type) && !/xml|mp2t/.test(type))
      return `(It is no text, but ${type}. PNG, JPEG, GIF, WebP, BMP and TIFF pictures can be seen where they are attached.)`;
    const end = Math.min(size, (from + most) * MOST_BYTES_OF_LETTER);
    const bytes = await load(end);
    if (!areText(bytes)) return `(Files of this kind can't be read here: ${type}.)`;
    const isStart = size > end;
    const text = decodeTextBytes(bytes, preferences.locale, isStart);
    return stretchOf(text, { from, most, tool }, isStart);
  }
  if (size > MOST_DOCUMENT_BYTES)
    return `(The file has ${sizeText(size)}. At most ${sizeText(MOST_DOCUMENT_BYTES)} can be read here.)`;
  const { text, trouble } = await readWords(
    [file.account_id, file.conversation_id],
    kind,
    load,
    from + most,
  );
  if (trouble === undefined) return stretchOf(text, { from, most, tool });
  const reason = `(${text === "" ? "The file" : "The rest"} can't be read. ${trouble}.)`;
  return text === "" ? reason : `${stretchOf(text, { from, most, tool })}\n\n${reason}`;
}

const nothing = "(There is no text in it.)";

function stretchOf(
  text: string,
  { from, most, tool }: Required<Stretch> & { readonly tool: string },
  hasMore = false,
): string {
  if (text.trim() === "") return nothing;
  if (from > 0 && from >= text.length) return `(The text has only ${text.length} letters.)`;
  const rest = text.slice(from);
  const told = beginningOf(rest, most, hasMore);
  if (told === rest) return rest;
  const next = from + cutText(rest, most).length;
  if (next > LATEST_BEGINNING)
    return `${told}\n(This begins with letter ${from}. What follows can't be read here.)`;
  return `${told}\n(${tool} goes on with "from": ${next})`;
}
