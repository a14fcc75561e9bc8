// Lines along single sides of a shape: pens inside its own pen, or the borders that text
// processors put around a picture.

import { entryOf } from "@orvane/core/entry-of";
import type { ShapeEdge, ShapeRun } from "@orvane/core/models/word-drawings";
import type { PictureFinder } from "../../drawing/drawing-context.ts";
import { isTrue, readPen, type VmlSource, vmlChild, vmlColor } from "../../vml/vml-look.ts";
import { attribute, child } from "../../xml/xml-element.ts";

/**
 * This order is also the order of the edges in the result.
 */
const sides = ["left", "top", "right", "bottom"] as const;

/**
 * Asks `readSide` for each side and drops those without a line. With none left the result is an
 * empty object, so spreading it into a shape adds no `edges` key.
 */
export function readVmlEdges(
  source: VmlSource,
  findPicture: PictureFinder,
): Pick<ShapeRun, "edges"> {
  const edges = sides.flatMap((side) => readSide(source, side, findPicture) ?? []);
  return edges.length > 0 ? { edges } : {};
}

/**
 * Two notations can give a side its line. A pen inside `v:stroke` that is switched on wins;
 * otherwise the `w10:border…` child of the shape decides.
 */
function readSide(
  source: VmlSource,
  side: ShapeEdge["side"],
  findPicture: PictureFinder,
): ShapeEdge | undefined {
  // The stroke may come from the type, while the borders further down are looked up on the shape
  // alone.
  const pen = child(vmlChild(source, "v:stroke"), `o:${side}`);
  if (isTrue(attribute(pen, "on"))) return { side, ...readPen(pen, findPicture) };
  const border = child(source.shape, `w10:border${side}`);
  // A missing border element reads as "none", the same as one that says so.
  const type = attribute(border, "type") ?? "none";
  if (type === "none") return undefined;
  // A width of 8 gives 1 point; missing, zero or unreadable widths count as 4, half a point. A
  // type without an entry in `borderLooks` adds neither dash nor compound and stays a plain line.
  return {
    side,
    stroke: vmlColor(attribute(source.shape, `o:border${side}color`)) ?? "000000",
    // Eighths of a point.
    strokeWidth: (Number(attribute(border, "width")) || 4) / 8,
    strokeCap: "square",
    ...entryOf(borderLooks, type),
  };
}

const borderLooks: Readonly<Record<string, Pick<ShapeEdge, "strokeDash" | "strokeCompound">>> = {
  double: { strokeCompound: "dbl" },
  triple: { strokeCompound: "tri" },
  dot: { strokeDash: "sysDot" },
  dash: { strokeDash: "dash" },
  dashedSmall: { strokeDash: "sysDash" },
  dotDash: { strokeDash: "dashDot" },
  dotDotDash: { strokeDash: "lgDashDotDot" },
};
