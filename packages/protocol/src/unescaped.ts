/** Part of an address as people read it. Some are written by hand, and are no valid ones. */
export function unescaped(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}
