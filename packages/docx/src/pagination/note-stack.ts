// The footnotes of a page stand at its foot, those of later regions below those of earlier
// ones. Text and notes grow towards each other, and neither may cover the other.

import type { FloatRegistryEntry } from "../anchors/float-registry.ts";
import type { SectionColumn } from "../prepare/section-layout.ts";
import type { NoteArea, PageDraft } from "./page-draft.ts";

type Span = Pick<SectionColumn, "xPt" | "wPt">;

/** The top of each area; one that is planned replaces the area of the same place. */
function noteTops(page: PageDraft, planned?: NoteArea): Map<NoteArea, number> {
  const tops = new Map<NoteArea, number>();
  const areas = withPlanned(page, planned);
  let bottomPt = page.contentBottomPt;
  for (let index = page.regions.length - 1; index >= 0; index -= 1) {
    const own = areas.filter(({ regionIndex }) => regionIndex === index);
    for (const area of own) tops.set(area, bottomPt - area.heightPt);
    bottomPt -= Math.max(0, ...own.map(({ heightPt }) => heightPt));
  }
  return tops;
}

/** Notes beneath the text rise until they meet it, those below each other together. */
export function risenNoteTops(page: PageDraft): ReadonlyMap<NoteArea, number> {
  const tops = noteTops(page);
  const ends = [...textEnds(page), ...floatEndsAbove(page)];
  const gapPt = (area: NoteArea): number => {
    if (area.position !== "beneathText") return 0;
    return (tops.get(area) ?? 0) - lowestEndPt(ends, area.columns, page.contentTopPt);
  };
  return new Map(
    [...tops].map(([area, topPt]) => {
      const stack = page.noteAreas.filter(({ columns }) => meet(columns, area.columns));
      return [area, topPt - Math.max(0, Math.min(...stack.map(gapPt)))];
    }),
  );
}

function meet(some: readonly Span[], others: readonly Span[]): boolean {
  return some.some((one) => others.some((other) => overlap(one, other)));
}

function withPlanned({ noteAreas }: PageDraft, planned: NoteArea | undefined) {
  if (!planned) return noteAreas;
  return [...noteAreas.filter((area) => !isSamePlace(area, planned)), planned];
}

export function isSamePlace(
  one: Pick<NoteArea, "regionIndex" | "columns">,
  other: Pick<NoteArea, "regionIndex" | "columns">,
): boolean {
  return one.regionIndex === other.regionIndex && one.columns[0]?.xPt === other.columns[0]?.xPt;
}

/** The highest of the notes that the column's text would run into. */
export function notesTopAbove(page: PageDraft, column: Span, planned?: NoteArea): number {
  let topPt = page.contentBottomPt;
  if (page.noteAreas.length === 0 && !planned) return topPt;
  for (const [{ columns, heightPt }, areaTopPt] of noteTops(page, planned)) {
    if (heightPt > 0 && meet(columns, [column])) topPt = Math.min(topPt, areaTopPt);
  }
  return topPt;
}

/** The limit for what may stand in the margin, but not on notes. */
export function notesLimitPt(page: PageDraft): number {
  return Math.min(
    ...[...noteTops(page)].flatMap(([{ heightPt }, topPt]) => (heightPt > 0 ? topPt : [])),
    Number.POSITIVE_INFINITY,
  );
}

export interface NoteRoom {
  /** How high the area may become before it, or an area that it lifts, meets text. */
  readonly roomPt: number;
  /** The same, if the current column's text were alone. */
  readonly alonePt: number;
}

/** The current column's text, which is still being fitted, would end at the given height. */
export function noteRoom(
  page: PageDraft,
  { regionIndex, columns }: Pick<NoteArea, "regionIndex" | "columns">,
  textEndPt: number,
): NoteRoom {
  const others = page.noteAreas.filter((area) => area.regionIndex !== regionIndex);
  const heights = new Map<number, number>();
  for (const area of others)
    heights.set(area.regionIndex, Math.max(heights.get(area.regionIndex) ?? 0, area.heightPt));
  const othersPt = [...heights.values()].reduce((sum, height) => sum + height, 0);
  const spans = [...columns, ...others.flatMap((area) => area.columns)];
  const region = page.regions.at(-1);
  const ownPt = Math.max(textEndPt, region?.endsPt[region.columnIndex] ?? 0);
  const lowestPt = lowestEndPt([...textEnds(page), ...floatEndsAbove(page)], spans, ownPt);
  const bottomPt = page.contentBottomPt - othersPt;
  return { roomPt: bottomPt - lowestPt, alonePt: bottomPt - ownPt };
}

type SpanEnd = Span & { readonly endPt: number };

function textEnds({ regions }: PageDraft): readonly SpanEnd[] {
  return regions.flatMap(({ columns, endsPt, topPt }) =>
    columns.map((column, index): SpanEnd => ({ ...column, endPt: endsPt[index] ?? topPt })),
  );
}

function lowestEndPt(ends: readonly SpanEnd[], spans: readonly Span[], startPt: number): number {
  return ends.reduce(
    (lowestPt, end) => (meet(spans, [end]) ? Math.max(lowestPt, end.endPt) : lowestPt),
    startPt,
  );
}

/** The place lies below all floats that reach further down than the column's text. */
export function clearOfFloatsPt(page: PageDraft, column: Span, fromPt: number): number {
  return lowestEndPt(floatEnds(page), [column], fromPt);
}

function floatEnds({ scene }: PageDraft): readonly (SpanEnd & { readonly topPt: number })[] {
  return scene.floats.filter(standsInText).map(({ bounds }) => {
    const { xPt, yPt, widthPt: wPt, heightPt } = bounds;
    return { xPt, wPt, topPt: yPt, endPt: yPt + heightPt };
  });
}

/** Notes make room for those that begin in the text, not for what stands in the margin. */
function floatEndsAbove(page: PageDraft): readonly SpanEnd[] {
  return floatEnds(page).filter(({ topPt }) => topPt < page.contentBottomPt);
}

export function standsInText(float: FloatRegistryEntry): boolean {
  return float.kind !== "shape" || float.verticalOwnership === "host";
}

function overlap(one: Span, other: Span): boolean {
  return one.xPt < other.xPt + other.wPt - 0.01 && other.xPt < one.xPt + one.wPt - 0.01;
}
