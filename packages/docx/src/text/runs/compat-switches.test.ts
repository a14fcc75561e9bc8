/*
 * Checks what deriveCompatSwitches makes of known, unknown and absent modes, and how two flags
 * change the three-way rule for spaces.
 */
import { expect, test } from "vitest";
import { defaultCompatSwitches, deriveCompatSwitches } from "./compat-switches.ts";

test("a mode that no word processor writes turns on only what a range of modes shares", () => {
  // 13 is below 15 but isn't 11, 12 or 14, so rules for a range apply and rules for named modes
  // don't.
  const between = deriveCompatSwitches({ compatibilityMode: 13 });
  expect(between).toMatchObject({
    compressedSpaceLineFitMode: true,
    numberedWindowFrame: false,
    cjkClosingMarkHangProfile: "unmeasured",
  });
  const later = deriveCompatSwitches({ compatibilityMode: 16 });
  // Switches with text values drop out here. The names follow the order of the derived record.
  const on = Object.entries(later).filter(([, value]) => value === true);
  expect(on.map(([name]) => name)).toEqual([
    "lineEndJustificationBeforeMode15",
    "preservePre15AnchorLine",
  ]);
});

// Mode 14 gives "always" even with OpenType features, while 12 doesn't.
test.each([
  [undefined, {}, "without-explicit-kerning"],
  [undefined, { lineWrapLikeWord6: true }, "never"],
  [12, {}, "always"],
  [12, { enableOpenTypeFeatures: true }, "never"],
  [14, { enableOpenTypeFeatures: true }, "always"],
  [15, { enableOpenTypeFeatures: true }, "never"],
])("in mode %s with %o spaces keep their least width %s", (compatibilityMode, flags, floor) => {
  const switches = deriveCompatSwitches({ compatibilityMode, ...flags });
  expect(switches.latinInterwordXavgFloor).toBe(floor);
});

test("settings without a mode are those of a document without settings", () => {
  // The tab stop plays no part in deriving switches.
  expect(deriveCompatSwitches({ defaultTabStop: 36 })).toEqual(defaultCompatSwitches);
});
