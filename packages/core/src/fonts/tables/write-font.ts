// Puts tables together to a font file.

import { joinBytes } from "../../join-bytes.ts";

export function writeFont(
  tables: ReadonlyMap<string, Uint8Array>,
  version = 0x00010000,
): Uint8Array<ArrayBuffer> {
  const sorted = [...tables].sort(([one], [other]) => (one < other ? -1 : 1));
  const directory = new DataView(new ArrayBuffer(12 + sorted.length * 16));
  const power = Math.floor(Math.log2(sorted.length));
  directory.setUint32(0, version);
  directory.setUint16(4, sorted.length);
  directory.setUint16(6, 16 << power);
  directory.setUint16(8, power);
  directory.setUint16(10, sorted.length * 16 - (16 << power));
  const pieces: Uint8Array[] = [new Uint8Array(directory.buffer)];
  let size = directory.byteLength;
  let headAt = 0;
  for (const [index, [tag, table]] of sorted.entries()) {
    const record = 12 + index * 16;
    const stored = padded(table);
    for (let at = 0; at < 4; at++) directory.setUint8(record + at, tag.charCodeAt(at));
    directory.setUint32(record + 4, checksum(stored));
    directory.setUint32(record + 8, size);
    directory.setUint32(record + 12, table.length);
    if (tag === "head") headAt = size;
    pieces.push(stored);
    size += stored.length;
  }
  const font = joinBytes(pieces);
  // The file's own sum stands in the head table, which counts as if it were not there.
  if (headAt > 0) new DataView(font.buffer).setUint32(headAt + 8, 0xb1b0afba - checksum(font));
  return font;
}

function padded(bytes: Uint8Array): Uint8Array {
  return bytes.length % 4 === 0 ? bytes : joinBytes([bytes, new Uint8Array(-bytes.length & 3)]);
}

/** The sum of the 32-bit words; the length is a multiple of 4. */
function checksum(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let sum = 0;
  for (let at = 0; at < bytes.length; at += 4) sum = (sum + view.getUint32(at)) >>> 0;
  return sum;
}
