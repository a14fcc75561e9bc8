/*
 * Lists an element's text bodies: a shape's own, or a table's by row and cell, skipping absent
 * ones; otherwise none.
 */
import type { SlideElement, TextBody } from "@orvane/core/models/slide";

export function elementTextBodies(element: SlideElement): TextBody[] {
  if (element.type === "shape") return element.textBody ? [element.textBody] : [];
  if (element.type !== "table") return [];
  const cells = element.rows.flatMap((row) => row.cells);
  return cells.map(({ textBody }) => textBody).filter((body) => body !== undefined);
}
