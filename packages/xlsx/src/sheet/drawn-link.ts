// Where an object over the cells leads: to its own link, or to that of all its text.

import type { DrawingLink, SlideElement } from "@orvane/core/models/slide";

export function drawnLink(element: SlideElement): DrawingLink | undefined {
  if (element.hyperlink || element.type !== "shape") return element.hyperlink;
  const { paragraphs = [] } = element.textBody ?? {};
  const links = paragraphs
    .flatMap(({ runs }) => runs)
    .flatMap((run) => (run.type === "text" && run.text.trim() ? [run.hyperlink] : []));
  const [first] = links;
  const isSame = (link: DrawingLink | undefined) => JSON.stringify(link) === JSON.stringify(first);
  return links.every(isSame) ? first : undefined;
}
