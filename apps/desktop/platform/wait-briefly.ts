/** Waits for what may never come, but no longer than this. Nobody's end waits for it. */
export async function waitBriefly(awaited: Promise<unknown>, mostMs: number): Promise<void> {
  const late = new Promise((resolve) => setTimeout(resolve, mostMs).unref());
  await Promise.race([awaited, late]);
}
