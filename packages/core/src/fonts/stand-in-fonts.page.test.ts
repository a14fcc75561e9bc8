import { expect, test } from "vitest";
import { cssFamilyName } from "./css-family.ts";
import { loadStandInFonts, symbolFamily } from "./stand-in-fonts.ts";

test("a check box keeps lines no farther apart than text does", async () => {
  const box = "\u{1f78e}";
  await loadStandInFonts([{ families: [], text: box }]);
  await document.fonts.load(`16px ${cssFamilyName(symbolFamily)}`, box);
  const line = document.createElement("div");
  line.style.font = `100px ${cssFamilyName(symbolFamily)}`;
  line.textContent = box;
  document.body.append(line);
  const { height } = line.getBoundingClientRect();
  line.remove();
  expect(height).toBeGreaterThan(100);
  expect(height).toBeLessThan(115);
});
