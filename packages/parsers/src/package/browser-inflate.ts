// Inflates by what the browser has built in, which is many times as fast as a program of ours that
// has only just started, but answers later.

import { GatheredBytes } from "./gathered-bytes.ts";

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
  const content = new GatheredBytes(mostBytes, compressed.length);
  for (;;) {
    const { value, done } = await reader.read();
    if (done) return content.whole;
    if (content.size + value.length > mostBytes) {
      await reader.cancel();
      throw new Error(`There are more than ${mostBytes} bytes`);
    }
    content.add(value);
    // Otherwise all chunks of a large part lie there until somebody clears up.
    value.buffer.transfer(0);
  }
}
