// Margins of pages that lie on the two sides of a sheet: mirrored ones of books, and
// those of booklets and of two pages on one sheet, where the gutter changes its place.

import type { DocSettings } from "@orvane/core/models/word-document";
import type { PageGeometry } from "@orvane/core/models/word-section";
import type { BodySectionOwner } from "./body-layout-input.ts";

/**
 * pageGeometry adds gutterPt to the margins, so geometry must not hold it already.
 */
export interface Sheet {
  readonly geometry: PageGeometry;
  readonly gutterPt: number;
  readonly rtlGutter: boolean;
  readonly orientation: "portrait" | "landscape";
}

/**
 * Both owners of a pair lead to the same list, with even page indexes at 0 and odd ones at 1, so
 * either owner finds its other side. A section without an entry looks the same on all pages.
 */
const sides = new WeakMap<BodySectionOwner, readonly BodySectionOwner[]>();

/** Makes the section as it stands on the pages of either side. */
export function withPageSides(
  sheet: Sheet,
  settings: DocSettings,
  ownerOf: (geometry: PageGeometry) => BodySectionOwner,
): BodySectionOwner {
  const front = ownerOf(pageGeometry(sheet, settings, 0));
  const { mirrorMargins, printTwoOnOne } = settings;
  if (!mirrorMargins && !printTwoOnOne && !isBooklet(settings)) return front;
  const pair = [front, ownerOf(pageGeometry(sheet, settings, 1))];
  for (const owner of pair) sides.set(owner, pair);
  return front;
}

export function sectionOnPage(section: BodySectionOwner, pageIndex: number): BodySectionOwner {
  return sides.get(section)?.[pageIndex % 2] ?? section;
}

function isBooklet({ bookFoldPrinting, bookFoldRevPrinting }: DocSettings): boolean {
  return bookFoldPrinting === true || bookFoldRevPrinting === true;
}

function pageGeometry(
  { geometry, gutterPt, rtlGutter, orientation }: Sheet,
  settings: DocSettings,
  pageIndex: number,
): PageGeometry {
  const { marginTop: top, marginBottom: bottom, marginLeft: left, marginRight: right } = geometry;
  const { gutterAtTop, mirrorMargins, printTwoOnOne, bookFoldRevPrinting } = settings;
  const folds = isBooklet(settings);
  // The gutter pushes the margin away from zero and keeps its sign: with 18, a top of -72 becomes
  // -90 and one of 0 becomes 18.
  const marginTop = gutterAtTop ? top + Math.sign(top || 1) * gutterPt : top;
  if ((!folds && !printTwoOnOne) || (folds && rtlGutter)) {
    const sidePt = gutterAtTop ? 0 : gutterPt;
    const inner = rtlGutter ? left : left + sidePt;
    const outer = rtlGutter ? right + sidePt : right;
    // With left 60, right 54 and gutter 18, even indexes get 78 and 54, and mirrored odd ones 54
    // and 78.
    const isMirrored = mirrorMargins && pageIndex % 2 === 1;
    const [marginLeft, marginRight] = isMirrored ? [outer, inner] : [inner, outer];
    return { ...geometry, marginTop, marginLeft, marginRight };
  }
  const isFront = (pageIndex % 2 === 0) !== (folds && bookFoldRevPrinting === true);
  if (orientation === "portrait") {
    if (folds) return geometry;
    // With top 60, bottom 54 and gutter 18, the front gets 72 above and 60 below, the back 60
    // above and 72 below.
    return isFront
      ? { ...geometry, marginTop: bottom + gutterPt, marginBottom: top }
      : { ...geometry, marginBottom: bottom + gutterPt };
  }
  const isSwapped = isFront !== rtlGutter;
  const marginLeft = isSwapped ? right + gutterPt : left;
  // A gutter at the top is taken off here because marginLeft has gained it. With left 60, right 54
  // and gutter 18, the swapped page has 72 and 42, the other 60 and 54: 114 on both.
  const oppositePt = gutterAtTop ? Math.max(0, left - gutterPt) : left;
  const marginRight = isSwapped ? oppositePt : right + (gutterAtTop ? 0 : gutterPt);
  return { ...geometry, marginTop, marginLeft, marginRight };
}
