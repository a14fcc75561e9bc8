// Which of the older office formats a file is in. Only the streams of the file itself
// count: those of an embedded object lie in a storage of their own.

import type { CompoundFile } from "./compound-file.ts";

export type OlderFormat = "doc" | "ppt" | "xls";

const mainStreams: ReadonlyMap<string, OlderFormat> = new Map([
  ["WordDocument", "doc"],
  ["PowerPoint Document", "ppt"],
  ["PP40", "ppt"],
  ["Workbook", "xls"],
  ["Book", "xls"],
]);

/** Undefined for other files, and for those that count as more than one. */
export function olderFormatOf(file: CompoundFile | undefined): OlderFormat | undefined {
  const found = new Set(
    [...mainStreams].filter(([stream]) => file?.has(stream)).map(([, format]) => format),
  );
  const [format] = found;
  return found.size === 1 ? format : undefined;
}
