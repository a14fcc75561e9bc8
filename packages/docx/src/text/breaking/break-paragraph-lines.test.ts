/*
 * Pins down where lines end, mostly by the texts of the lines that brokenLines returns for 100
 * points of width and an estimate of 5 points a character. Tables of single cases come first, then
 * the cost of long texts. After them, sweeps over widths and places check that a change of format
 * or a hanging object moves no line end. The last tests look at positions, heights and widths
 * beside floats and at numbering.
 */
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { expect, test } from "vitest";
import type { FloatRecord } from "../floats/float-records.ts";
import type { BreakRequest } from "../lines/line-records.ts";
import { measuredBy, textRun } from "../segments/segments-of.fixture.ts";
import { estimatingTextMeasurer } from "../shaping/canvas-text-measurer.ts";
import { brokenLines, lineText, wrapAround } from "./break-request.fixture.ts";

/**
 * A place where a word may be cut. A "-" is expected only where a line ends at it.
 */
const hyphen = textRun("", { optionalHyphen: true });
/**
 * lineText would show an object character for a break among the segments of a line, so the
 * expected "one" also says that the break is not kept there.
 */
const lineBreak = { type: "break", breakType: "line" } as const;

// Each row gives a name, the runs, what differs from the default request, and the lines. "The
// quick brown fox" takes 19 × 5 = 95 points and its space hangs. A first indent of 50 leaves room
// for ten characters, so "aaa bbb" stays and "ccc" goes down; one of -20 gives 120 points, enough
// for the 23 characters of that row.
test.each<[string, Parameters<typeof brokenLines>[0], Partial<BreakRequest>, string[]]>([
  [
    "words go on while they fit, and spaces hang",
    "The quick brown fox jumps over",
    {},
    ["The quick brown fox ", "jumps over"],
  ],
  [
    "an indent leaves the first line less",
    "aaa bbb ccc ddd eee",
    { firstIndent: 50 },
    ["aaa bbb ", "ccc ddd eee"],
  ],
  [
    "and a hanging one more",
    "aaa bbb ccc ddd eee fff",
    { firstIndent: -20 },
    ["aaa bbb ccc ddd eee fff"],
  ],
  [
    "a word that no line holds is cut where the line ends",
    "an extraordinarilyoverlongword",
    {},
    ["an ", "extraordinarilyoverl", "ongword"],
  ],
  [
    "a word of several runs stays together",
    ["many words here un", textRun("break", { bold: true }), "able"],
    {},
    ["many words here ", "unbreakable"],
  ],
  ["a line break ends a line, and the last one opens another", ["one", lineBreak], {}, ["one", ""]],
  [
    "unbounded lines never end",
    "The quick brown fox jumps over",
    { widthPolicy: "intrinsic" },
    ["The quick brown fox jumps over"],
  ],
  [
    "a long text without spaces fills its lines as a short one does",
    "一二三四五六七八九十".repeat(60),
    { maxWidth: 500 },
    Array.from({ length: 6 }, () => "一二三四五六七八九十".repeat(10)),
  ],
  [
    "Korean words stay whole, whatever runs they lie in",
    ["오랜 토론 끝에 모든 결", textRun("정을", { bold: true }), " 봄까지 연기"],
    { maxWidth: 70 },
    ["오랜 토론 끝에 모든 ", "결정을 봄까지 연기"],
  ],
  [
    "also where a number in them keeps its distance",
    "단어 단어 단12ab 12 단어",
    { maxWidth: 55 },
    ["단어 단어 ", "단12ab 12 ", "단어"],
  ],
  [
    "and are cut where the paragraph asks for it",
    "오랜 토론 끝에 결정했다.",
    { maxWidth: 65, breaksWords: true },
    ["오랜 토론 끝에 결정했", "다."],
  ],
  [
    "a line may not begin with a closing mark",
    "一二三四五六七八九十。次の行",
    { maxWidth: 50 },
    ["一二三四五六七八九", "十。次の行"],
  ],
  [
    "nor end with an opening bracket",
    ["一二三四五六七八九「", "次の行」"],
    { maxWidth: 50 },
    ["一二三四五六七八九", "「次の行」"],
  ],
  [
    "a full stop may stand beyond the margin",
    "The quick brown foxes. Then",
    { overflowPunct: true, maxWidth: 105 },
    ["The quick brown foxes. ", "Then"],
  ],
  [
    "a word shows the last of its hyphens that fits",
    ["many extra", hyphen, "ordi", hyphen, "nary words"],
    { maxWidth: 80 },
    ["many extraordi-", "nary words"],
  ],
  [
    "and none when it fits",
    ["many extra", hyphen, "ordi", hyphen, "nary words"],
    {},
    ["many extraordinary ", "words"],
  ],
  [
    "the last part of a word goes along with what is joined to it",
    ["nobody was a well-know", textRun("n", { bold: true }), " man"],
    {},
    ["nobody was a well-", "known man"],
  ],
  [
    "signs that no line may begin with end at the margin all the same",
    "・".repeat(25),
    { maxWidth: 50 },
    ["・".repeat(10), "・".repeat(10), "・".repeat(5)],
  ],
  [
    "and so does a word of many small runs",
    Array.from({ length: 25 }, (_, at) => textRun("a", { bold: at % 2 > 0 })),
    {},
    ["a".repeat(20), "a".repeat(5)],
  ],
  [
    "words are cut anywhere where their paragraph says so",
    "The quick brown foxes jumped",
    { breaksWords: true },
    ["The quick brown foxe", "s jumped"],
  ],
  [
    "spaces hang, however many there are",
    ["one", textRun(" ".repeat(300), { bold: true }), "two"],
    {},
    [`one${" ".repeat(300)}`, "two"],
  ],
])("%s", (_name, runs, settings, expected) => {
  // Only the joined text of each line is compared; how it is divided into segments does not matter
  // here.
  expect(brokenLines(runs, settings).texts).toEqual(expected);
});

