// The text of a part.

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what XML does not allow
const forbiddenCharacters = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g;

/** Parts are UTF-8 or UTF-16, told apart by their first bytes. */
export function decodeXml(bytes: Uint8Array): string {
  const [first, second] = bytes;
  const isBigEndian = first === 0xfe || (first === 0 && second === 0x3c);
  const isLittleEndian = first === 0xff || (first === 0x3c && second === 0);
  const encoding = isBigEndian ? "utf-16be" : isLittleEndian ? "utf-16le" : "utf-8";
  return new TextDecoder(encoding).decode(bytes).replace(forbiddenCharacters, "");
}
