// Endnotes flow like the text that they follow, cut anywhere.

import type { FlowingNote } from "../blocks/body-layout-input.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import { cutNote } from "./cut-note.ts";
import type { NoteCursor } from "./flow-position.ts";
import { noteSeparator } from "./note-separators.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { canRelocate, locationOf, regionOf, roomIn } from "./page-regions.ts";

/**
 * Lays the note out in full for the width of the column, then cuts from it what the column has
 * room for. The cursor that is returned with a move says where the next call has to take up the
 * note.
 */
export function placeFlowingNote(
  session: LayoutSession,
  page: PageDraft,
  { source, isFirst }: FlowingNote,
  cursor?: NoteCursor,
): EntryResult {
  const { story: kind, storyInstance: id } = source;
  const { xPt, widthPt } = locationOf(page).availableBounds;
  const story = session.layoutStory(
    {
      source,
      blocks: session.blocksOf(source),
      containerId: `${kind}:${id}:page:${page.start.pageIndex}`,
      bounds: { xPt: 0, yPt: 0, widthPt, heightPt: page.contentBottomPt },
      note: { kind, id },
    },
    page.scene,
  );
  if (story.blocks.length === 0) return { kind: "placed" };
  const region = regionOf(page);
  // A column that opens with notes gets a separator too; the last argument tells noteSeparator
  // whether the note has begun earlier.
  const opens = isFirst || !region.columnHasContent;
  const separator = opens
    ? noteSeparator(session, page, kind, { xPt, widthPt }, cursor !== undefined)
    : { heightPt: 0, parts: [], rules: [] };
  // Where the page can't pass the note on, the cut must take something.
  const cut = cutNote(story, cursor, roomIn(page) - separator.heightPt, !canRelocate(page));
  if (!cut) {
    const moved = { kind: "moved", to: "column" } as const;
    return cursor ? { ...moved, cursor: { kind: "note", note: cursor } } : moved;
  }
  const topPt = region.cursorPt;
  // The cut part keeps its height within the whole story, so that is taken off: with the cursor at
  // 300, a separator of 10 and a part that begins at 200, the origin is 110 and the text stands at
  // 310.
  const noteTopPt = topPt + separator.heightPt - cut.part.flowBounds.yPt;
  page.endnotes.push(
    ...separator.parts.map(({ story: part, origin }) => ({
      story: part,
      origin: { ...origin, yPt: topPt + origin.yPt },
    })),
    { story: cut.part, origin: { xPt, yPt: noteTopPt } },
  );
  page.endnoteRules.push(
    ...separator.rules.map((line) => ({
      ...line,
      from: { ...line.from, yPt: line.from.yPt + topPt },
      to: { ...line.to, yPt: line.to.yPt + topPt },
    })),
  );
  region.cursorPt += separator.heightPt + cut.part.advancePt;
  region.deepestPt = Math.max(region.deepestPt, region.cursorPt);
  region.columnHasContent = true;
  if (!cut.next) return { kind: "placed" };
  return { kind: "moved", to: "column", cursor: { kind: "note", note: cut.next } };
}