test.each([
  ["letters", "abcdefghij", {}],
  ["brackets", "(", {}],
  ["hyphens", "ab-", {}],
  ["ideographs", "漢字", {}],
  ["long vowels", "ー", {}],
  ["Thai words", "คณะกรรมการ", {}],
  ["condensed letters", "abcdefghij", { charSpacing: -0.2 }],
  ["wide letters in two small lines", "漢字", { eastAsianCombine: {}, charScale: 4 }],
])("what %s without a space cost grows with their number", (_name, text, format) => {
  // Counts the characters handed to the measurer instead of time, so that the result does not
  // depend on the machine.
  const costOf = (length: number) => {
    let measured = 0;
    const environment = measuredBy({
      measure(request) {
        measured += request.text.length;
        return estimatingTextMeasurer.measure(request);
      },
    });
    // repeat drops the fraction: "ab-" comes 1,333 times for 4,000 characters, which makes 3,999.
    const run = textRun(text.repeat(length / text.length), format);
    const { texts } = brokenLines([run], environment);
    // Makes sure that the text was really broken; a single endless line could be cheap too.
    expect(Math.max(...texts.map((line) => line.length))).toBeLessThan(30);
    return measured;
  };
  // Three times the text may cost four times as much and a fixed amount more. If 4,000 characters
  // cost 20,000, the limit is 90,000, while quadratic growth would reach 180,000.
  expect(costOf(12_000)).toBeLessThan(4 * costOf(4000) + 10_000);
});

test("a character of many signs stays whole in a long text without spaces", () => {
  // Four emoji held together by three joiners: a cut between any of them would show as a broken
  // family at a line end.
  const family = "👨‍👩‍👧‍👦";
  const { texts } = brokenLines(family.repeat(12));
  expect(texts).toEqual(Array(6).fill(family.repeat(2)));
});

test("only words that a dictionary tells apart go on in a new line with those up to the next space", () => {
  // The Thai words behind the space begin the new line together, though a line could end between
  // them. The Tibetan text in the next case is divided at the mark within it.
  expect(brokenLines("ไทย ประเทศไทยสวย", { maxWidth: 60 }).texts).toEqual(["ไทย ", "ประเทศไทยสวย"]);
  expect(brokenLines("ཡིག། བོད་སྐད་ཡིག", { maxWidth: 60 }).texts).toEqual(["ཡིག། བོད་", "སྐད་ཡིག"]);
});

test.each([
  "ภาษาไทยประเทศไทยสวยงาม",
  "ภาษาไทย (ประเทศ) abcไทย สวย",
  "ភាសាខ្មែរប្រទេស",
  "བོད་ཡིག། བོད་ཀྱི་སྐད་ཡིག་ཡིན།",
])("lines end between the same words of %s wherever it turns bold", (text) => {
  // The lines of the undivided text are the measure for each divided one, so the test relies on
  // bold text being estimated as wide as regular text.
  for (let maxWidth = 45; maxWidth < 90; maxWidth += 5) {
    const { texts } = brokenLines(text, { maxWidth });
    // Cuts only between whole characters, since a run that began with a combining mark would be
    // another text.
    for (const at of graphemeClusterOffsets(text)) {
      const runs = [text.slice(0, at), textRun(text.slice(at), { bold: true })];
      expect(brokenLines(runs, { maxWidth }).texts).toEqual(texts);
    }
  }
});

