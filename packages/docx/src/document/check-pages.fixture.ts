// What must hold for the pages of any document, whatever it contains.

import { transformPoint } from "@orvane/core/canvas/affine";
import { lineEndPt } from "../flow/fit-lines.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { BlockNode, ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";

/** Narrower columns hold no whole letter. */
const LEAST_WIDTH_PT = 12;

/**
 * One unbroken piece of a line, in the coordinates of its page. The key names the paragraph it
 * comes from.
 */
interface LineBox {
  readonly key: string;
  readonly text: string;
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** What is wrong with them, in words. */
export function faultsOf(pages: readonly LaidOutPage[], words: readonly string[]): string[] {
  // A paragraph's text is joined over all its lines and pages, so a word broken between two of
  // them still counts as one.
  const texts = new Map<string, string>();
  const faults: string[] = [];
  for (const page of pages) {
    const boxes = page.roots.flatMap(({ node, pointToPage }) =>
      paragraphsOf(node).flatMap((paragraph) => {
        const { story, storyInstance, path } = paragraph.source;
        const key = `${story}:${storyInstance}:${path.join(".")}`;
        return paragraph.lines.flatMap((line): LineBox[] => {
          texts.set(key, (texts.get(key) ?? "") + textOf(line.placements));
          // The text is already noted by now: words in such a column count as shown, and only
          // their boxes go unchecked.
          if (paragraph.flowBounds.widthPt < LEAST_WIDTH_PT) return [];
          const { xPt, yPt } = line.bounds;
          // Only the corner is transformed, and widths and heights are added to it unchanged. That
          // fits placements that merely move a block.
          const from = transformPoint(pointToPage, { x: xPt, y: yPt });
          return piecesOf(line).map(({ text, left, right }) => ({
            key,
            text,
            top: from.y,
            bottom: from.y + lineEndPt(line) - yPt,
            left: from.x + left - xPt,
            right: from.x + right - xPt,
          }));
        });
      }),
    );
    faults.push(...crowded(page, boxes));
  }
  // Each word has to end with a semicolon and hold no spaces: "a1;b2;" gives "a1;" and "b2;". The
  // words passed in need their semicolon too, or they count as lost.
  const shown = [...texts.values()].flatMap((text) => text.match(/[^;]+;/g) ?? []);
  const counts = new Map<string, number>();
  for (const word of shown) counts.set(word, (counts.get(word) ?? 0) + 1);
  const lost = words.filter((word) => !counts.has(word));
  const doubled = words.filter((word) => (counts.get(word) ?? 0) > 1);
  // These go in front of the faults of single pages, and name four words at most.
  if (lost.length > 0) faults.unshift(`${lost.length} lost: ${lost.slice(0, 4)}`);
  if (doubled.length > 0) faults.unshift(`${doubled.length} doubled: ${doubled.slice(0, 4)}`);
  return faults;
}

type Placements = RetainedLine["placements"];

/**
 * Numbers of notes would get into the words around them, and spaces may fall away at line ends, so
 * neither is kept.
 */
function textOf(placements: Placements): string {
  const texts = placements.map((item) =>
    item.kind === "text" && !item.noteReference ? item.text : "",
  );
  return texts.join("").replaceAll(" ", "");
}

/** A line goes on behind what stands in its way. */
function piecesOf({ placements }: RetainedLine) {
  const pieces: { text: string; left: number; right: number }[] = [];
  for (const item of placements) {
    const { xPt: left, widthPt } = item.bounds;
    const text = textOf([item]);
    // An item without text does not end a piece by itself. Only the gap it leaves can, if it is
    // wider than a space: behind a piece that ends at 100, text at 104 joins it, and text at 110
    // begins another.
    if (widthPt <= 0 || text === "") continue;
    const last = pieces.at(-1);
    if (!last || Math.abs(left - last.right) > spacePt)
      pieces.push({ text, left, right: left + widthPt });
    else Object.assign(last, { text: last.text + text, right: left + widthPt });
  }
  return pieces;
}

function paragraphsOf(node: BlockNode): readonly ParagraphNode[] {
  if (node.kind === "paragraph") return [node];
  // Header rows repeated on later pages would make their words look doubled, so only the first
  // showing counts. Cells may hold tables again, hence the recursion.
  return node.rows.flatMap(({ repeatedHeader, cells }) =>
    repeatedHeader
      ? []
      : cells.flatMap(({ blocks }) => blocks.flatMap(({ layout }) => paragraphsOf(layout))),
  );
}

function crowded({ pageIndex, heightPt }: LaidOutPage, boxes: readonly LineBox[]): string[] {
  const faults: string[] = [];
  for (const [at, box] of boxes.entries()) {
    if (box.bottom > heightPt + 1)
      faults.push(`page ${pageIndex}: "${box.text}" leaves the page (${box.key})`);
    // Looking only at later boxes reports a pair once. Of several boxes on this one, just the
    // first is named.
    const over = boxes.find((other, index) => index > at && overlap(box, other));
    if (over)
      faults.push(
        `page ${pageIndex}: "${over.text}" (${over.key}) on "${box.text}" (${box.key}) at ${over.top.toFixed(1)}/${box.top.toFixed(1)}`,
      );
  }
  // One misplaced block can cause a great many faults, so three a page have to do.
  return faults.slice(0, 3);
}

const slackPt = 1;
/** Lines end with a space that nobody sees. */
const spacePt = 6;

/**
 * Both directions must overlap by more than their slack. A box from 0 to 50 and one from 45 to 90
 * only share the unseen space, as 45 is not below 44; one that begins at 40 does collide.
 */
function overlap(one: LineBox, other: LineBox): boolean {
  return (
    one.left < other.right - spacePt &&
    other.left < one.right - spacePt &&
    one.top < other.bottom - slackPt &&
    other.top < one.bottom - slackPt
  );
}
