// Documents of today keep objects above the bottom margin, if they move with their text: an
// object rises up to the line that it hangs on. Where that isn't enough, or another object stands
// there already, it takes its line along to the next page.

import type { ShapeFloat } from "../anchors/float-registry.ts";
import { fits, lineEndPt } from "../flow/fit-lines.ts";
import type { LayoutSession, ParagraphMeasurement } from "../layout/layout-session.ts";
import { anchorIds } from "../paragraph/slice-paragraph.ts";
import { lineTopPt } from "../text/placement/text-line.ts";
import { overlap, type PointPt } from "../text/rects.ts";
import type { PageDraft } from "./page-draft.ts";
import { canRelocate, regionOf } from "./page-regions.ts";

/** An object may rise so far over the foot of another one: no words stand there. */
const HARMLESS_PT = 4;

export interface OverhangingFloats {
  /** Objects that can rise, and the places that they rise to, by occurrence. */
  readonly risen: ReadonlyMap<string, PointPt>;
  /** The first line that goes on further, with its object. */
  readonly leavingLine?: number;
}

export function findOverhangingFloats(
  { input }: LayoutSession,
  page: PageDraft,
  { layout, flowRegistryDelta }: Pick<ParagraphMeasurement, "layout" | "flowRegistryDelta">,
): OverhangingFloats {
  const risen = new Map<string, PointPt>();
  const endPt = freeMarginPt(page);
  const floats = (flowRegistryDelta?.floats ?? []).filter(
    (float): float is ShapeFloat => float.kind === "shape" && float.verticalOwnership === "host",
  );
  // Where a page begins, what is higher than any page cannot stand better.
  const hasBetterPage = (heightPt: number) => canRelocate(page) || fits(heightPt, page.freshRoomPt);
  const over = floats.filter(
    ({ bounds: { yPt, heightPt } }) => !fits(yPt + heightPt, endPt) && hasBetterPage(heightPt),
  );
  if (!input.compat.hostFloatBottomMarginDeferral || over.length === 0) return { risen };
  const { lines, flowBounds } = layout;
  // Without text, the paragraph's mark is the line.
  const rows = lines.length > 0 ? lines.map(anchorIds) : [over.map((one) => one.occurrenceId)];
  const staying = page.nodes.flatMap((node) => node.floats.map(({ bounds }) => bounds));
  const along = floats.flatMap((one) => (over.includes(one) ? [] : one.bounds));
  for (const [index, ids] of rows.entries()) {
    const line = lines[index];
    const linePt = line ? lineEndPt(line) : flowBounds.yPt;
    const own = over.filter(({ occurrenceId }) => ids.includes(occurrenceId));
    if (own.some(({ bounds }) => !fits(linePt, endPt - bounds.heightPt)))
      return { risen, leavingLine: index };
    const hasBetterPlace = index > 0 || canRelocate(page);
    const leavingPt = line && index > 0 ? lineTopPt(line) : flowBounds.yPt;
    for (const { occurrenceId, bounds: low } of own) {
      const high = { ...low, yPt: endPt - low.heightPt };
      const seen = { ...high, yPt: high.yPt + HARMLESS_PT };
      // What goes along to the next page is only clear of it if all have room there.
      const hasRoom = fits(low.yPt + low.heightPt - leavingPt, page.freshRoomPt);
      const others = hasRoom ? [...staying, ...along] : staying;
      const covers = others.some((other) => overlap(other, seen) && !overlap(other, low));
      if (covers && hasBetterPlace) return { risen, leavingLine: index };
      risen.set(occurrenceId, high);
      along.push(high);
    }
  }
  return { risen };
}

/** A high footer raises the limit; notes have their own. */
function freeMarginPt(page: PageDraft): number {
  const { scene, contentBottomPt, noteAreas } = page;
  const { geometry, vertical } = scene.section;
  const marginPt = geometry.pageHeight - Math.abs(geometry.marginBottom);
  const endPt = Math.min(marginPt, contentBottomPt);
  const isFree = !vertical && noteAreas.length === 0 && fits(endPt, regionOf(page).bottomPt);
  return isFree ? endPt : Number.POSITIVE_INFINITY;
}
