/*
 * Checks where text may be cut between visible characters, and how a regional format is normalised
 * or refused.
 */
import { expect, test } from "vitest";
import { resolveRegionalFormat } from "../regional-format.ts";
import { graphemeClusterOffsets } from "./sea-break.ts";

// The last text is five UTF-16 units in one cluster; cut by code points it would give 2 and 3.
test.each([
  ["", []],
  ["abc", [1, 2]],
  ["漢字", [1]],
  ["a\r\nb", [1, 3]],
  ["e\u0301x", [2]],
  ["か\u3099き", [2]],
  ["👩‍👧", []],
])("%j has characters at %j", (text, offsets) => {
  expect(graphemeClusterOffsets(text)).toEqual(offsets);
});

test("a regional format is canonical, and a wrong one is refused", () => {
  expect(resolveRegionalFormat("de-de")).toBe("de-DE");
  // What "auto" gives can differ between machines, so only the leading language subtag is matched.
  expect(resolveRegionalFormat("auto")).toMatch(/^[a-z]{2,3}\b/);
  for (const wrong of ["", "not a tag", null as unknown as string]) {
    expect(() => resolveRegionalFormat(wrong)).toThrow(
      'regionalFormat must be "auto" or a BCP 47 language tag',
    );
  }
});
