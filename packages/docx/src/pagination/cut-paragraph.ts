// How many lines of a paragraph stand in a column of the page: as many as fit with the
// footnotes they refer to.

import { fitLines, fits, type LineRules, lineEndPt } from "../flow/fit-lines.ts";
import type { FlowRoom } from "../flow/flow-cursor.ts";
import type { LayoutSession, ParagraphMeasurement } from "../layout/layout-session.ts";
import { noteIdsOfLines } from "../notes/note-references.ts";
import type { NoteArea, PageDraft } from "./page-draft.ts";
import { columnBottomPt } from "./page-regions.ts";
import { planNotes, unplacedNotes } from "./plan-notes.ts";

export interface ParagraphCut {
  /** 0: all of it belongs further on. */
  readonly lineCount: number;
  /** The column's notes, if they change. */
  readonly notes?: NoteArea;
}

export interface CutRules extends LineRules, Pick<FlowRoom, "freshHeightPt" | "mustTake"> {
  /** The others belong further on anyhow. */
  readonly mostLines: number;
}

export function cutParagraph(
  session: LayoutSession,
  page: PageDraft,
  { layout }: ParagraphMeasurement,
  rules: CutRules,
): ParagraphCut {
  const { lines } = layout;
  const areas: (NoteArea | undefined)[] = [];
  const seen = new Set<string>();
  let planned: NoteArea | undefined;
  let bottomPt = columnBottomPt(page);
  const admit = (line: (typeof lines)[number], mayOwe: boolean): boolean => {
    const endPt = lineEndPt(line);
    const added = unplacedNotes(page, noteIdsOfLines([line])).filter((id) => !seen.has(id));
    if (!mayOwe && !fits(endPt, bottomPt)) return false;
    if (added.length === 0) return true;
    const area = planNotes(session, page, added, endPt, { ...(planned && { planned }), mayOwe });
    const areaBottomPt = area ? columnBottomPt(page, area) : bottomPt;
    if (!area || !(mayOwe || fits(endPt, areaBottomPt))) return false;
    for (const id of added) seen.add(id);
    planned = area;
    bottomPt = areaBottomPt;
    return true;
  };
  for (const line of lines.slice(0, rules.mostLines)) {
    if (!admit(line, false)) break;
    areas.push(planned);
  }
  const lineCount = fitLines(layout, areas.length, rules, rules);
  const [first] = lines;
  // A line that stands here whatever its height leaves its notes to the next page, if need be.
  if (areas.length === 0 && lineCount > 0 && first && admit(first, true)) areas.push(planned);
  const notes = areas[lineCount - 1];
  return { lineCount, ...(notes && { notes }) };
}
