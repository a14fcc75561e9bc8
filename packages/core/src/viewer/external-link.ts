// Opens a link that a document holds. Documents come from anywhere, so only addresses of
// the web and of mail are opened, and the new page learns nothing about this one.

const openedProtocols: ReadonlySet<string> = new Set(["http:", "https:", "mailto:"]);

export function canOpenExternally(url: string): boolean {
  return openedProtocols.has(URL.parse(url)?.protocol ?? "");
}

export function openExternalHyperlink(
  url: string,
  target = "_blank",
  view: Pick<Window, "open"> = window,
): void {
  if (canOpenExternally(url)) view.open(new URL(url).href, target, "noopener,noreferrer");
}
