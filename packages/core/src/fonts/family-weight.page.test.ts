/*
 * Checks the weight read from a family's name, and the weight drawn where that family is not
 * installed: 400, or 700 for bold, raised to the name's weight if that is at least 600.
 */
import { expect, test } from "vitest";
import { drawnWeight, fontWeightFromName } from "./family-weight.ts";

test.each([
  ["Segoe UI Semibold", 600],
  ["Arial Black", 900],
  ["Source Sans Extra-Light", 200],
  ["Arial-BoldItalicMT", 700],
  ["Franklin Gothic Demi Cond", 600],
  ["HelveticaNeue-CondensedBold", 700],
  ["MyriadPro-BoldCond", 700],
  ["Boldini", undefined],
])("%s has the weight %s", (family, weight) => {
  expect(fontWeightFromName(family)).toBe(weight);
});

test("the stand-in of a missing family is as heavy as its name", () => {
  const weights = (family: string) => [false, true].map((isBold) => drawnWeight(family, isBold));
  expect(weights("Unheard Black")).toEqual([900, 900]);
  expect(weights("Unheard Semibold")).toEqual([600, 700]);
  // Light gives 300, which is below 600 and so changes nothing.
  expect(weights("Unheard Light")).toEqual([400, 700]);
  expect(weights("Haettenschweiler")).toEqual([700, 700]);
  // The ending UB counts as heavy, the M below does not.
  expect(weights("HGP創英角ｺﾞｼｯｸUB")).toEqual([700, 700]);
  expect(weights("HGPｺﾞｼｯｸM")).toEqual([400, 700]);
  expect(weights("方正大黑简体")).toEqual([700, 700]);
});
