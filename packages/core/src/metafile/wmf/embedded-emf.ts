// Many programs write the enhanced metafile that a Windows metafile was made from into
// its comments, in pieces. It shows the same picture in more detail, and it is the only
// one of the two whose texts can be relied on.

import { joinBytes } from "../../join-bytes.ts";
import { isEmf } from "../signatures.ts";
import { WmfRecordType, wmfRecords } from "./records.ts";

const COMMENT_FUNCTION = 15;
const ENHANCED_IDENTIFIER = 0x43464d57;

/** Undefined for files that carry none, or not all of it. */
export function readEmbeddedEmf(bytes: Uint8Array): Uint8Array | undefined {
  const pieces: Uint8Array[] = [];
  let length = 0;
  for (const { type, parameters } of wmfRecords(bytes)) {
    if (type !== WmfRecordType.ESCAPE || parameters.size < 38) continue;
    if (parameters.u16() !== COMMENT_FUNCTION) continue;
    parameters.skip(2);
    if (parameters.u32() !== ENHANCED_IDENTIFIER) continue;
    parameters.skip(18);
    const pieceSize = parameters.u32();
    const remaining = parameters.u32();
    const total = parameters.u32();
    if (pieceSize > parameters.remaining || length + pieceSize + remaining !== total) {
      return undefined;
    }
    pieces.push(parameters.bytes(pieceSize));
    length += pieceSize;
    if (remaining > 0) continue;
    const file = joinBytes(pieces);
    return isEmf(file) ? file : undefined;
  }
  return undefined;
}
