// What the data of a diagram say: its texts, and what belongs to what.

import { getOrMake } from "@orvane/core/get-or-make";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";

export interface DiagramPoint {
  /** Counted from 0, for what stands at the top. */
  readonly level: number;
  /** The paragraphs that hold any text. */
  readonly texts: readonly XmlElement[];
}

/** What stands at the top, each with all that belongs to it, in the order in which it is read. */
export function diagramPoints(data: XmlElement | undefined): DiagramPoint[][] {
  const points = new Map<string | undefined, XmlElement>();
  for (const point of childrenOf(child(data, "dgm:ptLst"), "dgm:pt")) {
    const type = attribute(point, "type") ?? "node";
    if (["node", "asst", "doc"].includes(type)) points.set(attribute(point, "modelId"), point);
  }
  const parts = new Map<string | undefined, XmlElement[]>();
  for (const link of childrenOf(child(data, "dgm:cxnLst"), "dgm:cxn")) {
    if ((attribute(link, "type") ?? "parOf") !== "parOf") continue;
    getOrMake(parts, attribute(link, "srcId"), () => []).push(link);
  }
  const order = (link: XmlElement) => Number(attribute(link, "srcOrd") ?? 0);
  const partsOf = (id: string | undefined) =>
    (parts.get(id) ?? [])
      .toSorted((one, other) => order(one) - order(other))
      .map((link) => attribute(link, "destId"));

  const isDocument = (id: string | undefined) => attribute(points.get(id), "type") === "doc";
  const ids = [...points.keys()];
  const told = new Set(ids.filter(isDocument));
  // What belongs to nothing is told at the end.
  return [...[...told].flatMap(partsOf), ...ids].map((top) => {
    const found: DiagramPoint[] = [];
    const waiting = [{ id: top, level: 0 }];
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      const { id, level } = next;
      if (told.has(id) || !points.has(id)) continue;
      told.add(id);
      const texts = childrenOf(child(points.get(id), "dgm:t"), "a:p").filter(lettersOf);
      found.push({ level, texts });
      for (const part of partsOf(id).toReversed()) waiting.push({ id: part, level: level + 1 });
    }
    return found;
  });
}

export function lettersOf(paragraph: XmlElement): string {
  return paragraph.children.map((run) => child(run, "a:t")?.text ?? "").join("");
}
