/*
 * Checks where an object of 100 points comes to stand along one axis, on an odd and on an even
 * page, and which problem is reported when its place can't be told. All cases share one set of
 * frames and one effect extent; only the frame's name, the choice and the parity vary.
 */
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
/**
 * The margin runs from 70 to 520 across and from 80 to 700 down, which leaves strips of different
 * widths at its sides: 70 at the left and 80 at the right.
 */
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

const valid = "valid";
const anchorWith = (position: AnchorAxis) => ({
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
  } as const,
});

// Centred in the column, the origin may lie between 70 + 4 = 74 and 270 - 100 = 170, which gives
// 122. Outside on the page's height is 800 - 40 - 100 = 660 on an odd page and 30, the header's
// distance, on an even one. The offset of 5 gives 115 and not 119, because offsets leave the
// extent out.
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
  const anchor = anchorWith({ relativeFrom, relativeFromStatus: "valid", choice });
  const placeOn = (pageParity: "odd" | "even") =>
    resolveAnchorAxis(axis, anchor, 100, { ...frames, pageParity });
  expect([placeOn("odd"), placeOn("even")]).toMatchObject([{ originPt: odd }, { originPt: even }]);
});

const atStart = { kind: "offset", valuePt: 0 } as const;

// Each row spoils one part of an axis that is otherwise good. An unknown name such as "moon" fails
// like a bad status, and NaN passes the choice but not the check of the result.
test.each<[string, Partial<AnchorAxis>]>([
  ["missing-relative-from", { relativeFrom: null, relativeFromStatus: "missing" }],
  ["invalid-relative-from", { relativeFromStatus: "invalid" }],
  ["invalid-relative-from", { relativeFrom: "moon" }],
  ["missing-axis-choice", { choice: { kind: "missing" } }],
  ["invalid-axis-choice", { choice: { kind: "invalid" } }],
  ["invalid-axis-value", { choice: { kind: "offset", valuePt: Number.NaN } }],
])("a place that can't be told is reported as %s", (code, wrong) => {
  const axis = { relativeFrom: "page", relativeFromStatus: "valid", choice: atStart } as const;
  const found = resolveAnchorAxis("vertical", anchorWith({ ...axis, ...wrong }), 100, frames);
  expect(found).toMatchObject({ problem: { code, path: expect.stringMatching(/^vertical\./) } });
});