const sentence = "The quick well-known brown fox jumped over lazy dogs";
/**
 * Has commas and full stops, without which the row for hanging punctuation would test nothing.
 */
const sentences = "The quick, well-known fox. Jumped over it, lazy dogs. Ends.";

test.each<[string, string, Partial<BreakRequest>]>([
  [
    "on a grid of characters",
    sentence,
    { characterGrid: { type: "snapToChars", characterPitchPt: 10.5 } },
  ],
  ["where Latin words are cut anywhere", sentence, { breaksWords: true }],
  ["where full stops may hang", sentences, { overflowPunct: true }],
])("lines end at the same places wherever a text turns bold, %s", (_name, text, settings) => {
  // Steps of 3 points against letters of 5 let the margin fall at different places within a
  // letter.
  for (let maxWidth = 60; maxWidth < 150; maxWidth += 3) {
    const { texts } = brokenLines(text, { maxWidth, ...settings });
    // From 1 to one before the end, so that neither run is empty.
    for (let at = 1; at < text.length; at++) {
      const runs = [text.slice(0, at), textRun(text.slice(at), { bold: true })];
      expect(brokenLines(runs, { maxWidth, ...settings }).texts).toEqual(texts);
    }
  }
});

const squeezing: Partial<BreakRequest> = {
  isJustified: true,
  justifiedCompression: { admissionOnly: false, lineEndIdeographicSpaceHangs: true },
};

test.each<[string, string, Partial<BreakRequest>]>([
  ["Thai words", "ภาษาไทยประเทศไทยสวยงาม", {}],
  ["words on a grid", sentence, { characterGrid: { type: "snapToChars", characterPitchPt: 10.5 } }],
  ["words that spaces make room for", "안녕하세요 여러분, 반갑습니다. 좋은 하루", squeezing],
  ["ideographs that spaces make room for", "漢字「漢字」漢字、abc漢字。def ghi漢字漢字", squeezing],
])("an object that hangs between %s changes no line", (_name, text, settings) => {
  // Takes no room in the line. As lineText shows an object character for what is neither text nor
  // tab, equal texts also mean that none of it is left among the segments.
  const anchor = { type: "anchorHost", anchorOccurrenceId: "1" } as const;
  for (let maxWidth = 42; maxWidth < 120; maxWidth += 7) {
    const { texts } = brokenLines(text, { maxWidth, ...settings });
    for (const at of graphemeClusterOffsets(text)) {
      const runs = [text.slice(0, at), anchor, text.slice(at)];
      expect(brokenLines(runs, { maxWidth, ...settings }).texts).toEqual(texts);
    }
  }
});

test("no line from right to left begins with the space that another run begins with", () => {
  // The first run fills the 50 points exactly with ten characters. The space after it would have
  // to begin the next line, so its last word goes down and keeps the space behind it.
  const runs = ["שלום לכולם", textRun(" ועוד מילים", { bold: true })];
  const { texts } = brokenLines(runs, { baseRtl: true, maxWidth: 50 });
  expect(texts).toEqual(["שלום ", "לכולם ", "ועוד מילים"]);
});

test("a paragraph goes on from where a line of it ended", () => {
  // The long word has 24 characters, more than a line holds, so one of the boundaries lies inside
  // a word.
  const text = "The quick brownfoxjumpsoverthelazy dog and runs away";
  const { lines, texts } = brokenLines(text);
  for (const [index, line] of lines.entries()) {
    // consumedEnd of one line must serve as the start of the next without any other state. After
    // the last line nothing is left.
    const rest = brokenLines(text, { startBoundary: line.consumedEnd });
    expect(rest.texts).toEqual(texts.slice(index + 1));
  }
  // After a closing break there is no segment left, yet one empty line is still due; the boundary
  // has to carry that along.
  const ended = brokenLines(["one", lineBreak]);
  const { consumedEnd } = ended.lines[0]!;
  expect(brokenLines(["one", lineBreak], { startBoundary: consumedEnd }).texts).toEqual([""]);
});

