import type { AnchorAxis } from "@orvane/core/models/word-drawings";
import { expect, test } from "vitest";
import type { AnchorFrames } from "../../anchors/anchor-records.ts";
import { resolveAnchorAxis } from "./anchor-axis.ts";

const rect = (xPt: number, yPt: number, widthPt: number, heightPt: number) => ({
  xPt,
  yPt,
  widthPt,
  heightPt,
});
const frames: AnchorFrames = {
  page: rect(0, 0, 600, 800),
  margin: rect(70, 80, 450, 620),
  column: rect(70, 80, 200, 620),
  paragraph: rect(70, 300, 200, 40),
  line: rect(70, 310, 200, 12),
  character: rect(110, 310, 0, 12),
  pageParity: "odd",
  pageBandDistances: { headerPt: 30, footerPt: 40 },
};
const align = (value: "left" | "center" | "right" | "bottom" | "inside" | "outside") =>
  ({ kind: "align", value }) as const;

test.each<
  [string, "horizontal" | "vertical", string, AnchorAxis["choice"], odd: number, even: number]
>([
  ["by an offset", "horizontal", "character", { kind: "offset", valuePt: 5 }, 115, 115],
  ["by a share", "vertical", "margin", { kind: "percent", fraction: 0.5 }, 390, 390],
  ["centred, its shadow included", "horizontal", "column", align("center"), 122, 122],
  ["at the far end", "vertical", "bottomMargin", align("bottom"), 700, 700],
  ["at the binding", "horizontal", "margin", align("inside"), 74, 420],
  ["in the outer margin", "horizontal", "outsideMargin", { kind: "offset", valuePt: 0 }, 520, 0],
  ["between the page's bands", "vertical", "page", align("outside"), 660, 30],
])("an object stands %s", (_name, axis, relativeFrom, choice, odd, even) => {
  const position = { relativeFrom, relativeFromStatus: "valid", choice } as const;
  const valid = "valid";
  const anchor = {
    horizontal: position,
    vertical: position,
    parentEffectExtent: {
      leftPt: 4,
      leftStatus: valid,
      rightPt: 0,
      rightStatus: valid,
      topPt: 0,
      topStatus: valid,
      bottomPt: 0,
      bottomStatus: valid,
    },
  } as const;
  const originOn = (pageParity: "odd" | "even") =>
    resolveAnchorAxis(axis, anchor, 100, { ...frames, pageParity })?.originPt;
  expect([originOn("odd"), originOn("even")]).toEqual([odd, even]);
});
