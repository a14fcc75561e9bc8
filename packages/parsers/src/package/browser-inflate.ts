// Inflates by what the browser has built in, which is many times as fast as a program of ours that
// has only just started, but answers later.

/** Compressed bytes between two looks at the size; they grow a thousandfold at most. */
const STEP = 64 * 1024;

/** Fails for what is damaged, or larger than it may be. */
export async function inflateByBrowser(
  compressed: Uint8Array,
  mostBytes: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const { writable, readable } = new DecompressionStream("deflate-raw");
  const writer = writable.getWriter();
  const write = async () => {
    for (let at = 0; at < compressed.length; at += STEP)
      await writer.write(compressed.slice(at, at + STEP));
    await writer.close();
  };
  // The reader hears of the same failure.
  write().catch(() => {});
  const reader = readable.getReader();
  const chunks: Uint8Array[] = [];
  let size = 0;
  for (;;) {
    const { value, done } = await reader.read();
    if (done) return joinChunks(chunks, size);
    size += value.length;
    if (size > mostBytes) {
      await reader.cancel();
      throw new Error(`There are more than ${mostBytes} bytes`);
    }
    chunks.push(value);
  }
}

export function joinChunks(chunks: readonly Uint8Array[], size: number): Uint8Array<ArrayBuffer> {
  const content = new Uint8Array(size);
  let at = 0;
  for (const chunk of chunks) {
    content.set(chunk, at);
    at += chunk.length;
  }
  return content;
}
