// The links of cells: to the web, or to places in the workbook.

import type { DrawingLink } from "@orvane/core/models/slide";
import type { CellLink } from "@orvane/core/models/workbook";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { readCellRange } from "./cell-places.ts";
import type { WorkbookFile } from "./workbook-file.ts";

export function readCellLinks(
  { file }: WorkbookFile,
  sheetPart: string,
  root: XmlElement,
): CellLink[] {
  const links = childrenOf(child(root, "x:hyperlinks"), "x:hyperlink");
  // Without links, the relationships of the sheet aren't asked for.
  if (links.length === 0) return [];
  const relationships = file.relationshipsOf(sheetPart);
  return links.flatMap((link) => {
    const range = readCellRange(attribute(link, "ref"));
    // A link that finds no relationship gets an empty object, so its location alone decides.
    const { external, place } = relationships.get(attribute(link, "r:id")) ?? {};
    const target = linkTarget(external ?? place, attribute(link, "location"));
    const tip = attribute(link, "tooltip");
    // A link without a readable range or a target is left out; the others stay.
    return range && target ? [{ range, target, ...(tip && { tip }) }] : [];
  });
}

/** A place without an address is one of this workbook. */
export function linkTarget(address = "", place = ""): DrawingLink | undefined {
  // Such an address holds its own place, so the separate one is ignored.
  if (address.startsWith("#")) return { kind: "internal", ref: address.slice(1) };
  // The address a.html with the place top becomes a.html#top.
  if (address) return { kind: "external", url: place ? `${address}#${place}` : address };
  return place ? { kind: "internal", ref: place.replace(/^#/, "") } : undefined;
}
