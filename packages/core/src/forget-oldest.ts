/** A map keeps its order: whoever sets an entry anew that is used again makes it the latest. */
export function forgetOldest(kept: Map<unknown, unknown>, most: number): void {
  for (const oldest of kept.keys()) {
    if (kept.size <= most) return;
    kept.delete(oldest);
  }
}
