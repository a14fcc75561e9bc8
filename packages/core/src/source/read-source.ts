// Every loader takes a document's bytes, or the address to fetch them from.

export async function readSource(
  source: string | ArrayBuffer,
  signal?: AbortSignal,
): Promise<ArrayBuffer> {
  if (typeof source !== "string") return source;
  const response = await fetch(source, { signal: signal ?? null });
  if (!response.ok) throw new Error(`Failed to fetch: ${response.status} ${response.statusText}`);
  return response.arrayBuffer();
}
