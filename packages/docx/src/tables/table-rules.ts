// The lines of a table. Where two cells meet, both may ask for a border: the wider one is
// drawn, and among equals the one of the cell before.

import type { Table, TableBorders } from "@orvane/core/models/word-tables";
import type { Border } from "@orvane/core/models/word-text";
import { borderLineOf, borderWidthByStyle } from "../blocks/border-lines.ts";
import type { BorderLine } from "../blocks/paragraph-node.ts";
import type { Rect } from "../text/float-records.ts";

type Side = "top" | "right" | "bottom" | "left";

export interface RuledCell {
  readonly bounds: Rect;
  readonly borders?: TableBorders | undefined;
  /** Which of its sides lie on the outside of the table, as far as it stands on this page. */
  readonly outer: Readonly<Record<Side, boolean>>;
}

/** Null says no to what the table would draw. */
export function borderOf(
  { borders: own }: Pick<RuledCell, "borders">,
  { borders: table }: Pick<Table, "borders">,
  side: Side,
  isOuter: boolean,
): Border | undefined {
  const authored = own?.[side];
  const inner = side === "top" || side === "bottom" ? "insideH" : "insideV";
  const border = authored === undefined ? table?.[isOuter ? side : inner] : authored;
  return border && border.style !== "none" && border.style !== "nil" ? border : undefined;
}

export function borderWidthPt(border: Border | undefined): number {
  return border ? borderWidthByStyle(border.style, border.width) : 0;
}

export function tableRules(table: Table, cells: readonly RuledCell[]): readonly BorderLine[] {
  const rules = new Map<string, { readonly border: Border; readonly line: BorderLine }>();
  for (const cell of cells) {
    const { xPt, yPt, widthPt, heightPt } = cell.bounds;
    const corner = (x: number, y: number) => ({ xPt: xPt + x, yPt: yPt + y });
    const sides = [
      ["top", corner(0, 0), corner(widthPt, 0)],
      ["bottom", corner(0, heightPt), corner(widthPt, heightPt)],
      ["left", corner(0, 0), corner(0, heightPt)],
      ["right", corner(widthPt, 0), corner(widthPt, heightPt)],
    ] as const;
    for (const [side, from, to] of sides) {
      const border = borderOf(cell, table, side, cell.outer[side]);
      const line = border && borderLineOf(border, from, to, side);
      if (!border || !line) continue;
      const key = [from.xPt, from.yPt, to.xPt, to.yPt].map((at) => at.toFixed(2)).join(" ");
      const known = rules.get(key);
      if (!known || borderWidthPt(border) > borderWidthPt(known.border))
        rules.set(key, { border, line });
    }
  }
  return Array.from(rules.values(), ({ line }) => line);
}
