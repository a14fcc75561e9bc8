/*
 * Checks against the real atlases how names lead to shapes, through the same lookup that the
 * renderer uses, and which piece of a country counts as its mainland.
 */
import { expect, test } from "vitest";
import { atlasFor, mainlandOf, regionKey } from "./region-shapes.ts";

// "CA" and "Georgia" are countries too, but the states know all four names and win.
test.each([
  [
    ["US", "deu", "Côte d’Ivoire", "日本", "España"],
    ["United States of America", "Germany", "Côte d'Ivoire", "Japan", "Spain"],
  ],
  [
    ["CA", "Texas", "new york", "Georgia"],
    ["California", "Texas", "New York", "Georgia"],
  ],
])("finds the regions %j", (names, expected) => {
  const { shapes, placeOf } = atlasFor(names)!;
  const found = names.map((name) => shapes[placeOf.get(regionKey(name)) ?? -1]?.properties.name);
  expect(found).toEqual(expected);
});

test("knows no shape for regions of one's own", () => {
  expect(atlasFor(["North", "South", ""])).toBeUndefined();
});

test("looks at the largest piece of a country", () => {
  const { shapes, placeOf } = atlasFor(["France"])!;
  const { geometry } = mainlandOf(shapes[placeOf.get("france")!]!);
  const [longitude, latitude] = geometry.type === "Polygon" ? geometry.coordinates[0]![0]! : [];
  // French Guiana, near 53 degrees west, would fail here.
  expect(longitude).toBeGreaterThan(-6);
  expect(latitude).toBeGreaterThan(42);
});
