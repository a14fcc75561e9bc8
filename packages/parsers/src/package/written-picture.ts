// Pictures that stand within another part, written down as text. They go by names that tell
// where they begin and end there: "word/letter.html!/1200-5000.base64.png".

import { extensionOf } from "./part-names.ts";

/** How the bytes were written. */
type Writing = "bytes" | "base64";

export interface WrittenPicture {
  readonly start: number;
  readonly end: number;
  readonly writing: Writing;
  /** The extension of such files. */
  readonly type: string;
}

export function writtenPictureName(part: string, picture: WrittenPicture): string {
  const { start, end, writing, type } = picture;
  return `${part}!/${start}-${end}.${writing}.${type}`;
}

/** Nothing for names that don't lead to such a picture within `outer`. */
export function findWrittenPicture(name: string, outer: string): WrittenPicture | undefined {
  const [, start, end, writing] =
    /^(\d+)-(\d+)\.(bytes|base64)\.\w+$/.exec(name.slice(outer.length + 2)) ?? [];
  if (writing === undefined) return undefined;
  return {
    start: Number(start),
    end: Number(end),
    writing: writing as Writing,
    type: extensionOf(name),
  };
}

export function readWrittenPicture(
  part: Uint8Array,
  { start, end, writing }: Omit<WrittenPicture, "type">,
): Uint8Array<ArrayBuffer> {
  const written = part.slice(start, end);
  if (writing === "bytes") return written;
  let [bits, count, length] = [0, 0, 0];
  // Each byte takes more than one letter, so that the result fits where the text was.
  for (const letter of written) {
    const value = base64Values[letter]!;
    if (value < 0) continue;
    bits = (bits << 6) | value;
    count += 6;
    if (count < 8) continue;
    count -= 8;
    written[length++] = bits >> count;
    bits &= (1 << count) - 1;
  }
  return written.slice(0, length);
}

const digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
/** What each letter stands for; -1 for those that stand for nothing. */
const base64Values = Int8Array.from({ length: 256 }, (_, code) =>
  digits.indexOf(String.fromCharCode(code)),
);
