// The lines that join comments on a unit to their cards in the margin.

import type { CommentDecoration, ConnectorOptions } from "../connector-painter.ts";
import type { CommentGeometry, CommentRect, CommentThreadGeometry } from "./comment-geometry.ts";

/**
 * Draws one SVG path from the first anchor of each thread to its card, in the coordinates of the
 * unit. When the margin scrolls, the card rectangles can be moved by calculation instead of being
 * measured again, and then drawn from.
 */
const dashes: Readonly<Record<string, string>> = { dashed: "6 4", dotted: "1 4" };
/** The distance from the top of a card to where its line ends. */
const CARD_INSET = 16;

export function buildReadOnlyCommentDecoration(
  layer: HTMLElement,
  { surfaceBounds, side, threads }: CommentDecoration,
  { route, stroke = "solid", color = "#8a8793", activeColor = "#2f50c8" }: ConnectorOptions,
): void {
  const svgNamespace = "http://www.w3.org/2000/svg";
  const svg = layer.ownerDocument.createElementNS(svgNamespace, "svg");
  const { x, y, width, height } = surfaceBounds;
  // The view box starts where the surface does, so paths use unit coordinates unchanged, even
  // negative ones in a left margin.
  svg.setAttribute("viewBox", `${x} ${y} ${width} ${height}`);
  svg.style.cssText = "display:block;width:100%;height:100%;fill:none";
  for (const { active, anchorRects, cardRect } of threads) {
    const [anchor] = anchorRects;
    // A thread without an anchor or a card has no line.
    if (!anchor || !cardRect) continue;
    const path = layer.ownerDocument.createElementNS(svgNamespace, "path");
    path.setAttribute("d", connectorPath(anchor, cardRect, side === "right", route));
    path.setAttribute("stroke", active ? activeColor : color);
    path.setAttribute("stroke-width", active ? "2" : "1");
    path.setAttribute("stroke-linecap", "round");
    // A stroke without an entry, such as "solid", stays unbroken.
    if (dashes[stroke]) path.setAttribute("stroke-dasharray", dashes[stroke]);
    svg.append(path);
  }
  layer.replaceChildren(svg);
}

function connectorPath(
  anchor: CommentRect,
  card: CommentRect,
  isRight: boolean,
  route: string | undefined,
): string {
  // For an anchor at x 100, y 50, 40 wide and 20 high, a line to the right starts at 140, 60.
  const from = { x: isRight ? anchor.x + anchor.width : anchor.x, y: anchor.y + anchor.height / 2 };
  // A card less than 32 high is met at its middle.
  const to = {
    x: isRight ? card.x : card.x + card.width,
    y: card.y + Math.min(CARD_INSET, card.height / 2),
  };
  const middle = (from.x + to.x) / 2;
  const start = `M${from.x} ${from.y}`;
  if (route === "straight") return `${start}L${to.x} ${to.y}`;
  if (route === "elbow") return `${start}H${middle}V${to.y}H${to.x}`;
  // Any other route, also none, is a curve that leaves and arrives level.
  return `${start}C${middle} ${from.y} ${middle} ${to.y} ${to.x} ${to.y}`;
}

/** Cards that are scrolled out of the margin are joined to where they went. */
export function projectReadOnlyCommentMarginScroll(
  { threads, cardClipBounds, scrollTop: measuredAt }: CommentGeometry,
  scrollTop: number,
): readonly CommentThreadGeometry[] {
  return threads.map((thread) => {
    if (!thread.cardRect || !cardClipBounds) return thread;
    const { y, height } = cardClipBounds;
    // A card measured at y 500 with scroll 0 is at 400 once the margin is scrolled to 100.
    const moved = thread.cardRect.y + measuredAt - scrollTop;
    // In a margin from 0 to 300 that 400 becomes 284, so the line, 16 further down, ends on the
    // lower edge.
    const shown = Math.min(Math.max(moved, y - CARD_INSET), y + height - CARD_INSET);
    return { ...thread, cardRect: { ...thread.cardRect, y: shown } };
  });
}
