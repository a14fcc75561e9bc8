// Sections whose lines run down the page, or up it. Their text is laid out lying, as if the
// page had been turned, and then stood up; headers, footers and tables stay as they are.

import { type Affine, identity } from "@orvane/core/canvas/affine";
import type { PageGeometry } from "@orvane/core/models/word-section";
import type { SectionLayout, SectionWritingMode } from "./section-layout.ts";

/** Those of lines that don't run across the page. */
export const writingModes: ReadonlyMap<SectionLayout["textDirection"], SectionWritingMode> =
  new Map([
    ["tbRl", "vertical-rl"],
    ["tbRlV", "vertical-rl"],
    ["tbLrV", "vertical-lr"],
    ["btLr", "sideways-lr"],
  ]);

/** The section as its page is printed. */
export function sheetOf(section: SectionLayout): SectionLayout {
  return section.vertical?.sheet ?? section;
}

/** x along the lines, y from line to line. */
export function lyingGeometry(sheet: PageGeometry, mode: SectionWritingMode): PageGeometry {
  const { pageWidth, pageHeight, marginLeft, marginRight } = sheet;
  const [top, bottom] = [Math.abs(sheet.marginTop), Math.abs(sheet.marginBottom)];
  const isUpwards = mode === "sideways-lr";
  const isFromRight = mode === "vertical-rl";
  return {
    ...sheet,
    pageWidth: pageHeight,
    pageHeight: pageWidth,
    marginLeft: isUpwards ? bottom : top,
    marginRight: isUpwards ? top : bottom,
    marginTop: isFromRight ? marginRight : marginLeft,
    marginBottom: isFromRight ? marginLeft : marginRight,
  };
}

/** What anchored objects are placed and seen by where the lines run down or up the page. */
export function standUpObjects(section: SectionLayout): Affine | undefined {
  const { vertical } = section;
  if (!vertical) return undefined;
  // Where each line is turned in its own place, the page as a whole is mirrored.
  if (vertical.writingMode === "vertical-lr") return { a: 0, b: 1, c: 1, d: 0, e: 0, f: 0 };
  return standUp(section, { yPt: 0, heightPt: 0 });
}

/**
 * This leads from the lying text to the page. Lines that follow each other from left to
 * right are not simply turned, but each turned in its place: the band tells from where to
 * where it reaches.
 */
export function standUp(
  section: SectionLayout,
  band: { readonly yPt: number; readonly heightPt: number },
): Affine {
  const { vertical } = section;
  if (!vertical) return identity;
  const { pageWidth, pageHeight } = vertical.sheet.geometry;
  switch (vertical.writingMode) {
    case "vertical-rl":
      return { a: 0, b: 1, c: -1, d: 0, e: pageWidth, f: 0 };
    case "vertical-lr":
      return { a: 0, b: 1, c: -1, d: 0, e: 2 * band.yPt + band.heightPt, f: 0 };
    case "sideways-lr":
      return { a: 0, b: -1, c: 1, d: 0, e: 0, f: pageHeight };
  }
}
