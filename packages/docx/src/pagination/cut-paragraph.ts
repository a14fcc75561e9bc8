// How many lines of a paragraph stand in a column: as many as fit with the footnotes they
// refer to, less what the widow rule takes back.

import { widowRule } from "../blocks/widow-rule.ts";
import type { LayoutSession, ParagraphMeasurement } from "../layout/layout-session.ts";
import { noteIdsOfLines } from "../notes/note-references.ts";
import { fits } from "./fits.ts";
import type { NoteArea, PageDraft } from "./page-draft.ts";
import { columnBottomPt, columnNotes } from "./page-regions.ts";
import { planNotes } from "./plan-notes.ts";

export interface ParagraphCut {
  /** 0: all of it belongs further on. */
  readonly lineCount: number;
  /** The column's notes, if they change. */
  readonly notes?: NoteArea;
}

export interface CutRules {
  /** Of these, the rest belongs further on anyhow. */
  readonly mostLines?: number;
  readonly widowControl: boolean;
  readonly keepLines: boolean;
  /** There is a better place to go to. */
  readonly canRelocate: boolean;
  readonly freshRoomPt: number;
}

export function cutParagraph(
  session: LayoutSession,
  page: PageDraft,
  { layout, lineEnds }: ParagraphMeasurement,
  { mostLines, widowControl, keepLines, canRelocate, freshRoomPt }: CutRules,
): ParagraphCut {
  const { lines } = layout;
  const ownBottomPt = columnBottomPt(page);
  const wholeBottomPt = ownBottomPt + (columnNotes(page)?.heightPt ?? 0);
  const areas: (NoteArea | undefined)[] = [];
  let notes: NoteArea | undefined;
  let fitting = 0;
  const owed = new Set<string>();
  let plannedCount = 0;
  for (const line of lines.slice(0, mostLines)) {
    const endPt = lineEndPt(line);
    for (const id of noteIdsOfLines([line])) if (!page.start.placedNoteIds.has(id)) owed.add(id);
    if (owed.size > plannedCount) {
      const planned = planNotes(session, page, [...owed], wholeBottomPt - endPt);
      if (!planned) break;
      notes = planned;
      plannedCount = owed.size;
    } else if (!fits(endPt, notes ? wholeBottomPt - notes.heightPt : ownBottomPt)) break;
    areas.push(notes);
    fitting += 1;
  }
  const cutAt = (lineCount: number): ParagraphCut => {
    const area = areas[lineCount - 1];
    return { lineCount, ...(area && { notes: area }) };
  };
  if (fitting === lines.length) return cutAt(fitting);
  const first = layout.flowBounds.yPt;
  const last = lines.at(-1);
  const isShort = last !== undefined && fits(lineEndPt(last) - first, freshRoomPt);
  if (canRelocate && ((keepLines && isShort) || !lineEnds)) return { lineCount: 0 };
  if (!lineEnds) return cutAt(lines.length);
  const verdict = widowRule({
    widowControl,
    start: 0,
    end: fitting,
    total: lines.length,
    canRelocate,
  });
  if (fitting > 0 && verdict === "accept") return cutAt(fitting);
  if (fitting > 1 && verdict === "dropLastLine") return cutAt(fitting - 1);
  // Into an empty column goes at least one line, whatever the rules say.
  return canRelocate ? { lineCount: 0 } : cutAt(Math.max(1, fitting));
}

export function lineEndPt(line: ParagraphMeasurement["layout"]["lines"][number]): number {
  return line.bounds.yPt + line.advancePt - (line.gridAfterLeadingPt ?? 0);
}
