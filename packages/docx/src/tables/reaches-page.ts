import { getOrMake } from "@orvane/core/get-or-make";
import type { Block } from "@orvane/core/models/word-document";
import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { Table } from "@orvane/core/models/word-tables";
import type { Run } from "@orvane/core/models/word-text";

const known = new WeakMap<object, boolean>();

/** Something in its cells may ask for a place on the page: the cells hang on where that is. */
export function reachesPage(table: Table): boolean {
  return getOrMake(known, table, () =>
    table.rows.some(({ cells }) => cells.some(({ content }) => content.some(mayStandOnPage))),
  );
}

/** The same for the text of a shape. */
export function storyReachesPage(blocks: readonly Block[]): boolean {
  return getOrMake(known, blocks, () => blocks.some(mayStandOnPage));
}

/** Text of the cell flows around something that stands in its middle or at its foot. */
export function hangsOnHeight(blocks: readonly Block[]): boolean {
  const hangs = (run: Run) => {
    const anchor = "__anchorAcquisition" in run ? run.__anchorAcquisition : undefined;
    if (!anchor?.behavior.layoutInCell) return false;
    const { vertical, wrap } = anchor;
    const { choice, relativeFrom } = vertical;
    const isAtTop = choice.kind === "offset" || (choice.kind === "align" && choice.value === "top");
    return wrap.kind !== "none" && !isAtTop && !textFrames.has(relativeFrom);
  };
  return blocks.some((block) => block.type === "paragraph" && block.runs.some(hangs));
}

function mayStandOnPage(block: Block): boolean {
  if (block.type === "table") return block.tblpPr !== undefined || reachesPage(block);
  return block.type === "paragraph" && (!!block.framePr || block.runs.some(hangsOnPage));
}

function hangsOnPage(run: Run): boolean {
  const anchor = "__anchorAcquisition" in run ? run.__anchorAcquisition : undefined;
  if (anchor && !standsInText(anchor)) return true;
  return run.type === "shape" && !!run.textBoxContent && storyReachesPage(run.textBoxContent);
}

const textFrames: ReadonlySet<string | null> = new Set(["character", "line", "paragraph"]);

function standsInText({ horizontal, vertical, simplePosition }: AnchorAcquisition): boolean {
  const isOwn = [horizontal, vertical].every(({ relativeFrom }) => textFrames.has(relativeFrom));
  return isOwn && !simplePosition.enabled;
}
