// Where an object over the cells leads: to its own link, or to that of all its text.

import type { DrawingLink, SlideElement } from "@orvane/core/models/slide";

export function drawnLink(element: SlideElement): DrawingLink | undefined {
  if (element.hyperlink || element.type !== "shape") return element.hyperlink;
  const links = textRuns(element).flatMap(({ text, hyperlink }) =>
    text.trim() ? [hyperlink] : [],
  );
  const [first] = links;
  const isSame = (link: DrawingLink | undefined) => JSON.stringify(link) === JSON.stringify(first);
  return links.every(isSame) ? first : undefined;
}

export const wordsOn = (element: SlideElement) =>
  textRuns(element)
    .map(({ text }) => text)
    .join("");

function textRuns(element: SlideElement) {
  const { paragraphs = [] } = (element.type === "shape" && element.textBody) || {};
  return paragraphs.flatMap(({ runs }) => runs).filter((run) => run.type === "text");
}
