/*
 * Checks which fonts a paragraph asks for, and in which order: its defaults, its mark, its label,
 * then its runs.
 */
import { expect, test } from "vitest";
import { paragraphFontDemand } from "./font-demand.ts";

test("a paragraph asks for the fonts of its text, its label and its mark", () => {
  const demand = paragraphFontDemand({
    type: "paragraph",
    defaultFontFamily: "Calibri",
    numbering: { text: "1.", fontFamily: "Wingdings" },
    paragraphMarkFontFacts: { fontFamily: "Arial" },
    runs: [
      { type: "text", text: "plain" },
      { type: "text", text: "ÿ", smallCaps: true },
      {
        type: "text",
        text: "שלום",
        fontFamily: "Times",
        fontFamilyCs: "David",
        rtl: true,
        boldCs: true,
      },
      {
        type: "text",
        text: "漢",
        fontFamily: "Mincho",
        ruby: { text: "かん", fontSizePt: 5 },
        __typographyAcquisition: {
          ruby: { guideRuns: [{ text: "かん", fonts: { eastAsia: "Gothic" } }] },
        },
      },
    ],
  });
  // Empty texts and missing families drop out, and repeated families are named once.
  const asked = Array.from(demand, ({ text, fontFamilies, bold }) =>
    [text, ...new Set(fontFamilies), bold ? "bold" : ""].filter(Boolean).join(" "),
  );
  // Small capitals ask for both letter and capital. The Hebrew run asks twice, as only its
  // complex-script font is bold. The guide text takes Mincho where it names no font itself.
  expect(asked).toEqual([
    "Calibri",
    "Arial",
    "1. Wingdings",
    "plain Calibri",
    "ÿŸ Calibri",
    "שלום Times",
    "שלום David bold",
    "漢 Mincho",
    "かん Mincho Gothic",
  ]);
});
