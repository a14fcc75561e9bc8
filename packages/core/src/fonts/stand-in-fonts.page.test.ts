import { expect, test } from "vitest";
import { cssString } from "./css-family.ts";
import { loadStandInFonts, standInFamilies, symbolFamily } from "./stand-in-fonts.ts";

test("a check box keeps lines no farther apart than text does", async () => {
  const box = "\u{1f78e}";
  await loadStandInFonts([{ families: [], text: box }]);
  await document.fonts.load(`16px ${cssString(symbolFamily)}`, box);
  const line = document.createElement("div");
  line.style.font = `100px ${cssString(symbolFamily)}`;
  line.textContent = box;
  document.body.append(line);
  const { height } = line.getBoundingClientRect();
  line.remove();
  // The symbol font's ascent and descent are overridden with 89.9% and 21%, so at 100px the line
  // comes to about 110.9px.
  expect(height).toBeGreaterThan(100);
  expect(height).toBeLessThan(115);
});

// Liberation Mono's 0.6 em times 0.916 gives 0.55. The machine has to lack both families, since
// faces are asked for only then, and to have the Liberation fonts from which they are made.
test.each([
  ["Consolas", "m", 0.55],
  ["Georgia", "m", 0.84],
])("a missing %s keeps its width", async (family, text, width) => {
  await loadStandInFonts([{ families: [family], text }]);
  const context = document.createElement("canvas").getContext("2d")!;
  context.font = `100px ${standInFamilies(family).map(cssString).join()}`;
  expect(context.measureText(text).width / 100).toBeCloseTo(width, 2);
});

// A name's own entry goes before the cutting of face words, so "Calibri Light" gives Carlito
// alone. The last name exceeds 100 characters and is not searched for face words.
test.each([
  ["Calibri Bold", ["Calibri", "Carlito"]],
  ["Cambria-BoldItalic", ["Cambria", "Caladea"]],
  ["Times New Roman,Bold", ["Times New Roman"]],
  ["Unheard Semi-Bold Italic", ["Unheard"]],
  ["Calibri (Body)", ["Calibri", "Carlito"]],
  ["Times New Roman (Body CS)", ["Times New Roman"]],
  ["Carlito", ["Carlito"]],
  ["Calibri Light", ["Carlito"]],
  ["Times New Roman", []],
  ["Bold", []],
  [`${" -".repeat(1e5)}x`, []],
])("%.30s is missing: %o stand in for it", (family, expected) => {
  expect(standInFamilies(family)).toEqual(expected);
});

test("narrow letters stand in for a missing family of narrow ones, unless these have serifs", () => {
  expect(standInFamilies("Unheard Condensed")[0]).toBe("Arial Narrow");
  // "Bold" is cut off first and the shorter name looked up in turn. What follows Arial Narrow
  // depends on the machine, hence the slice.
  expect(standInFamilies("Unheard Cond Bold").slice(0, 2)).toEqual([
    "Unheard Cond",
    "Arial Narrow",
  ]);
  expect(standInFamilies("ArialNarrow-Bold").slice(0, 2)).toEqual(["ArialNarrow", "Arial Narrow"]);
  expect(standInFamilies("MyriadPro-BoldCond")[0]).toBe("Arial Narrow");
  expect(standInFamilies("Univers LT Std 57 Cn")[0]).toBe("Arial Narrow");
  expect(standInFamilies("Garamond Narrow")).toEqual([]);
  expect(standInFamilies("Source Han Sans CN")).toEqual([]);
});

test("a face that is named as a family is drawn as wide as that family", async () => {
  await loadStandInFonts([{ families: ["Calibri Bold"], text: "é" }]);
  const loaded = [...document.fonts].filter(({ family }) => family.includes("Carlito"));
  expect(loaded.some(({ status }) => status === "loaded")).toBe(true);
});

test("a text fetches the faces in which it is set, and no others", async () => {
  const faces = () =>
    [...document.fonts]
      .filter(({ family, status }) => family.includes("Caladea") && status === "loaded")
      .map(({ weight, style }) => `${weight} ${style}`);
  // Even an empty text loads a face, because each wanted style starts with the letter "a".
  const upright = { text: "", italic: false };
  await loadStandInFonts([{ ...upright, families: ["Cambria Bold"], bold: false }]);
  expect(faces()).toEqual(["700 normal"]);
  await loadStandInFonts([{ ...upright, families: ["Cambria"], bold: true }]);
  expect(faces()).toEqual(["700 normal"]);
  // Without bold and italic all four styles are asked for.
  await loadStandInFonts([{ families: ["Cambria"], text: "" }]);
  expect(faces().sort()).toEqual(["400 italic", "400 normal", "700 italic", "700 normal"]);
});
