// A font that came with a document, made ready for the page by the document's worker.

import { leanFont, type SignSet } from "./tables/lean-font.ts";

const MOST_STORED_BYTES = 30 * 1024 * 1024;
/** The page checks this much in a tenth of a second. */
const MOST_BYTES = 8 * 1024 * 1024;

/** A document that cannot tell its signs may have them all. */
export const everySign: SignSet = { has: () => true };

/** `writtenSigns` is asked only for fonts that are large without it. */
export function prepareDocumentFont(
  stored: Uint8Array<ArrayBuffer>,
  writtenSigns: () => SignSet,
  scrambleKey?: string,
): Uint8Array<ArrayBuffer> {
  if (stored.length > MOST_STORED_BYTES) throw new Error("The font is larger than 30 MiB");
  const plain = scrambleKey ? unscrambleFont(stored, scrambleKey) : stored;
  if (!plain) throw new Error("The key of the font is no GUID");
  const font = leanFont(plain, writtenSigns);
  if (!font) throw new Error("The font cannot be read");
  if (font.length > MOST_BYTES) throw new Error("The font would keep the page busy");
  return font;
}

/** The first 32 bytes are combined with the GUID, last digits first. */
export function unscrambleFont(
  scrambled: Uint8Array,
  key: string,
): Uint8Array<ArrayBuffer> | undefined {
  const digits = key.replace(/[{}-]/g, "");
  if (!/^[0-9a-f]{32}$/i.test(digits)) return undefined;
  const bytes = new Uint8Array(scrambled);
  for (let at = 0; at < Math.min(32, bytes.length); at++) {
    const digit = 30 - (at % 16) * 2;
    bytes[at]! ^= Number.parseInt(digits.slice(digit, digit + 2), 16);
  }
  return bytes;
}
