/*
 * Turns the page geometry and properties of a section into the frames that text is set in. Margins
 * that leave no room are shrunk first, and a page with vertical text is then laid on its side, so
 * that columns are measured along its lines. The columns and the document grid follow from that
 * geometry. `equalColumns` can also divide a width other than that of a page.
 */
import type { Columns, FinalSection, PageGeometry } from "@orvane/core/models/word-section";
import type { RectPt } from "../text/rects.ts";
import type { SectionColumn, SectionGrid, SectionLayout } from "./section-layout.ts";
import { lyingGeometry, writingModes } from "./vertical-section.ts";

/**
 * Half an inch, used where the section or the caller gives no gap.
 */
const DEFAULT_COLUMN_GAP_PT = 36;
/** The file counts the grid's extra character width in these parts of a point. */
const CHAR_SPACE_UNITS = 4096;

export type SectionProperties = Pick<
  FinalSection,
  | "columns"
  | "textDirection"
  | "vAlign"
  | "lineNumbering"
  | "docGridType"
  | "docGridLinePitch"
  | "docGridCharSpace"
> & { readonly sectionBidi?: boolean };

export function buildSectionLayout(
  authored: PageGeometry,
  properties: SectionProperties,
): SectionLayout {
  // This comes before the page is turned, so that the turned geometry and the upright sheet start
  // from the same margins.
  const sheet = withRoomForText(authored);
  const { columns, textDirection = "lrTb", vAlign = "top", lineNumbering } = properties;
  // Undefined for a direction without a writing mode, whose geometry then stays as it is. The
  // default direction must have none: the upright sheet below is built with empty properties, and
  // the call would otherwise repeat without end.
  const writingMode = writingModes.get(textDirection);
  const geometry = writingMode ? lyingGeometry(sheet, writingMode) : sheet;
  return {
    geometry,
    ...(writingMode && { vertical: { writingMode, sheet: buildSectionLayout(sheet, {}) } }),
    columns: columnFrames(geometry, columns),
    columnSeparator: columns?.sep === true,
    grid: sectionGrid(properties),
    textDirection,
    sectionBidi: properties.sectionBidi ?? false,
    verticalAlignment: vAlign,
    lineNumbering,
  };
}

/** Margins that meet, or overlap, leave half of the page to the text. */
function withRoomForText(sheet: PageGeometry): PageGeometry {
  const { pageWidth, pageHeight, marginLeft, marginRight, marginTop, marginBottom } = sheet;
  // The factor brings both margins together to half of the page. On a page 200 pt wide with
  // margins of 150 pt each it is 200 / 2 / 300 = 1/3: they become 50 pt each and leave 100 pt.
  const partOf = (marginsPt: number, pagePt: number) =>
    marginsPt < pagePt ? 1 : pagePt / 2 / marginsPt;
  const across = partOf(marginLeft + marginRight, pageWidth);
  // Vertical margins may be negative, so their sizes are added without the sign. The scaled
  // margins keep it.
  const down = partOf(Math.abs(marginTop) + Math.abs(marginBottom), pageHeight);
  if (across === 1 && down === 1) return sheet;
  return {
    ...sheet,
    marginLeft: marginLeft * across,
    marginRight: marginRight * across,
    marginTop: marginTop * down,
    marginBottom: marginBottom * down,
  };
}

function columnFrames(
  { pageWidth, marginLeft, marginRight }: PageGeometry,
  { count = 1, spacePt = DEFAULT_COLUMN_GAP_PT, equalWidth, cols = [] }: Columns = {},
): readonly SectionColumn[] {
  const textPt = Math.max(1, pageWidth - marginLeft - marginRight);
  // Widths of their own count only if equal widths are switched off expressly and there are
  // columns to read. They are taken as given, even if their sum is not the width of the text.
  if (equalWidth === false && cols.length > 0) {
    let xPt = marginLeft;
    return cols.map(({ widthPt, spacePt: gapPt = 0 }) => {
      const column = { xPt, wPt: widthPt };
      xPt += widthPt + gapPt;
      return column;
    });
  }
  const text = { xPt: marginLeft, widthPt: textPt };
  // A count of 2.7 gives two columns, and one of 0 gives a single column.
  return equalColumns(text, Math.max(1, Math.floor(count)), spacePt);
}

export function equalColumns(
  { xPt, widthPt }: Pick<RectPt, "xPt" | "widthPt">,
  count: number,
  gapPt = DEFAULT_COLUMN_GAP_PT,
): readonly SectionColumn[] {
  // Two columns in 400 pt with a gap of 36 pt are (400 - 36) / 2 = 182 pt wide, and the second
  // begins 218 pt after the first. Gaps that use up the width leave columns of 1 pt, never of zero
  // or less.
  const wPt = Math.max(1, (widthPt - gapPt * (count - 1)) / count);
  return Array.from({ length: count }, (_, at) => ({ xPt: xPt + at * (wPt + gapPt), wPt }));
}

function sectionGrid(properties: SectionProperties): SectionGrid {
  const { docGridType, docGridLinePitch: linePitchPt, docGridCharSpace } = properties;
  // A grid of the default type counts as none. An extra width of 2048 units is 2048 / 4096 = 0.5
  // pt, and the key is missing if the document gives none.
  return {
    kind: !docGridType || docGridType === "default" ? "none" : docGridType,
    linePitchPt,
    ...(docGridCharSpace !== undefined && { charSpacePt: docGridCharSpace / CHAR_SPACE_UNITS }),
  };
}
