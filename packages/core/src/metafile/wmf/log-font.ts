// The logical font of a Windows metafile, whose face name is in its own character set.

import { cjkLanguageOfCharset, cjkLanguageOfFamily } from "../../fonts/cjk-language.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { characterDecoder } from "../text/charsets.ts";
import type { LogicalFont } from "../text/logical-font.ts";

const LONGEST_FACE = 32;

export function readLogFont(record: RecordCursor): LogicalFont {
  const [height, width, escapement] = [record.i16(), record.i16(), record.i16()];
  record.skip(2);
  const weight = record.i16();
  const [italic, underline, strikeout, charset = 0] = record.bytes(4);
  record.skip(3);
  const [pitchAndFamily = 0] = record.bytes(1);
  const field = record.bytes(Math.min(record.remaining, LONGEST_FACE));
  const end = field.indexOf(0);
  const face = decodeFaceName(end < 0 ? field : field.subarray(0, end), charset);
  const style = { italic: italic !== 0, underline: underline !== 0, strikeout: strikeout !== 0 };
  const size = { height, width, escapement, weight };
  return { kind: "font", ...size, ...style, charset, pitchAndFamily, face };
}

/** That of the computer on which the file was written. */
const WRITERS_CHARSET = 1;
/** Korean comes last, since names in the others can be read as Korean letters, too. */
const eastAsianCharsets = [128, 134, 136, 129];

function decodeFaceName(bytes: Uint8Array, charset: number): string {
  if (charset === WRITERS_CHARSET && bytes.some((byte) => byte >= 0x80)) {
    for (const known of eastAsianCharsets) {
      const face = decoded(bytes, known);
      if (face && cjkLanguageOfFamily(face) === cjkLanguageOfCharset(known)) return face;
    }
  }
  return decoded(bytes, charset) ?? String.fromCharCode(...bytes);
}

/** Nothing for bytes that aren't in the character set. */
function decoded(bytes: Uint8Array, charset: number): string | undefined {
  try {
    return characterDecoder(charset)?.decode(bytes);
  } catch {
    return undefined;
  }
}
