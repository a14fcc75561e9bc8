// A part of a hundred megabytes whose markup repeats one element, as a sheet does its rows. As one
// text it would take more memory than all that is made of it, so it is decoded piece by piece. Each
// piece begins with such an element, and is read behind the beginning of the part.

import { decodeXml } from "./decode-xml.ts";

/** Shorter parts are read sooner as a whole. */
const LONG_PART = 4 * 1024 * 1024;
const PIECE = 64 * 1024;
/** All that stands before the long element is read anew with each piece. */
const LONGEST_BEGINNING = 64 * 1024;

export interface XmlPieces {
  /** All but the content of the long element. */
  readonly around: string;
  /** Each has the beginning of the part, and ends with the end of the long element. */
  readonly texts: Iterable<string>;
}

/** In a comment, a text, a note to programs, a choice or an extension may stand such an element. */
const unusual = /<[!?]|AlternateContent|extLst/;

/** Every byte is one sign, so that places in the text are places among the bytes. */
const signs = new TextDecoder("latin1");

/** Nothing where the part is short, or written in an unusual way. */
export function cutXml(
  bytes: Uint8Array,
  longElement: string,
  item: string,
): XmlPieces | undefined {
  // Others have two bytes for each sign.
  const isPlain = (bytes[0] === 0x3c && bytes[1] !== 0) || bytes[0] === 0xef;
  if (bytes.length < LONG_PART || !isPlain) return undefined;
  const beginning = signs.decode(bytes.subarray(0, LONGEST_BEGINNING));
  const found = new RegExp(`<(\\w+:)?${longElement}(?:\\s[^<>]*)?>`).exec(beginning);
  if (!found || found[0].endsWith("/>")) return undefined;
  const prefix = found[1] ?? "";
  const start = found.index + found[0].length;
  const end = lastPlaceOf(`</${prefix}${longElement}`, bytes);
  if (end === undefined || end < start) return undefined;
  const head = decodeXml(bytes.subarray(0, start));
  return {
    around: head + decodeXml(bytes.subarray(end)),
    texts: piecesOf(bytes.subarray(start, end), `<${prefix}${item}`, (piece) =>
      [head, piece, `</${prefix}${longElement}>`].join(""),
    ),
  };
}

function* piecesOf(
  content: Uint8Array,
  item: string,
  whole: (piece: string) => string,
): Generator<string> {
  for (let start = 0; start < content.length; ) {
    let end = content.length;
    for (let room = PIECE; start + room < content.length; room *= 2) {
      const cut = lastStart(item, signs.decode(content.subarray(start, start + room)));
      if (cut <= 0) continue;
      end = start + cut;
      break;
    }
    let piece = decodeXml(content.subarray(start, end));
    if (unusual.test(piece)) {
      end = content.length;
      piece = decodeXml(content.subarray(start));
    }
    yield whole(piece);
    start = end;
  }
}

/** Where the last element with this name begins, and not one with a longer name. */
function lastStart(item: string, text: string): number {
  let at = text.lastIndexOf(item);
  while (at > 0 && !/[\s/>]/.test(text[at + item.length] ?? ""))
    at = text.lastIndexOf(item, at - 1);
  return at;
}

function lastPlaceOf(sign: string, bytes: Uint8Array): number | undefined {
  for (let end = bytes.length; end > 0; end -= PIECE) {
    // A sign may lie across two of these.
    const start = Math.max(0, end - PIECE - sign.length);
    const at = signs.decode(bytes.subarray(start, end)).lastIndexOf(sign);
    if (at >= 0) return start + at;
  }
  return undefined;
}
