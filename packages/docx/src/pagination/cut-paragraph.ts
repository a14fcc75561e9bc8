// How many lines of a paragraph stand in a column of the page: as many as fit with the
// footnotes they refer to. Lines that may not be parted are admitted together, so that their
// notes begin below the last of them.

import { fitLines, fits, type LineRules, lineEndPt, wholeLineEndPt } from "../flow/fit-lines.ts";
import type { FlowRoom } from "../flow/flow-cursor.ts";
import { noteIdsOfLines } from "../footnotes/note-references.ts";
import type { LayoutSession, ParagraphMeasurement } from "../layout/layout-session.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { NoteArea, PageDraft } from "./page-draft.ts";
import { columnBottomPt, regionOf } from "./page-regions.ts";
import { notesFitFreshPage, planNotes, unplacedNotes } from "./plan-footnotes.ts";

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
  const { mustTake } = rules;
  const together = admitLines(session, page, layout, { ...rules, mustTake: false });
  if (together.lineCount > 0) return together;
  const hasBetterPlace = !mustTake && fitsFreshPage(session, page, layout, rules);
  if (hasBetterPlace) return together;
  const apart = admitLines(session, page, layout, { ...rules, mustTake: true });
  const [first] = layout.lines;
  if (apart.lineCount > 0 || !mustTake || !first) return apart;
  // A line that stands here whatever its height leaves its notes to the next page, if need be.
  const ids = unplacedNotes(page, noteIdsOfLines(layout, [first]));
  const notes = ids.length > 0 && planNotes(session, page, ids, lineEndPt(first), { mayOwe: true });
  return { lineCount: 1, ...(notes && { notes }) };
}

function admitLines(
  session: LayoutSession,
  page: PageDraft,
  layout: ParagraphNode,
  rules: CutRules,
): ParagraphCut {
  const { lines } = layout;
  const most = Math.min(rules.mostLines, lines.length);
  let cut: ParagraphCut = { lineCount: 0 };
  let bottomPt = columnBottomPt(page);
  const seen = new Set<string>();
  for (let end = 1; end <= most; end += 1) {
    const line = lines[end - 1]!;
    // Nothing hangs over footnotes.
    const wholePt = wholeLineEndPt(line);
    const isAboveNotes = bottomPt < regionOf(page).bottomPt;
    if (!fits(isAboveNotes ? wholePt : lineEndPt(line), bottomPt)) break;
    if (fitLines(layout, end, rules, rules) !== end) continue;
    const ids = noteIdsOfLines(layout, lines.slice(cut.lineCount, end));
    const added = unplacedNotes(page, ids).filter((id) => !seen.has(id));
    if (added.length > 0) {
      const planned = cut.notes && { planned: cut.notes };
      const notes = planNotes(session, page, added, wholePt, planned);
      const areaBottomPt = notes ? columnBottomPt(page, notes) : bottomPt;
      if (!notes || !fits(wholePt, areaBottomPt)) break;
      for (const id of added) seen.add(id);
      bottomPt = areaBottomPt;
      cut = { lineCount: end, notes };
    } else cut = { ...cut, lineCount: end };
  }
  return cut;
}

/** Whether the first lines that may not be parted have room anywhere, with all of their notes. */
function fitsFreshPage(
  session: LayoutSession,
  page: PageDraft,
  layout: ParagraphNode,
  rules: CutRules,
): boolean {
  const { lines, flowBounds } = layout;
  const end = lines.findIndex((_, at) => fitLines(layout, at + 1, rules, rules) === at + 1);
  const last = lines[end];
  if (!last) return true;
  const ids = unplacedNotes(page, noteIdsOfLines(layout, lines.slice(0, end + 1)));
  const textPt = lineEndPt(last) - flowBounds.yPt;
  return ids.length === 0 || notesFitFreshPage(session, page, ids, textPt);
}
