// Fetches a picture's bytes. Some metafiles are stored compressed, as .emz and .wmz;
// they are inflated here, so that whoever reads the bytes finds the picture itself.

/**
 * Yields the bytes of a document's picture. Everything that is remembered about the
 * pictures hangs on this function: a document hands out one for its whole life.
 */
export type ImageLoader = (path: string, mimeType: string) => Promise<Blob>;

/** As much as a part of a document may have by default. */
const maxInflatedBytes = 128 * 1024 * 1024;

export async function fetchPicture(
  path: string,
  mimeType: string,
  load: ImageLoader,
): Promise<Blob> {
  const part = await load(path, mimeType);
  const [first, second] = new Uint8Array(await part.slice(0, 2).arrayBuffer());
  return first === 0x1f && second === 0x8b ? inflate(part) : part;
}

async function inflate(part: Blob): Promise<Blob> {
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let bytes = 0;
  for await (const piece of part.stream().pipeThrough(new DecompressionStream("gzip"))) {
    bytes += piece.byteLength;
    if (bytes > maxInflatedBytes) throw new Error("A compressed picture inflates beyond 128 MiB");
    pieces.push(piece);
  }
  return new Blob(pieces, { type: part.type });
}
