/*
 * Feeds runs to the segment builder and compares the texts that come out, in order, with objects
 * shown by their kind. The rows cover where words end, which runs flow together, and what cuts a
 * word: another font, a change of size, or numbers in right-to-left text.
 */
import { expect, test } from "vitest";
import type { ParagraphRun, ParagraphTextRun } from "../runs/paragraph-run.ts";
import { segmentsOf, textRun } from "./segments-of.fixture.ts";

const textsOf = (...parameters: Parameters<typeof segmentsOf>) =>
  segmentsOf(...parameters).map((segment) =>
    segment.kind === "text" ? segment.text : segment.kind,
  );

/**
 * Each such run claims an Arabic language, the Hebrew ones included, so the rows with "03-12" show
 * that letters decide: three pieces beside Arabic, one beside Hebrew.
 */
const rtl = (text: string, format: Partial<ParagraphTextRun> = {}) =>
  textRun(text, { rtl: true, langBidi: "ar-SA", ...format });

test.each<[string, readonly (string | ParagraphRun)[], readonly string[]]>([
  ["words keep the space behind them", ["To be,  or not"], ["To ", "be,  ", "or ", "not"]],
  ["tabs stand between words", ["a\tb\t"], ["a", "tab", "b", "tab"]],
  ["a no-break space is a letter", ["10\u00a0km away"], ["10\u00a0km ", "away"]],
  ["a dash ends a word", ["1990–2000 — ok"], ["1990–", "2000 ", "— ", "ok"]],
  ["runs that look alike are one text", ["Hel", "lo wo", "rld"], ["Hello ", "world"]],
  [
    "whatever their fonts are chosen by",
    [textRun("مراهق"), textRun("ة", { fontHint: "cs" })],
    ["مراهقة"],
  ],
  ["other runs are not", ["Hel", textRun("lo", { bold: true })], ["Hel", "lo"]],
  [
    "only line breaks stand in a line",
    ["a", { type: "break", breakType: "line" }, { type: "break", breakType: "page" }],
    ["a", "break"],
  ],
  [
    "small capitals are cut where their size changes",
    [textRun("Hello World", { smallCaps: true })],
    ["H", "ELLO ", "W", "ORLD"],
  ],
  ["Turkish capitals keep their dot", [textRun("il", { allCaps: true, lang: "tr-TR" })], ["İL"]],
  ["numbers are apart from Arabic text", [rtl("هاتف 03-12")], ["هاتف ", "03", "-", "12"]],
  [
    "but not from Hebrew text, whatever its language is said to be",
    [rtl("טלפון "), rtl("03-12", { bold: true })],
    ["טלפון ", "03-12"],
  ],
  ["another font begins a segment", ["a東京 b"], ["a", "東京", " ", "b"]],
])("%s", (_name, runs, texts) => {
  expect(textsOf(runs)).toEqual(texts);
});
