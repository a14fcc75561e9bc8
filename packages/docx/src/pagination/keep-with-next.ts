// A paragraph that is kept with the next one leaves its column when the chain of such
// paragraphs, and the first lines behind it, fit on an empty page but not here.

import { paragraphGap } from "../blocks/paragraph-gap.ts";
import { spacesOf } from "../blocks/paragraph-spaces.ts";
import type { LayoutSession, ParagraphMeasurement } from "../layout/layout-session.ts";
import { lineEndPt } from "./cut-paragraph.ts";
import { fits } from "./fits.ts";
import type { PageDraft } from "./page-draft.ts";
import { freshRoomPt, locationOf, roomIn } from "./page-regions.ts";

export function keepChainFits(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
  first: ParagraphMeasurement,
): boolean {
  const { sequence, compat } = session.input;
  const startPt = first.layout.flowBounds.yPt;
  const roomPt = roomIn(page);
  const freshPt = freshRoomPt(page);
  let extentPt = first.blockExtentPt;
  const head = sequence[entryIndex];
  let previous =
    head?.kind === "body-block" && head.block.kind === "paragraph" ? head.block : undefined;
  for (const entry of sequence.slice(entryIndex + 1)) {
    if (entry.kind === "consume-source") continue;
    if (entry.kind !== "body-block" || !previous) return true;
    const { block } = entry;
    if (block.kind === "table") {
      const { layout } = session.measureTable(
        {
          input: block,
          location: locationOf(page, startPt + extentPt),
          availableBlockExtentPt: freshPt,
          freshPageBlockExtentPt: freshPt,
          pageHasContent: true,
        },
        page.scene,
      );
      const total = extentPt + (layout.rows[0]?.heightPt ?? 0);
      return fits(total, roomPt) || !fits(total, freshPt);
    }
    if (block.pageBreakBefore) return true;
    const spaces = spacesOf(previous);
    extentPt -=
      spaces.spacing.afterPt +
      block.spaceBeforePt -
      paragraphGap(spaces, spacesOf(block), compat.additiveParagraphGap);
    const { layout, blockExtentPt } = session.measureParagraph(
      { input: block, location: locationOf(page, startPt + extentPt), suppressSpaceBefore: false },
      page.scene,
    );
    if (!block.keepNext) {
      const lead = leadOf(layout.lines, block.widowControl);
      const leadPt = lead ? lineEndPt(lead) - layout.flowBounds.yPt : blockExtentPt;
      return fits(extentPt + leadPt, roomPt) || !fits(extentPt + leadPt, freshPt);
    }
    extentPt += blockExtentPt;
    // Longer than a page: it is cut like any other text.
    if (!fits(extentPt - block.spaceAfterPt, freshPt)) return true;
    previous = block;
  }
  return true;
}

/** The last of the lines that may not be parted from the first. */
function leadOf(lines: ParagraphMeasurement["layout"]["lines"], widowControl: boolean) {
  if (!widowControl) return lines[0];
  return lines.length <= 3 ? lines.at(-1) : lines[1];
}
