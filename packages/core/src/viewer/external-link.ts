// Opens a link that a document holds. Documents come from anywhere, so only web pages with a
// secured address are opened, and the new page learns nothing about this one.

import type { DocumentFormat, DocumentLink, FormatTypes } from "./document-format.ts";

/**
 * Asked before a link leads out of the document. Its words may be another address, which whoever
 * pressed them believes.
 */
export type MayOpenLink = (url: string, words: string) => boolean;

export function canOpenExternally(url: string): boolean {
  return URL.parse(url)?.protocol === "https:";
}

/** Other links only tell their address, and look like the text or picture that they are. */
export function canFollow(link: DocumentLink): boolean {
  return link.kind === "internal" || canOpenExternally(link.url);
}

/** Whether the document has no such place. Until it is laid out, nobody knows. */
export function leadsNowhere<Types extends FormatTypes>(
  format: Pick<DocumentFormat<Types>, "findTarget">,
  document: Types["document"],
  link: Types["link"],
  unit: number,
): boolean {
  if (link.kind === "external" || !document.layoutComplete) return false;
  return format.findTarget(document, link, unit).unit === undefined;
}

export function openExternalHyperlink(
  url: string,
  target = "_blank",
  view: Pick<Window, "open"> = window,
): void {
  if (canOpenExternally(url)) view.open(new URL(url).href, target, "noopener,noreferrer");
}
