// The logical font of a Windows metafile: what a text asks for, by a face name that
// this machine may not have.

import { characterDecoder } from "./charsets.ts";

export interface WmfFont {
  readonly kind: "font";
  /** Logical units: negative for the letters alone, positive for the whole line. */
  readonly height: number;
  /** Of an average character; 0 for the face's own width. */
  readonly width: number;
  /** Tenths of a degree, counter-clockwise. */
  readonly escapement: number;
  readonly orientation: number;
  readonly weight: number;
  readonly italic: boolean;
  readonly underline: boolean;
  readonly strikeout: boolean;
  readonly charset: number;
  readonly pitchAndFamily: number;
  readonly face: string;
  readonly valid: boolean;
}

const faceAt = 18;
const faceBytes = 32;

export function readLogFont(bytes: Uint8Array): WmfFont {
  const isWhole = bytes.byteLength >= faceAt;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const number = (at: number) => (isWhole ? view.getInt16(at, true) : 0);
  const byte = (at: number) => (isWhole ? view.getUint8(at) : 0);
  const field = bytes.subarray(faceAt, faceAt + faceBytes);
  const end = field.indexOf(0);
  const charset = byte(13);
  return {
    kind: "font",
    height: number(0),
    width: number(2),
    escapement: number(4),
    orientation: number(6),
    weight: number(8),
    italic: byte(10) !== 0,
    underline: byte(11) !== 0,
    strikeout: byte(12) !== 0,
    charset,
    pitchAndFamily: byte(17),
    face: decodeFaceName(end < 0 ? field : field.subarray(0, end), charset),
    valid: isWhole && end > 0,
  };
}

function decodeFaceName(bytes: Uint8Array, charset: number): string {
  try {
    const decoded = characterDecoder(charset)?.decode(bytes);
    if (decoded !== undefined) return decoded;
  } catch {
    // Not in the font's own character set, then.
  }
  return String.fromCharCode(...bytes);
}
