// Lists of texts. The newer kind begins with a mark and has letters of two bytes; what
// belongs to a text may follow it.

import type { StreamBytes } from "../compound/stream-bytes.ts";

const NEWER_MARK = 0xffff;

export interface TableText {
  readonly text: string;
  readonly extra: StreamBytes;
}

export function readStringTable(stored: StreamBytes): readonly TableText[] {
  const isNewer = stored.word(0) === NEWER_MARK;
  const start = isNewer ? 2 : 0;
  const count = stored.word(start);
  const extraBytes = stored.word(start + 2);
  const texts: TableText[] = [];
  for (let at = start + 4; texts.length < count && at < stored.length; ) {
    const letters = isNewer ? stored.word(at) : stored.byte(at);
    const from = at + (isNewer ? 2 : 1);
    const end = from + letters * (isNewer ? 2 : 1);
    const text = isNewer
      ? stored.text(from, letters)
      : String.fromCharCode(...stored.part(from, letters).bytes);
    texts.push({ text, extra: stored.part(end, extraBytes) });
    at = end + extraBytes;
  }
  return texts;
}
