// While tracked changes are hidden, text whose end was deleted goes on in the next paragraph.
// The last one that shows text gives its look to all of them, and they have one number.

import type { XmlElement } from "../../xml/xml-element.ts";
import type { List } from "./numberings.ts";

export interface ListPlace {
  readonly list?: List;
  readonly index: number;
}

export interface OpenText {
  /** Where it has been counted already. */
  readonly counted: ListPlace | undefined;
}

export interface Neighbours {
  /** What goes on in the paragraph. */
  readonly openText?: OpenText | undefined;
  readonly next?: XmlElement | undefined;
}

export interface TextCount {
  readonly isCounted: boolean;
  /** What goes on behind the paragraph. */
  readonly openText: OpenText | undefined;
}

export function countText(
  paragraph: XmlElement,
  isEndDeleted: boolean,
  place: ListPlace,
  { openText, next }: Neighbours,
): TextCount {
  const hasText = showsRuns(paragraph);
  const goesOn = isEndDeleted && next?.name === "w:p" && showsRuns(next);
  const givesLook = hasText ? !goesOn : !isEndDeleted && !openText;
  const { list, index } = openText?.counted ?? {};
  const isRepeated = list !== undefined && list === place.list && index === place.index;
  const isCounted = givesLook && !isRepeated;
  const isOpen = isEndDeleted && (hasText || openText !== undefined);
  return {
    isCounted,
    openText: isOpen ? { counted: isCounted ? place : openText?.counted } : undefined,
  };
}

const withoutText: ReadonlySet<string> = new Set(["w:pPr", "w:del", "w:moveFrom"]);

/** Something is left of it without what was deleted. */
export function showsRuns({ children }: XmlElement): boolean {
  return children.some(
    (one) =>
      one.name === "w:r" || one.name === "m:r" || (!withoutText.has(one.name) && showsRuns(one)),
  );
}
