// The words of a merged part that is no package, paragraph by paragraph.

import { htmlLines } from "./html-lines.ts";
import { findWebPage } from "./mail-page.ts";
import { rtfLines } from "./rtf-lines.ts";

/** Only where nothing else is said. */
const USUAL_SET = "windows-1252";
const HEAD = 2048;

const pageSigns = [
  /<(?:!doctype html|html|head|body|p|div|span|table|h[1-6]|br)\b/i,
  // Plain text may compare "a <b", but doesn't begin so.
  /^\s*<(?:a|b|i|u|em|strong|font|center|ul|ol|dl|pre|img|meta|style|title)(?:\s[^<>]*)?>/i,
];

/** Nothing for parts that hold no text. An empty one has a single empty line. */
export function mergedLines(bytes: Uint8Array): readonly string[] | undefined {
  const head = decode(bytes.subarray(0, HEAD), "latin1");
  if (head.startsWith("{\\rtf")) return rtfLines(decode(bytes, "latin1"));
  if (/^(?:mime-version|from|content-type|subject|date):/im.test(head)) {
    const page = findWebPage(bytes);
    if (page) return htmlLines(decodeText(page.bytes, page.charset));
  }
  const text = decodeText(bytes);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no text has these
  if (/[\x00-\x08\x0e-\x1a]/.test(text)) return undefined;
  if (pageSigns.some((sign) => sign.test(text.slice(0, HEAD)))) return htmlLines(text);
  // Other markup is written for programs.
  if (/^\s*<\?xml/.test(text)) return undefined;
  return text.replace(/\r?\n$/, "").split(/\r\n|\r|\n/);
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
    return new TextDecoder(set).decode(bytes);
  } catch {
    return new TextDecoder(USUAL_SET).decode(bytes);
  }
}