/**
 * Text may stand on both sides. With paraX and startPageY at 0, these coordinates are also those
 * of the lines.
 */
const float = (xLeft: number, xRight: number, yTop: number, yBottom: number): FloatRecord => ({
  mode: "square",
  side: "bothSides",
  xLeft,
  xRight,
  yTop,
  yBottom,
});

test("a line goes on at the other side of a float, and both parts are as high", () => {
  // Leaves 40 points on each side. Eight characters of 5 fill the left; on the right "big" takes
  // 30 at double size, and "ccc" no longer fits.
  const wrap = wrapAround([float(40, 60, 0, 10)]);
  const runs = ["aaaa bbb ", textRun("big ccc", { fontSize: 20 })];
  const { lines } = brokenLines(runs, { wrap, maxWidth: 100 });
  expect(lines.map((line) => [lineText(line), line.xOffset, line.topY])).toEqual([
    ["aaaa bbb ", 0, 0],
    ["big ", 60, 0],
    ["ccc", 0, 20],
  ]);
  // The left part holds only small text, but takes its height from the large text on the right.
  expect(lines[0]).toMatchObject({ physicalLineIndex: 0, height: 20, ascent: 16 });
  expect(lines[1]).toMatchObject({ physicalLineIndex: 0, height: 20, ascent: 16 });
});

test("the parts of a justified line are stretched by their own gaps", () => {
  const { lines } = brokenLines("aa bb cc dd eeeee f g hhh", {
    wrap: wrapAround([float(40, 60, 0, 10)]),
    isJustified: true,
    justifiedCompression: { admissionOnly: false, lineEndIdeographicSpaceHangs: true },
  });
  expect(lines.map((line) => [lineText(line), line.gapPlan?.visibleWidthPt])).toEqual([
    ["aa bb cc ", 40],
    ["dd eeeee ", 40],
    ["f g hhh", 35],
  ]);
});

test("a word before a mark that begins no line goes along with it, and stays whole", () => {
  // The mark would end at 45 points and may not begin a line, so "bbb" goes down with it.
  expect(brokenLines("aaa bbb ー漢", { maxWidth: 40 }).texts).toEqual(["aaa ", "bbb ー漢"]);
});

test("a word too wide for the gaps beside a float waits until it is past", () => {
  // Each gap is 30 points wide, the word 16 × 5 = 80. The line therefore starts at 25, where the
  // float ends, with the full width.
  const wrap = wrapAround([float(30, 70, 0, 25)]);
  const { lines, texts } = brokenLines("incomprehensible a b", { wrap });
  expect(texts).toEqual(["incomprehensible a b"]);
  expect(lines[0]).toMatchObject({ topY: 25, xOffset: 0, availWidth: 100 });
});

test.each([
  ["takes its text along", 0, 10],
  ["stays clear of it where it ends at its edge", 12, 22],
])("a number that a float pushes in %s", (_name, labelReachPt, leadingEdgePt) => {
  // The float ends at 30 on the page, which is 10 from the paragraph's edge at 20. The reach of
  // the label is added to that: 10 + 0 and 10 + 12.
  const wrap = wrapAround([float(0, 30, 0, 15)], {
    paraX: 20,
    numberingFirstLine: {
      authoredFirstIndentPt: -20,
      labelReachPt,
      bodyIndentAt: (edge) => edge + 20,
    },
  });
  const { lines } = brokenLines("aaa bbb ccc ddd", { wrap, maxWidth: 80, firstIndent: 0 });
  const bodyIndentPt = leadingEdgePt + 20;
  expect(lines[0]!.numberingFirstLine).toMatchObject({ leadingEdgePt, bodyIndentPt });
  // Where the lines end is left open; only that no text is lost or doubled.
  expect(lines.map(lineText).join("")).toBe("aaa bbb ccc ddd");
});

test("ideographs keep their distance from a word when the next line takes one of them along", () => {
  // With 2.5 points of distance after "and", the first run is 15 + 2.5 + 15 = 32.5 wide and just
  // fits. The full stop may not begin a line, so it takes the last ideograph along, and the rest
  // must still measure 10 + 2.5.
  const runs = ["and版排版", textRun("。字", { bold: true })];
  const { lines, texts } = brokenLines(runs, { maxWidth: 32.5 });
  expect(texts).toEqual(["and版排", "版。字"]);
  expect(lines[0]?.segments.map(({ measuredWidth }) => measuredWidth)).toEqual([15, 12.5]);
});
