/** All that comes, unless somebody sends more than anybody waits for. */
export async function allBytes(
  body: AsyncIterable<Uint8Array>,
  mostBytes: number,
): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body) {
    chunks.push(chunk);
    size += chunk.length;
    if (size > mostBytes) throw new Error(`An answer of more than ${mostBytes} bytes`);
  }
  return Buffer.concat(chunks);
}
