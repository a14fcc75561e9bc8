// The text of a merged part that is no package, in the markup of documents.

import { getOrMake } from "@orvane/core/get-or-make";
import { type ImageHeader, imageHeaderOf } from "@orvane/core/image/image-headers";
import { letterDecoder } from "@orvane/core/text/letter-decoder";
import { readWrittenPicture, type WrittenPicture } from "../../package/written-picture.ts";
import type { XmlElement } from "../../xml/xml-element.ts";
import { type PageSurroundings, writeHtml } from "./html-text.ts";
import { findWebPage } from "./mail-page.ts";
import { writeRtf } from "./rtf-text.ts";
import { TextWriter } from "./text-writer.ts";

/** Only where nothing else is said. */
const USUAL_SET = "windows-1252";
const HEAD = 2048;

const pageSigns = [
  /<(?:!doctype html|html|head|body|p|div|span|table|h[1-6]|br)\b/i,
  // Plain text may compare "a <b", but doesn't begin so.
  /^\s*<(?:a|b|i|u|em|strong|font|center|ul|ol|dl|pre|img|meta|style|title)(?:\s[^<>]*)?>/i,
];

// biome-ignore lint/suspicious/noControlCharactersInRegex: text can do without them
const noLetters = /[\x00-\x08\x0e-\x1a]/g;

export interface MergedText {
  readonly blocks: readonly XmlElement[];
  readonly elementCount: number;
  readonly isCutShort: boolean;
  /** What follows it stands on a new page. */
  readonly beginsPage: boolean;
}

type Host = Pick<PageSurroundings, "headingStyle" | "widestPx">;

/** Nothing for parts that hold no text. An empty one has a single empty paragraph. */
export function readMergedText(
  part: string,
  bytes: Uint8Array,
  host: Host,
): MergedText | undefined {
  const writer = new TextWriter(part);
  return writeText(bytes, writer, host) ? writer : undefined;
}

function writeText(bytes: Uint8Array, writer: TextWriter, host: Host): boolean {
  const head = decode(bytes.subarray(0, HEAD), "latin1");
  if (head.startsWith("{\\rtf")) {
    writeRtf(decode(bytes, "latin1"), writer);
    return true;
  }
  // A page may show one picture many times.
  const headers = new Map<WrittenPicture, ImageHeader>();
  const surroundings = {
    ...host,
    headerOf: (picture: WrittenPicture) =>
      getOrMake(headers, picture, () => headerOf(bytes, picture)),
  };
  if (/^(?:mime-version|from|content-type|subject|date):/im.test(head)) {
    const page = findWebPage(bytes);
    if (page) {
      const { pictureAt } = page;
      writeHtml(decodeText(page.bytes, page.charset), writer, { ...surroundings, pictureAt });
      return true;
    }
  }
  const written = decodeText(bytes);
  const text = written.replace(noLetters, "");
  const isPage = pageSigns.some((sign) => sign.test(text.slice(0, HEAD)));
  // Some come along with what people paste into a page.
  if (text !== written && (!isPage || written.includes("\0"))) return false;
  if (isPage) {
    writeHtml(text, writer, { ...surroundings, pictureAt: pictureFinder(bytes) });
    return true;
  }
  // Other markup is written for programs.
  if (/^\s*<\?xml/.test(text)) return false;
  for (const line of text.replace(/\r?\n$/, "").split(/\r\n|\r|\n/)) {
    writer.write(line, {});
    writer.endParagraph({});
  }
  return true;
}

/** Finds pictures that the page writes where others have an address, in their order. */
function pictureFinder(bytes: Uint8Array): PageSurroundings["pictureAt"] {
  let letters: string | undefined;
  let at = 0;
  return (address) => {
    const [opening, type] = /^data:image\/(\w+)[^,]{0,99};base64,/i.exec(address) ?? [];
    if (
      opening === undefined ||
      type === undefined ||
      /[^\w+/=\s]/.test(address.slice(opening.length))
    )
      return undefined;
    letters ??= decode(bytes, "latin1");
    const lines = address.split("\n");
    const start = letters.indexOf(lines[0]!, at);
    if (start < 0) {
      // The page has more than one byte for each letter. There is no use in looking again.
      letters = "";
      return undefined;
    }
    // Each end of a line may be two signs there.
    const isLonger = letters.startsWith("\r\n", start + lines[0]!.length);
    at = start + address.length + (isLonger ? lines.length - 1 : 0);
    return {
      start: start + opening.length,
      end: at,
      writing: "base64",
      type: type.toLowerCase(),
    };
  };
}

/** Photos begin with what their camera tells, and a smaller picture of themselves. */
const LONGEST_PICTURE_HEAD = 256 * 1024;

function headerOf(bytes: Uint8Array, picture: WrittenPicture): ImageHeader {
  const end = Math.min(picture.end, picture.start + LONGEST_PICTURE_HEAD);
  return imageHeaderOf(readWrittenPicture(bytes, { ...picture, end }));
}

function decodeText(bytes: Uint8Array, stated?: string): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return decode(bytes, "utf-16le");
  if (first === 0xfe && second === 0xff) return decode(bytes, "utf-16be");
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    const head = decode(bytes.subarray(0, HEAD), "latin1");
    const [, named] = /charset=["']?([\w-]+)/i.exec(head) ?? [];
    return decode(bytes, stated ?? named ?? USUAL_SET);
  }
}

function decode(bytes: Uint8Array, set: string): string {
  try {
    return letterDecoder(set)(bytes);
  } catch {
    return letterDecoder(USUAL_SET)(bytes);
  }
}
