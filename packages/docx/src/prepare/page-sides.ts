// Margins of pages that lie on the two sides of a sheet: mirrored ones of books, and
// those of booklets and of two pages on one sheet, where the gutter changes its place.

import type { DocSettings } from "@orvane/core/models/word-document";
import type { PageGeometry } from "@orvane/core/models/word-section";
import type { BodySectionOwner, SideMargins } from "./body-layout-input.ts";

export interface PaperSheet {
  readonly geometry: PageGeometry;
  readonly gutterPt: number;
  readonly rtlGutter: boolean;
  readonly orientation: "portrait" | "landscape";
}

/**
 * Both records of a pair lead to the pair, so sectionOnPage may be asked with either. The keys are
 * the records themselves: a copy of an owner is not found here and keeps its margins on each page.
 */
const sides = new WeakMap<BodySectionOwner, readonly BodySectionOwner[]>();

/** Makes the section as it stands on the pages of either side. */
export function withPageSides(
  sheet: PaperSheet,
  settings: DocSettings,
  ownerOf: (geometry: PageGeometry) => BodySectionOwner,
): BodySectionOwner {
  const { mirrorMargins, printTwoOnOne } = settings;
  const isFolded = printTwoOnOne || isBooklet(settings);
  const onPage = (pageIndex: number): BodySectionOwner => {
    const owner = ownerOf(pageGeometry(sheet, settings, pageIndex));
    return isFolded ? { ...owner, bandSides: bandSides(sheet, settings, pageIndex) } : owner;
  };
  const front = onPage(0);
  // Without mirroring or folding the page index changes nothing, so one record serves all pages
  // and ownerOf runs only once.
  if (!mirrorMargins && !isFolded) return front;
  const pair = [front, onPage(1)];
  for (const owner of pair) sides.set(owner, pair);
  return front;
}

export function sectionOnPage(section: BodySectionOwner, pageIndex: number): BodySectionOwner {
  return sides.get(section)?.[pageIndex % 2] ?? section;
}

function isBooklet({ bookFoldPrinting, bookFoldRevPrinting }: DocSettings): boolean {
  return bookFoldPrinting === true || bookFoldRevPrinting === true;
}

function pageGeometry(sheet: PaperSheet, settings: DocSettings, pageIndex: number): PageGeometry {
  const { geometry, gutterPt, rtlGutter, orientation } = sheet;
  const { marginTop: top, marginBottom: bottom } = geometry;
  const { gutterAtTop, printTwoOnOne } = settings;
  const folds = isBooklet(settings);
  // A negative margin grows away from zero: -10 with a gutter of 5 becomes -15. Zero counts as
  // positive, as its sign would otherwise drop the gutter.
  const marginTop = gutterAtTop ? top + Math.sign(top || 1) * gutterPt : top;
  if ((!folds && !printTwoOnOne) || (folds && rtlGutter))
    return { ...geometry, marginTop, ...sidesOfBook(sheet, settings, pageIndex) };
  if (orientation === "landscape")
    return { ...geometry, marginTop, ...sidesOfSheet(sheet, settings, pageIndex) };
  // A booklet on portrait paper keeps its margins as authored, without the gutter.
  if (folds) return geometry;
  // The gutter joins the bottom margin, and the front page swaps top and bottom: 10 and 30 with a
  // gutter of 5 become 35 and 10 there, and 10 and 35 on the other page.
  return isFrontPage(settings, pageIndex)
    ? { ...geometry, marginTop: bottom + gutterPt, marginBottom: top }
    : { ...geometry, marginBottom: bottom + gutterPt };
}

/** Headers and footers of booklets stand as on any page, and never give way to a gutter on top. */
function bandSides(sheet: PaperSheet, settings: DocSettings, pageIndex: number): SideMargins {
  if (isBooklet(settings)) return sidesOfBook(sheet, settings, pageIndex);
  if (sheet.orientation === "portrait") return sheet.geometry;
  return sidesOfSheet(sheet, { ...settings, gutterAtTop: false }, pageIndex);
}

function sidesOfBook(
  { geometry: { marginLeft: left, marginRight: right }, gutterPt, rtlGutter }: PaperSheet,
  { gutterAtTop, mirrorMargins }: DocSettings,
  pageIndex: number,
): SideMargins {
  const sidePt = gutterAtTop ? 0 : gutterPt;
  const inner = rtlGutter ? left : left + sidePt;
  const outer = rtlGutter ? right + sidePt : right;
  const isMirrored = mirrorMargins && pageIndex % 2 === 1;
  const [marginLeft, marginRight] = isMirrored ? [outer, inner] : [inner, outer];
  return { marginLeft, marginRight };
}

function sidesOfSheet(
  { geometry: { marginLeft: left, marginRight: right }, gutterPt, rtlGutter }: PaperSheet,
  settings: DocSettings,
  pageIndex: number,
): SideMargins {
  const { gutterAtTop } = settings;
  // A gutter on the right reverses which of the two pages swaps its sides.
  const isSwapped = isFrontPage(settings, pageIndex) !== rtlGutter;
  const marginLeft = isSwapped ? right + gutterPt : left;
  // With the gutter on top, the swapped page takes from one side what the other gains: 40 and 20
  // with a gutter of 5 become 25 and 35, still 60 in all as on the unswapped page. It stops at 0
  // when the gutter is wider than the margin.
  const oppositePt = gutterAtTop ? Math.max(0, left - gutterPt) : left;
  const marginRight = isSwapped ? oppositePt : right + (gutterAtTop ? 0 : gutterPt);
  return { marginLeft, marginRight };
}

function isFrontPage(settings: DocSettings, pageIndex: number): boolean {
  // Page 0 is a front page, unless the booklet runs from back to front, where page 1 is.
  return (pageIndex % 2 === 0) !== (isBooklet(settings) && settings.bookFoldRevPrinting === true);
}
