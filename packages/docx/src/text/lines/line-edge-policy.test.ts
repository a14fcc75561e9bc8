/*
 * Checks the rules for line ends: how a line is stretched, which marks may stand beyond the
 * margin, and what width Arabic strokes take. No line is broken or measured here; plain facts go
 * into the functions and the answers are compared. Several cases spread a change over shared base
 * facts, so a different answer comes from the changed field alone. The Arabic tests get their
 * switches from deriveCompatSwitches and so depend on that derivation too.
 */
import type { FieldBoundary } from "@orvane/core/models/word-text";
import { expect, test } from "vitest";
import { deriveCompatSwitches } from "../runs/compat-switches.ts";
import type { ParagraphRun } from "../runs/paragraph-run.ts";
import {
  isOverflowPunctuation,
  type JustificationRequest,
  justificationModeOf,
  kashidaLineFit,
  kashidaLineFitEligible,
  lineEndJustificationMode,
} from "./line-edge-policy.ts";

/**
 * Every row of the table below starts from this, so a change here moves all of them.
 */
const inner: JustificationRequest = {
  alignment: "both",
  isLastLine: false,
  endsAtHardBreak: false,
  stretchLastLine: false,
  doNotExpandShiftReturn: false,
  lineEndJustificationBeforeMode15: false,
};

test.each<[string, Partial<JustificationRequest>, boolean, ReturnType<typeof justificationModeOf>]>(
  [
    ["a line inside a justified paragraph", {}, false, "word"],
    ["the last line", { isLastLine: true }, false, undefined],
    ["a line with a manual break", {}, true, "word"],
    ["the same where the document forbids it", { doNotExpandShiftReturn: true }, true, undefined],
    [
      "a last distributed line",
      { isLastLine: true, alignment: "distribute" },
      false,
      "word-or-centre",
    ],
    ["a Thai line with a manual break", { alignment: "thaiDistribute" }, true, "character"],
  ],
)("%s", (_name, change, endsWithBreak, mode) => {
  expect(justificationModeOf({ ...inner, ...change }, endsWithBreak)).toBe(mode);
});

test("closing marks hang from left-aligned lines in old documents, not in new ones or tables", () => {
  const facts = {
    alignment: "left",
    isAdmitted: true,
    inTable: false,
    paragraphKinsokuOff: false,
    documentKinsokuEnabled: true,
    profile: "earlier",
  } as const;
  expect(lineEndJustificationMode(facts)).toBe("one");
  expect(lineEndJustificationMode({ ...facts, profile: "mode15" })).toBe("none");
  expect(lineEndJustificationMode({ ...facts, inTable: true })).toBe("none");
  // "both" is not among the unstretched alignments, so the profile that gave "none" above is not
  // consulted.
  expect(lineEndJustificationMode({ ...facts, alignment: "both", profile: "mode15" })).toBe("one");
});

// "zhtw" has no separator before its region, so it is taken as simplified Chinese, where ％ hangs;
// "zh-TW" is traditional.
test.each([
  [".", {}, true],
  ["!", {}, false],
  ["！", { eastAsiaLanguage: "zh-CN" }, true],
  ["！", { eastAsiaLanguage: "ja-JP" }, false],
  ["％", { eastAsiaLanguage: "zh-TW" }, false],
  ["％", { eastAsiaLanguage: "zhtw" }, true],
])("%s in a run of %o may stand beyond the margin: %s", (mark, language, hangs) => {
  // The slot decides only for rows without a language, which then use the Latin marks.
  const facts = { slot: "ascii", isEastAsianRun: false, ...language } as const;
  expect(isOverflowPunctuation(mark, facts)).toBe(hangs);
});

test("Arabic lines keep room for longer strokes out of their own width, once out of the column's", () => {
  const fit = (compatibilityMode: number) =>
    kashidaLineFit({
      alignment: "highKashida",
      compat: deriveCompatSwitches({ compatibilityMode }),
      baseRtl: false,
      wordWrap: true,
    });
  // On a first line of 80 pt, indented by 20 in a column of 100, this leaves 80 × 0.8 = 64. The
  // older mode below takes 0.2 of the full 100 and leaves 60.
  expect(fit(15)).toEqual({ fraction: 0.8, reserveShare: 0, rtlVisiblePrefix: false });
  expect(fit(14)).toEqual({ fraction: 1, reserveShare: 0.2, rtlVisiblePrefix: false });
});

test("an Arabic paragraph with a field in it is fitted by what is seen of its lines", () => {
  const compat = deriveCompatSwitches({ compatibilityMode: 15 });
  const facts = { alignment: "highKashida", compat, baseRtl: true, wordWrap: true } as const;
  // Only these two fields are set; the flags that would rule the run out stay undefined.
  const runs = [{ type: "text", text: "كتاب" }] as unknown as ParagraphRun[];
  const boundary = { boundary: "begin", runIndex: 0 } as FieldBoundary;
  const isEligible = (complexFieldBoundaries: FieldBoundary[]) =>
    kashidaLineFitEligible(facts, { complexFieldBoundaries }, runs, true);
  expect([isEligible([]), isEligible([boundary])]).toEqual([true, false]);
});
