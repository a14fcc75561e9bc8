// Opens a link that a document holds. Documents come from anywhere, so only addresses of
// the web and of mail are opened, and the new page learns nothing about this one.

const openedProtocols: ReadonlySet<string> = new Set(["http:", "https:", "mailto:"]);

export function openExternalHyperlink(
  url: string,
  target = "_blank",
  view: Pick<Window, "open"> = window,
): void {
  const address = URL.parse(url);
  if (!address || !openedProtocols.has(address.protocol)) return;
  view.open(address.href, target, "noopener,noreferrer");
}
