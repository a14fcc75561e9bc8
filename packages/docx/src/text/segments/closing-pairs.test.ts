/*
 * Sets the same text with and without a registered office font. The mark "」" ends at 3 and "、"
 * follows, so it loses half of a 5 pt cell; "、" before an ideograph and the last "。" have no
 * partner and stay whole.
 */
import { expect, test } from "vitest";
import type { RegisteredFace } from "../shaping/font-routes.ts";
import { measuredBy, textRun, textSegmentsOf } from "./segments-of.fixture.ts";

const officeFace: RegisteredFace = {
  requestedFamily: "MS Mincho",
  resolvedFamily: "office-1",
  source: "local",
  resourceIdentity: "office-local:1",
  weight: 400,
  style: "normal",
};

test.each([
  [
    "a font of the office application",
    [officeFace],
    [{ end: 3, adjustmentPt: -2.5, isSettled: true }],
  ],
  ["another font", [], undefined],
])("a closing mark before another, in %s", (_name, faces, expected) => {
  const [segment] = textSegmentsOf([textRun("「東」、京。", { fontFamilyEastAsia: "MS Mincho" })], {
    ...measuredBy({ namedFamiliesDraw: () => true }, faces),
    closingPairAdvanceAdmitted: true,
  });
  expect(segment?.punctuationCompressions).toEqual(expected);
});
