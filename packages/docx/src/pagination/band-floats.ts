// Objects of a header or footer may reach into the text, which then flows around them: that
// is how letters get a sidebar on every page. What would leave no room for text lies under it.

import type { ShapeFloat } from "../anchors/float-registry.ts";
import { floatsBeyond } from "../anchors/object-floats.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { SectionLayout } from "../prepare/section-layout.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { PageBands } from "./page-bands.ts";
import type { PlacedStory } from "./page-draft.ts";

/** Lines need that much beside an object. */
const LEAST_LINE_PT = 72;
const PROBES = 16;

export function bandFloats(
  bands: PageBands,
  { geometry, vertical }: SectionLayout,
): readonly ShapeFloat[] {
  // What stands on a page has no place among lines that run down it.
  if (vertical) return [];
  const { header, footer, contentTopPt, contentBottomPt } = bands;
  const { pageWidth, marginLeft, marginRight } = geometry;
  const text: RectPt = {
    xPt: marginLeft,
    yPt: contentTopPt,
    widthPt: pageWidth - marginLeft - marginRight,
    heightPt: contentBottomPt - contentTopPt,
  };
  const inText = [header, footer].flatMap(exclusionsOf).filter(({ bounds }) => {
    const { yPt, heightPt } = bounds;
    return yPt < contentBottomPt && yPt + heightPt > contentTopPt;
  });
  if (!hasRoom(text, inText)) return [];
  return inText.map((exclusion): ShapeFloat => {
    const { id: occurrenceId, bounds } = exclusion;
    return { kind: "shape", occurrenceId, bounds, exclusionBounds: bounds, exclusion };
  });
}

/** Looks at some heights of the page: most of them must have a place for lines. */
function hasRoom(text: RectPt, exclusions: readonly WrapExclusion[]): boolean {
  if (exclusions.length === 0) return true;
  let free = 0;
  for (let probe = 0.5; probe < PROBES; probe += 1) {
    const yPt = text.yPt + (probe / PROBES) * text.heightPt;
    const beside = exclusions.filter(
      ({ bounds }) => bounds.yPt <= yPt && bounds.yPt + bounds.heightPt >= yPt,
    );
    if (widestGapPt(text, beside) >= LEAST_LINE_PT) free += 1;
  }
  return free > PROBES / 2;
}

function widestGapPt({ xPt, widthPt }: RectPt, beside: readonly WrapExclusion[]): number {
  if (beside.some(({ wrap }) => wrap === "topAndBottom")) return 0;
  let [freePt, widestPt] = [xPt, 0];
  for (const { bounds } of beside.toSorted((one, other) => one.bounds.xPt - other.bounds.xPt)) {
    widestPt = Math.max(widestPt, bounds.xPt - freePt);
    freePt = Math.max(freePt, bounds.xPt + bounds.widthPt);
  }
  return Math.max(widestPt, xPt + widthPt - freePt);
}

/** All that stands on the page counts. Paragraphs also name those that stand beside them. */
function exclusionsOf(placed: PlacedStory | undefined): readonly WrapExclusion[] {
  if (!placed) return [];
  const { story, origin } = placed;
  const found = new Map<string, WrapExclusion>();
  for (const block of story.blocks) {
    const exclusions =
      block.kind === "paragraph"
        ? block.exclusions
        : floatsBeyond(block).map(({ exclusion }) => exclusion);
    for (const one of exclusions) found.set(one.id, one);
  }
  const onPage = <P extends PointPt>(at: P): P => ({
    ...at,
    xPt: at.xPt + origin.xPt,
    yPt: at.yPt + origin.yPt,
  });
  return Array.from(found.values(), (one) => ({
    ...one,
    bounds: onPage(one.bounds),
    polygon: one.polygon.map(onPage),
  }));
}
