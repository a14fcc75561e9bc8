// Objects of a header or footer may reach into the text, which then flows around them: that
// is how letters get a sidebar on every page.

import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { ShapeFloat } from "../tables/float-registry.ts";
import type { Point } from "../text/placement-records.ts";
import type { PageBands } from "./page-bands.ts";
import type { PlacedStory } from "./page-draft.ts";

export function bandFloats(bands: PageBands): readonly ShapeFloat[] {
  const { header, footer, contentTopPt, contentBottomPt } = bands;
  return [header, footer].flatMap(exclusionsOf).flatMap((exclusion): ShapeFloat[] => {
    const { id, bounds } = exclusion;
    const isInText = bounds.yPt < contentBottomPt && bounds.yPt + bounds.heightPt > contentTopPt;
    if (!isInText) return [];
    return [{ kind: "shape", occurrenceId: id, bounds, exclusionBounds: bounds, exclusion }];
  });
}

/** On the page. Paragraphs also name those that stand beside them. */
function exclusionsOf(placed: PlacedStory | undefined): readonly WrapExclusion[] {
  if (!placed) return [];
  const { story, origin } = placed;
  const found = new Map<string, WrapExclusion>();
  for (const block of story.blocks)
    if (block.kind === "paragraph") for (const one of block.exclusions) found.set(one.id, one);
  const onPage = <P extends Point>(at: P): P => ({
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
