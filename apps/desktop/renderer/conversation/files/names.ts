/** The letters after the last point, in lower case; empty when a name has none. */
export function extensionOf(name: string): string {
  return (/\.([a-z\d]{1,8})$/i.exec(name)?.[1] ?? "").toLowerCase();
}
