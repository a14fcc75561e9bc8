// The first bytes that tell Windows metafiles from other pictures. A header of 44
// bytes is enough for both tests.

/** Stands before the header of metafiles that say where and how large they are placed. */
export const PLACEABLE_KEY = 0x9ac6cdd7;
export const PLACEABLE_HEADER_BYTES = 22;

export function isWmf(bytes: Uint8Array): boolean {
  if (bytes.byteLength < 6) return false;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (view.getUint32(0, true) === PLACEABLE_KEY) return true;
  const kind = view.getUint16(0, true);
  const headerWords = view.getUint16(2, true);
  return (kind === 1 || kind === 2) && headerWords === 9;
}

export function isEmf(bytes: Uint8Array): boolean {
  if (bytes.byteLength < 44) return false;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return view.getUint32(0, true) === 1 && view.getUint32(40, true) === 0x464d4520;
}
