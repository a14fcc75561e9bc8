// The markup of a picture of shapes (SVG), for whoever lets a browser draw it.

/** The first line names the encoding of what isn't UTF-8. */
export function decodeDrawing(bytes: Uint8Array): string {
  const text = new TextDecoder().decode(bytes);
  if (!text.includes("\ufffd")) return text;
  const start = text.slice(0, 200).replaceAll("\0", "");
  const isBigEndian = bytes[0] === 0xfe || bytes[0] === 0;
  const [, named = ""] = /<\?xml[^>]*\bencoding=["']([\w-]+)/.exec(start) ?? [];
  const isWide = bytes.subarray(0, 4).includes(0) || /^utf-?16$/i.test(named);
  try {
    return new TextDecoder(isWide ? `utf-16${isBigEndian ? "be" : "le"}` : named).decode(bytes);
  } catch {
    // Nobody knows an encoding of that name.
    return text;
  }
}
