// Headings, drop caps, frames and floating tables go with the text behind them: a chain of them
// leaves its column when it fits on an empty page together with the first lines that follow, but
// not here.

import { fits, lineEndPt } from "../flow/fit-lines.ts";
import { spacesOverlapPt } from "../flow/paragraph-gap.ts";
import { noteIdsOfLines } from "../footnotes/note-references.ts";
import type { LayoutSession, ParagraphMeasurement } from "../layout/layout-session.ts";
import type { ParagraphBlockInput, TableBlockInput } from "../prepare/body-layout-input.ts";
import type { TableMeasurement } from "../tables/table-measurement.ts";
import { findOverhangingFloats } from "./overhanging-floats.ts";
import type { PageDraft } from "./page-draft.ts";
import { locationOf, regionOf, roomIn } from "./page-regions.ts";
import { planNotes, unplacedNotes } from "./plan-footnotes.ts";

/** Longer chains are no headings: what follows so many may be parted from them. */
const MOST_KEPT = 100;

type BlockMeasurement = ParagraphMeasurement | TableMeasurement;

export function keepChainFits(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
  first: BlockMeasurement,
): boolean {
  // The rest of a chain has its room together with its beginning.
  if (entryIndex < page.keptUntilIndex) return true;
  const { sequence, compat } = session.input;
  const startPt = regionOf(page).cursorPt;
  const freshPt = page.freshRoomPt;
  const notes = new Set<string>();
  /** Frames and tables reach further down than the text that begins beside them. */
  let framePt = 0;
  let extentPt = 0;
  /** One of its lines goes on further with an object that has no room. */
  let isParted = false;
  let previous: ParagraphBlockInput | undefined;
  let index = entryIndex;
  const hasRoomFor = (totalPt: number): boolean => {
    const neededPt = Math.max(framePt, totalPt);
    // Text longer than a page is cut like any other, but a frame still needs its room.
    if (!fits(neededPt, freshPt)) return !fits(framePt, freshPt) || fits(framePt, roomIn(page));
    const added = unplacedNotes(page, [...notes]);
    const hasRoom = fits(neededPt, roomIn(page)) && !isParted;
    return (
      hasRoom &&
      (added.length === 0 || planNotes(session, page, added, startPt + neededPt) !== undefined)
    );
  };
  const verdict = (totalPt: number): boolean => {
    const hasRoom = hasRoomFor(totalPt);
    if (hasRoom) page.keptUntilIndex = index;
    return hasRoom;
  };
  for (; index < sequence.length; index += 1) {
    if (index - entryIndex >= MOST_KEPT) return verdict(extentPt);
    const entry = sequence[index];
    if (entry?.kind === "consume-source") continue;
    if (entry?.kind !== "body-block") return verdict(extentPt);
    const { block } = entry;
    const isFirst = index === entryIndex;
    if (block.kind === "paragraph") {
      if (block.pageBreakBefore && !isFirst) return verdict(extentPt);
      if (previous) extentPt -= spacesOverlapPt(previous, block, compat.additiveParagraphGap);
    }
    const measurement = isFirst ? first : measure(session, page, block, startPt + extentPt);
    const { layout, blockExtentPt, flowRegistryDelta, placement } = measurement;
    if (placement) {
      framePt = Math.max(framePt, extentPt + (measurement.framePt ?? 0));
      continue;
    }
    if (block.kind === "table" || layout.kind === "table") {
      const [firstRow] = layout.kind === "table" ? layout.rows : [];
      return verdict(extentPt + (firstRow?.heightPt ?? 0));
    }
    const lead = block.keepNext ? layout.lines : leadOf(layout, block, freshPt);
    for (const id of noteIdsOfLines(layout, lead)) notes.add(id);
    const { leavingLine } = findOverhangingFloats(session, page, {
      layout,
      ...(flowRegistryDelta && { flowRegistryDelta }),
    });
    isParted ||= leavingLine !== undefined && leavingLine < Math.max(1, lead.length);
    if (!block.keepNext) {
      const last = lead.at(-1);
      return verdict(extentPt + (last ? lineEndPt(last) - layout.flowBounds.yPt : blockExtentPt));
    }
    extentPt += blockExtentPt;
    if (!fits(extentPt - block.spaceAfterPt, freshPt)) return verdict(extentPt);
    previous = block;
  }
  return verdict(extentPt);
}

function measure(
  session: LayoutSession,
  page: PageDraft,
  input: ParagraphBlockInput | TableBlockInput,
  yPt: number,
): BlockMeasurement {
  const { freshRoomPt: freshPt, scene } = page;
  const location = locationOf(page, yPt);
  if (input.kind === "paragraph")
    return session.measureParagraph(
      { input, location, depthPt: freshPt, suppressSpaceBefore: false },
      scene,
    );
  const room = { availableBlockExtentPt: freshPt, freshPageBlockExtentPt: freshPt };
  const notesTopPt = Number.POSITIVE_INFINITY;
  return session.measureTable(
    { input, location, ...room, notesTopPt, pageHasContent: true },
    scene,
  );
}

/** The lines that may not be parted from the first. */
function leadOf(
  { lines, flowBounds, continuation }: ParagraphMeasurement["layout"],
  { widowControl, keepLines }: ParagraphBlockInput,
  freshPt: number,
): ParagraphMeasurement["layout"]["lines"] {
  const last = lines.at(-1);
  const isShort = last && fits(lineEndPt(last) - flowBounds.yPt, freshPt);
  if (keepLines && isShort && !continuation.continuesOnNext) return lines;
  if (!widowControl) return lines.slice(0, 1);
  return lines.length <= 3 ? lines : lines.slice(0, 2);
}
