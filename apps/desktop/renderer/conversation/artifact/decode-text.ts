/**
 * The mark at the start tells the encoding. Without one it is UTF-8, or else what Chinese
 * systems write. The start of a file may end within a letter.
 */
export function decodeTextBytes(bytes: Uint8Array, isStart = false): string {
  const [first, second] = bytes;
  const as = { stream: isStart };
  if (first === 0xff && second === 0xfe) return new TextDecoder("utf-16le").decode(bytes, as);
  if (first === 0xfe && second === 0xff) return new TextDecoder("utf-16be").decode(bytes, as);
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes, as);
  } catch {
    return new TextDecoder("gb18030").decode(bytes, as);
  }
}
