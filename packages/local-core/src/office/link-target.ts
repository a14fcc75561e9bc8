/** Where a link in a written file leads. Undefined for what other programs don't open. */
export function linkTarget(address: string): string | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url && /^(?:https?|mailto|tel):$/.test(url.protocol) ? url.href : undefined;
}
