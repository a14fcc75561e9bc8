/*
 * Lays out short paragraphs through a fixture and compares where texts, tabs, objects, underlines,
 * fills and frames end up on their line. Runs and settings go into retainedLinesOf; the placements
 * that come back are filtered by kind, for texts through textsOf, and read as points along the
 * line. Placements come from left to right, so joined texts show the order seen on the page, while
 * the letters within one text keep their logical order. One table calls visualOrderWithRubyGroups
 * directly and lays nothing out.
 */
import { expect, test } from "vitest";
import {
  type ParagraphSettings,
  retainedLinesOf,
} from "../../paragraph/retained/retained-lines.fixture.ts";
import { visualOrderWithRubyGroups } from "../rubies/visual-order.ts";
import type { ParagraphRun } from "../runs/paragraph-run.ts";
import { measuredBy, segmentEnvironment, textRun } from "../segments/segments-of.fixture.ts";
import { orderedItem } from "./line-pieces.ts";
import type { RetainedLine, RetainedSegment, TextPlacement } from "./placement-records.ts";

// Ten points type at half an em a character: a line of 100 points holds 20 characters.

function textsOf({ placements }: RetainedLine): TextPlacement[] {
  return placements.filter((placement) => placement.kind === "text");
}

/** What is seen, from its first to its last visible character. */
function extentOf(line: RetainedLine): [left: number, right: number] {
  // Texts of spaces alone are dropped and spaces at the end of a text trimmed, at 5 points a
  // character. Spaces at the start of a text with letters would still count as seen.
  const boxes = textsOf(line)
    .filter(({ text }) => text.trim() !== "")
    .map(({ origin, text }) => [origin.xPt, origin.xPt + text.trimEnd().length * 5] as const);
  return [Math.min(...boxes.map(([left]) => left)), Math.max(...boxes.map(([, right]) => right))];
}

const rtl = { rtl: true } as const;
const isRtl = { baseRtl: true } as const;
const words = { underline: true, underlineStyle: "words" } as const;
const hebrew = textRun("אבגד אבגד אבגד אבגד אבגד", rtl);

// The extents follow from counting characters. In "aaaa bbb cccc ddd eeeeee" the first four words
// fit, 17 characters or 85 points, which leaves 15: all on the left when aligned right, 7.5 on
// each side when centred, and spread over the three spaces when justified.
test.each<[string, (string | ParagraphRun)[], ParagraphSettings, [number, number]]>([
  ["left", ["aaaa bbbb cccc dddd eeee"], {}, [0, 95]],
  [
    "right, without the space at its end",
    ["aaaa bbb cccc ddd eeeeee"],
    { alignment: "right" },
    [15, 100],
  ],
  ["in the middle", ["aaaa bbb cccc ddd eeeeee"], { alignment: "center" }, [7.5, 92.5]],
  ["justified", ["aaaa bbb cccc ddd eeeeee"], { alignment: "both" }, [0, 100]],
  ["right-to-left", [hebrew], { context: isRtl }, [5, 100]],
  ["right-to-left, justified", [hebrew], { context: isRtl, alignment: "both" }, [0, 100]],
  [
    "left-to-right text among right-to-left",
    [textRun("אבגד", rtl), " aaaa bbbb cccccccccccc"],
    { alignment: "both" },
    [0, 100],
  ],
])("a line stands %s", (_name, runs, settings, extent) => {
  // The widths are compared loosely, since slack divided among gaps need not add up exactly.
  const [line] = retainedLinesOf(runs, { widthPt: 100, ...settings });
  const [left, right] = extentOf(line!);
  expect(left).toBeCloseTo(extent[0]);
  expect(right).toBeCloseTo(extent[1]);
});

// The first five words are 22 characters, 110 points, one more than the line has, so the spaces
// must give up a point. In the second text the fifth word is far too long; four words take 80
// points, and the spaces open by 29.
test.each([
  ["squeezed for one more word", "aaaa bbb ccc ddd eeeee ffff", "aaaa bbb ccc ddd eeeee"],
  ["stretched", "aaaa bbb ccc ddd eeeeeeeeee", "aaaa bbb ccc ddd"],
])("a line whose spaces may shrink is %s, and fills its width", (_name, text, shown) => {
  const justifiedCompression = { admissionOnly: false, lineEndIdeographicSpaceHangs: true };
  const [line] = retainedLinesOf(text, {
    widthPt: 109,
    alignment: "both",
    breaking: { justifiedCompression },
  });
  const words = textsOf(line!).map((placement) => placement.text);
  expect(words.join("").trimEnd()).toBe(shown);
  const [left, right] = extentOf(line!);
  expect(left).toBe(0);
  expect(right).toBeCloseTo(109);
});

// The first word, its space and ten letters fill the 100 points, so the full stop stands 5 beyond.
// Closing the space for it entirely would put the second word 45 points behind the first; a space
// that gives up at most a quarter leaves it at 48.75.
test.each([
  ["where spaces may shrink", { admissionOnly: false, lineEndIdeographicSpaceHangs: true }],
  ["elsewhere", undefined],
])("a full stop beyond the margin leaves the words before it apart, %s", (_name, own) => {
  const [line] = retainedLinesOf("aaaaaaaaa bbbbbbbbbb. ccc", {
    widthPt: 100,
    alignment: "both",
    breaking: { overflowPunct: true, ...(own && { justifiedCompression: own }) },
  });
  const [first, second] = textsOf(line!);
  expect(second!.text).toBe("bbbbbbbbbb. ");
  expect(second!.origin.xPt - first!.origin.xPt).toBeGreaterThan(48);
});

test.each(["漢字「漢字」漢字、漢字漢字漢字", "aa  bb cc ddddddddd"])(
  "the same gaps open in %s wherever its colour changes",
  (text) => {
    // Each letter is written with its place on the line, the text's own place plus that of the
    // cluster. Three decimals hide rounding noise, and spaces are left out. Taking own[at] relies
    // on one cluster for each character.
    const lettersOf = (...runs: ParagraphRun[]) =>
      textsOf(retainedLinesOf(runs, { widthPt: 63, alignment: "both" })[0]!)
        .flatMap(({ bounds, clusters, text: own }) =>
          clusters.map(({ offsetPt }, at) => own[at] + (bounds.xPt + offsetPt).toFixed(3)),
        )
        .filter((letter) => !letter.startsWith(" "));
    const whole = lettersOf(textRun(text));
    // The colour changes after the first character, then after the second, and so on; starting at
    // 1 and stopping before the end keeps both runs from being empty.
    for (let at = 1; at < text.length; at++) {
      const cut = [textRun(text.slice(0, at)), textRun(text.slice(at), { color: "FF0000" })];
      expect(lettersOf(...cut)).toEqual(whole);
    }
  },
);

test.each(["line-level", "word"] as const)(
  "the parts of an equation stand from left to right among other text, in the %s order",
  (model) => {
    // Only the fields that orderedItem looks at are given; it turns such a part into the text "x",
    // which runs from left to right.
    const part = { kind: "resource", resourceKind: "math" } as RetainedSegment;
    const items = [{ text: "אב ", rtl: true }, orderedItem(part), orderedItem(part)];
    // The order lists items from left to right: first the two parts, the earlier one leading, then
    // the Hebrew at the right, where the line starts. Parts that followed the line's direction
    // would give 2, 1, 0.
    expect(visualOrderWithRubyGroups(items, true, model).order).toEqual([1, 2, 0]);
  },
);

test.each([
  ["one ", "two", {}],
  ["12", "34", {}],
  ["אב ", "גד", rtl],
])("an object between %s and %s leaves them in their order from right to left", (one, two, own) => {
  const anchor = { type: "anchorHost", anchorOccurrenceId: "1" } as const;
  const placesOf = (...between: ParagraphRun[]) => {
    const runs = [textRun(one, own), ...between, textRun(two, { ...own, color: "FF0000" })];
    const [line] = retainedLinesOf(runs, { context: isRtl });
    return textsOf(line!).map(({ text, origin }) => [text, origin.xPt]);
  };
  // The line without the object serves as the expectation, so both the order and the places of the
  // two texts have to be the same.
  expect(placesOf(anchor)).toEqual(placesOf());
});

test("objects at the ends of a line from right to left stand there", () => {
  const [first, last] = ["1", "2"].map((id) => ({
    type: "anchorHost" as const,
    anchorOccurrenceId: id,
  }));
  const placesOf = (...runs: ParagraphRun[]) =>
    retainedLinesOf(runs, { context: isRtl })[0]!.placements.flatMap(({ kind, bounds }) =>
      kind === "anchor-host" ? bounds.xPt : [],
    );
  // The word is 20 points long and stands at the right of a line of 200. The first object belongs
  // at 200, where the line starts, and the last at 180, behind the word; 180 is listed first
  // because placements go from left to right. An object alone stands at the start.
  expect(placesOf(first!, textRun("word"), last!)).toEqual([180, 200]);
  expect(placesOf(first!)).toEqual([200]);
});

test("vertical lines turn ideographs upright and let Latin words lie", () => {
  const [line] = retainedLinesOf(["漢字", "abc", textRun("12", { eastAsianVert: true })], {
    environment: { verticalCJK: true },
  });
  const ops = textsOf(line!).flatMap(({ bounds, paintOps }) =>
    paintOps.map(({ text, glyphOrientation, offset }) => [
      text,
      glyphOrientation,
      bounds.xPt + offset.xPt,
    ]),
  );
  // The ideographs have cells of 5 and are placed by their middles, 2.5 and 7.5. The lying word is
  // placed by its start, 12.5, which leaves 2.5 points between it and the cell that ends at 10.
  expect(ops).toEqual([
    ["漢", "upright", 2.5],
    ["字", "upright", 7.5],
    ["abc", "sideways", 12.5],
    ["12", "upright", 32.5],
  ]);
});

test.each([
  ["along its line", "あいうえ", {}, ["あい", 5, "うえ", 5], 15],
  ["with the shorter one below", "あいう", {}, ["あい", 5, "う", 5], 15],
  ["between words", "ab cd", {}, ["ab ", 5, "cd", 5], 17.5],
  ["down the page", "あいう", { verticalCJK: true }, ["あ", 6.25, "い", 8.75, "う", 6.25], 15],
])("two small lines stand in the room of one, %s", (_name, text, environment, places, widthPt) => {
  const combined = textRun(text, { eastAsianCombine: { brackets: "round" } });
  // The line is distributed, yet the expected widths hold nothing of that stretch: the combined
  // text stays as wide as it is by itself.
  const [line] = retainedLinesOf(["あ", combined, "い"], { environment, alignment: "distribute" });
  const own = textsOf(line!).find((placement) => placement.text === text)!;
  // Half height tells the letters of the two small lines from the brackets around them.
  const small = own.paintOps.filter(({ scaleY }) => scaleY === 0.5);
  expect(small.flatMap(({ text, offset }) => [text, offset.xPt])).toEqual(places);
  // Heights grow downwards, so the first small line has the lesser one; the two must lie more than
  // 4 points apart.
  expect(small[0]!.offset.yPt).toBeLessThan(small.at(-1)!.offset.yPt - 4);
  expect(own.bounds.widthPt).toBe(widthPt);
});

// The columns are the style, its thickness as a multiple of a single line's, its dashes as
// multiples of its own thickness, and the number of lines. For dashDotHeavy the first dash is 4 *
// 2 = 8 times as long as a single line is thick.
test.each([
  ["single", 1, undefined, 1],
  ["double", 1, undefined, 2],
  ["thick", 2, undefined, 1],
  ["dash", 1, [4, 3], 1],
  ["dashDotHeavy", 2, [4, 2, 1, 2], 1],
  ["wavyDouble", 1, undefined, 2],
])("an underline of the style %s", (underlineStyle, width, dashes, count) => {
  const decorationsOf = (style: string) => {
    const run = textRun("text", { underline: true, underlineStyle: style });
    return textsOf(retainedLinesOf([run])[0]!)[0]!.decorations;
  };
  const plainPt = decorationsOf("single")[0]!.widthPt;
  const lines = decorationsOf(underlineStyle);
  expect(lines).toHaveLength(count);
  expect(lines[0]!.widthPt).toBeCloseTo(width * plainPt);
  // For styles without dashes the optional call gives undefined, so those lines must carry no
  // pattern at all.
  expect(lines[0]!.dashPatternPt).toEqual(dashes?.map((share) => share * width * plainPt));
});

test("the underline of a tab goes on that of its text, in vertical lines, too", () => {
  const [line] = retainedLinesOf([textRun("a\tb", { underline: true })], {
    environment: { verticalCJK: true },
  });
  const underlines = line!.placements.flatMap((item) =>
    item.kind === "text" || item.kind === "tab" ? (item.decorations ?? []) : [],
  );
  // The letter before the tab, the tab and the letter after it must agree on one height, whatever
  // number of lines they are drawn with. The tab reaches to 36, and the last letter ends 5 points
  // further on.
  expect(new Set(underlines.map(({ from }) => from.yPt)).size).toBe(1);
  expect(underlines.at(-1)!.to.xPt).toBe(41);
});

test("digits that stand side by side in a vertical line may come from several runs", () => {
  const digits = (text: string, eastAsianVertId: string) =>
    textRun(text, { eastAsianVert: true, eastAsianVertId });
  const [line] = retainedLinesOf([digits("1", "7"), digits("2", "7"), digits("34", "8"), "月"], {
    environment: { verticalCJK: true },
  });
  // The two single digits carry the same id and become one text, though they come from two runs;
  // "34" has another id and stays by itself.
  expect(textsOf(line!).map(({ text }) => text)).toEqual(["12", "34", "月"]);
});

test("digits that stand side by side are as narrow as their vertical line asks for", () => {
  const fitting = { eastAsianVert: true, eastAsianVertCompress: true };
  const [line] = retainedLinesOf([textRun("12", fitting), "年", textRun("2026", fitting)], {
    environment: { verticalCJK: true },
  });
  const scales = textsOf(line!).map(({ paintOps, clusters }) => [
    paintOps[0]!.scaleX,
    clusters[0]!.advancePt,
  ]);
  // Each pair is the scale of a text and the advance of its first cluster. Two digits of 5 points
  // keep their size; four would take 20, and at half scale they take 10, as much as the two do.
  expect(scales).toEqual([
    [1, 5],
    [1, 5],
    [0.5, 2.5],
  ]);
});

test("strikes, grounds and borders of a text go on across its tab", () => {
  const border = { style: "single", width: 1 };
  const marked = { strikethrough: true, highlight: "FFFF00", border };
  const [line] = retainedLinesOf([
    textRun("a\tb", marked),
    textRun("\t", { background: "0000FF" }),
  ]);
  // The empty place skips the "b"; the last tab comes from the second run, which has a background
  // but no strike or border.
  const [text, tab, , plainTab] = line!.placements.flatMap((item) =>
    item.kind === "text" || item.kind === "tab" ? item : [],
  );
  expect(tab?.decorations).toMatchObject([
    { kind: "strikethrough", from: { xPt: 5 }, to: { xPt: 36 } },
  ]);
  expect(tab?.highlightFragments).toMatchObject([
    { rect: { xPt: 5, widthPt: 31 }, color: "#FFFF00" },
  ]);
  expect(plainTab?.highlightFragments).toMatchObject([{ color: "#0000FF" }]);
  // The "b" ends at 41. The upper edge of the frame starts at the "a" and reaches past that, so
  // one frame goes around the letters and the tab between them.
  expect(text?.runBorderFragments?.[0]?.to.xPt).toBeGreaterThan(41);
});

test("one frame holds the tab before a text, and its largest letters", () => {
  const border = { style: "single", width: 1 };
  const [line] = retainedLinesOf([
    textRun("\tb", { border }),
    textRun("B", { border, fontSize: 40 }),
  ]);
  const [tab, , large] = line!.placements;
  // The first two border pieces are read as the upper and the right edge, so this depends on the
  // order in which they are made.
  const [top, right] = tab?.kind === "tab" ? (tab.runBorderFragments ?? []) : [];
  expect(top?.from.xPt).toBe(-0.5);
  const heightPt = large?.kind === "text" ? large.highlightBounds.heightPt : 0;
  // The frame is as tall as the ground of the letters of 40 points, plus half a point above and
  // half a point below. The tab carries it, although its own run is smaller.
  expect((right?.to.yPt ?? 0) - (right?.from.yPt ?? 0)).toBe(heightPt + 1);
});

test("ideographs of vertical lines that are spread stay in the middle of their cells", () => {
  const [line] = retainedLinesOf("漢字漢字漢字", {
    widthPt: 22,
    alignment: "both",
    environment: { verticalCJK: true },
  });
  const [text] = textsOf(line!);
  // Four ideographs take 20 of the 22 points, and the 2 left are split over three gaps: 5 + 2/3 =
  // 17/3 for the second, twice that for the third, and 17 for the last, which ends at 22.
  expect(text?.clusters.map(({ offsetPt }) => offsetPt)).toEqual([0, 17 / 3, 34 / 3, 17]);
  // Each ideograph has to come out as an op of its own, still 2.5 points behind the start of its
  // cluster. An op moved without that distance would hang on the edge of its cell.
  expect(text?.paintOps.map(({ offset }) => offset.xPt)).toEqual(
    text?.clusters.map(({ offsetPt }) => offsetPt + 2.5),
  );
});

test("the last line of a justified paragraph keeps its spaces, that of a distributed one does not", () => {
  const last = (alignment: "both" | "distribute") =>
    retainedLinesOf("aaaa bbbb", { widthPt: 100, alignment }).at(-1)!.bounds.widthPt;
  // Nine characters take 45 points. The last line of "both" stays at that width, while
  // "distribute" fills the 100.
  expect(last("both")).toBe(45);
  expect(last("distribute")).toBeCloseTo(100);
});

/**
 * Short forms for the direction tables below: a run without the right-to-left mark and one with
 * it. Some tests use the same names for values of their own.
 */
const [plain, marked] = [textRun, (text: string) => textRun(text, rtl)];

// The last column reads from left to right, as placements come, with each word in logical order.
// So "one two" stands whole between the Hebrew words, of which the first is at the right. In the
// run marked as Hebrew the full stop goes to the left of the English words, since it follows the
// line's direction.
test.each([
  [
    "in a run of their own",
    [marked("אב גד "), plain("one two"), marked(" הו")],
    "הו one two גד אב",
  ],
  ["with the space behind them", [marked("אב "), plain("one two "), marked("גד")], "גד one two אב"],
  ["with the space before them", [marked("אב"), plain(" one two"), marked(" גד")], "גד one two אב"],
  ["in a run marked as Hebrew", [marked("אב one, two. גד")], "גד .one, two אב"],
  ["first in the line", [plain("one "), marked("אב")], "אב one"],
])(
  "English words keep their order in a Hebrew line, and the spaces theirs: %s",
  (_name, runs, seen) => {
    const [line] = retainedLinesOf(runs, { context: isRtl });
    const texts = textsOf(line!).map(({ text }) => text);
    expect(texts.join("")).toBe(seen);
  },
);

// The look changes inside the number or the brackets, so the two runs have to be ordered as one
// text. The brackets show as typed characters: the opening one stands at the right of 12 and the
// closing one at the left.
test.each([
  ["a time", "אב 12:4", "5, גד", "גד ,12:45 אב"],
  ["a time, cut at its colon", "אב 12:", "45, גד", "גד ,12:45 אב"],
  ["a number in brackets", "אב (1", "2) גד", "גד )12( אב"],
])("%s stays whole in a Hebrew line where its look changes", (_name, first, second, seen) => {
  const runs = [marked(first), textRun(second, { ...rtl, bold: true })];
  const [line] = retainedLinesOf(runs, { context: isRtl });
  const texts = textsOf(line!).map(({ text }) => text);
  expect(texts.join("")).toBe(seen);
});

// Each piece is listed by itself, since lines with right-to-left text are cut at their spaces. In
// the unmarked run of the Hebrew line the full stop stays to the right of the Hebrew word; the
// marked run in the English line reads as if it had no mark.
test.each([
  ["Hebrew line", [plain("one אב.")], isRtl, ["one", " ", "אב", "."]],
  [
    "English line",
    [plain("one "), marked("אב "), plain("two")],
    {},
    ["one", " ", "אב", " ", "two"],
  ],
  ["English line, all marked", [marked("(one two).")], {}, ["(one", " ", "two)."]],
])("runs keep their own direction in an %s", (_name, runs, context, seen) => {
  const [line] = retainedLinesOf(runs, { context });
  expect(textsOf(line!).map(({ text }) => text)).toEqual(seen);
});

test("the underline of a text goes on under its tab, where the font has it", () => {
  // One font is handed to the measuring environment, and the run asks for it by the same name.
  const calibri = {
    requestedFamily: "Calibri",
    resolvedFamily: "Calibri",
    source: "local",
    resourceIdentity: "office-local:Calibri",
    weight: 400,
    style: "normal",
  } as const;
  const [line] = retainedLinesOf([textRun("Name\t", { underline: true, fontFamily: "Calibri" })], {
    environment: measuredBy({}, [calibri]),
  });
  const underlines = line!.placements.flatMap((placement) =>
    placement.kind === "text" || placement.kind === "tab" ? (placement.decorations ?? []) : [],
  );
  // A single line must cover both the word and the tab, which reaches to 36; two lines that merely
  // touch would fail.
  expect(underlines.map(({ from, to }) => [from.xPt, to.xPt])).toEqual([[0, 36]]);
});

test.each([
  ["of English", [textRun("aaaa bbbb cccc dddd eeee", { underline: true })], {}, ["0-95", "0-20"]],
  [
    "of Hebrew",
    [textRun("אבגד אבגד אבגד אבגד אבגד", { underline: true, ...rtl })],
    isRtl,
    ["5-100", "80-100"],
  ],
  [
    "of English behind a Hebrew word",
    [marked("אבגד"), textRun(" bbbb cccc dddd eeee", { underline: true })],
    {},
    ["20-95", "0-20"],
  ],
])(
  "one underline runs through the words %s and ends with the last of the line",
  (_name, runs, context, seen) => {
    // Lines and their underlines are flattened into one list, so two entries mean one underline on
    // each of the two lines. Four words of four letters with their spaces are 19 characters: 95
    // points from the left, or 5 to 100 in a Hebrew line. The fifth word takes 20 points on the
    // second line.
    const lines = retainedLinesOf(runs, { widthPt: 100, context });
    const spans = lines.map((line) =>
      textsOf(line).flatMap(({ decorations }) =>
        decorations.map(({ from, to }) => `${from.xPt}-${to.xPt}`),
      ),
    );
    expect(spans.flat()).toEqual(seen);
  },
);

test.each([
  ["an English", "aaaa", {}, {}],
  ["a Hebrew", "אבגד", rtl, isRtl],
])("underlined spaces behind %s word end with their line", (_name, word, format, context) => {
  const { compat } = segmentEnvironment();
  const environment = { compat: { ...compat, ulTrailSpace: true } };
  // The word and thirty spaces come to 170 points, far more than the 97 of the line. The underline
  // has to stop at the line's edge: on the right for English, on the left for Hebrew, which gives
  // 0 to 97 in both cases.
  const text = textRun(word + " ".repeat(30), { underline: true, ...format });
  const breaking = { lineFit: { fraction: 1, reserveShare: 0, rtlVisiblePrefix: true } };
  const [line] = retainedLinesOf([text], { widthPt: 97, context, environment, breaking });
  const [underline] = textsOf(line!).flatMap(({ decorations }) => decorations);
  expect([underline?.from.xPt, underline?.to.xPt]).toEqual([0, 97]);
});

// The spaces inside, the one at the end and the tab get no line. Behind the tab the words start at
// 36. In the Hebrew line the first word is at the right, from 90 to 100, and the longer one starts
// 15 points further left, behind a space of 5.
test.each([
  ["left-to-right", [textRun("aa bb\tcc dd ", words)], {}, ["0-10", "15-25", "36-46", "51-61"]],
  ["right-to-left", [textRun("אב גדה ", { ...words, ...rtl })], isRtl, ["70-85", "90-100"]],
])("an underline of words alone leaves their spaces out: %s", (_name, runs, context, seen) => {
  const [line] = retainedLinesOf(runs, { widthPt: 100, context });
  const underlines = line!.placements.flatMap((item) =>
    item.kind === "text" || item.kind === "tab" ? (item.decorations ?? []) : [],
  );
  expect(underlines.map(({ from, to }) => `${from.xPt}-${to.xPt}`)).toEqual(seen);
});

test("underlined words have their lines at one height, though letters of some reach lower", () => {
  const environment = measuredBy({
    measure: ({ text }) => {
      // Only a text with a "y" has ink below the baseline, while the font's own ascent and descent
      // are the same for all. An underline placed by the ink would sit lower under "only" than
      // under the other two words.
      const descentPt = text.includes("y") ? 3 : 0;
      const advancePt = text.length * 5;
      const inkBounds = { xMinPt: 0, xMaxPt: advancePt, ascentPt: 7, descentPt };
      const box = { advancePt, ascentPt: 8, descentPt: 2, inkBounds };
      return { ...box, horizontalInkBoundsAreTight: true };
    },
  });
  const [line] = retainedLinesOf([textRun("only the words", words)], { environment });
  const heights = textsOf(line!).flatMap(({ decorations }) => decorations.map(({ to }) => to.yPt));
  // Three lines must be found first, one for each word; with fewer the check for a single height
  // would say little.
  expect(heights).toHaveLength(3);
  expect(new Set(heights).size).toBe(1);
});

test("nothing is marked behind the last word of a right-to-left line", () => {
  const runs = [marked("אבגד אבגד "), textRun("one two", { highlight: "ffff00" })];
  const [line] = retainedLinesOf(runs, { widthPt: 70, context: isRtl });
  const fills = textsOf(line!).map((text) => [text.text, text.highlightFragments?.length]);
  // The line breaks after "one", which makes it the leftmost word, and the space behind it stands
  // further left still. That space belongs to the highlighted run and yet gets no fill.
  expect(fills.slice(0, 2)).toEqual([
    [" ", 0],
    ["one", 1],
  ]);
});

test("Arabic words are lengthened before their spaces are widened", () => {
  const text = "محمد كتاب محمد كتاب محمد كتاب محمد";
  // Five words fit, 24 characters or 120 points, so 10 points are left to fill.
  const [line] = retainedLinesOf([textRun(text, rtl)], {
    widthPt: 130,
    context: isRtl,
    alignment: "highKashida",
  });
  const strokes = textsOf(line!).filter(({ paintOps }) => paintOps[0]?.text.includes("\u0640"));
  expect(strokes.length).toBeGreaterThan(0);
  // Strokes are whole and may leave a remainder, which the spaces have to take for the line to
  // reach its left edge.
  expect(extentOf(line!)[0]).toBeCloseTo(0);
});

test("the dots of two contents lines lie below each other", () => {
  const tabStops = [{ pos: 150, alignment: "right", leader: "dot" }] as const;
  const dotsOf = (title: string) => {
    const [line] = retainedLinesOf(`${title}\t7`, { context: { tabStops } });
    const tab = line!.placements.find(({ kind }) => kind === "tab");
    return tab?.kind === "tab" ? tab.leaderGlyphs![0]! : undefined;
  };
  const [short, long] = [dotsOf("One")!, dotsOf("Another")!];
  // Both rows of dots end at the same stop. The longer title leaves less room, so its row is
  // shorter.
  expect(short.text.length).toBeGreaterThan(long.text.length);
  // Dots are 5 points wide, and rows on one grid start a multiple of that apart.
  expect((long.origin.xPt - short.origin.xPt) % 5).toBe(0);
});

test("a number alone in a table cell has its point on its decimal stop", () => {
  const tabStops = [{ pos: 80, alignment: "decimal" }] as const;
  const inCell = { tabStops, inTable: true } as const;
  const start = (text: string, context: ParagraphSettings["context"] = inCell) =>
    retainedLinesOf(text, { context })[0]!.bounds.xPt;
  // Six characters, 30 points, come before the point, so the text starts at 50 and the point falls
  // on 80. Without a point the number ends at the stop: 80 - 25 = 55. Text that is no number, or a
  // paragraph outside a table, starts at 0.
  expect(start("(1,234.50)")).toBe(50);
  expect(start("1,234")).toBe(55);
  expect(start("12a")).toBe(0);
  expect(start("1,234", { tabStops })).toBe(0);
  expect(["−5.25", "$1.25", "1.25 €"].map((text) => start(text))).toEqual([70, 70, 75]);
  // Nothing of it stands beyond the line, which is 200 wide.
  const far = { ...inCell, tabStops: [{ pos: 190, alignment: "decimal" }] } as const;
  // With its point on 190 this number would start at 185 and end at 220. It is moved back until
  // its 35 points end with the line.
  expect(start("1.23456", far)).toBe(200 - 35);
  // The stop is counted from the right edge here, at 200 - 80 = 120, and the two digits before the
  // point take 10.
  expect(start("12.5", { ...inCell, baseRtl: true })).toBe(200 - 80 - 10);
});

test("Arabic letters stay joined where their word is spaced, or changes its colour", () => {
  // Gives each op's text with its two join marks; the double negation makes a mark that is not set
  // count as false.
  const opsOf = (...runs: ParagraphRun[]) =>
    retainedLinesOf(runs, { context: isRtl })
      .flatMap(textsOf)
      .flatMap(({ paintOps }) => paintOps)
      .map(({ text, joinsPrevious, joinsNext }) => [text, !!joinsPrevious, !!joinsNext]);
  expect(opsOf(textRun("مدرسة", { ...rtl, charSpacing: -0.2 }))).toEqual([["مدرسة", false, false]]);
  // The letter that ends the first run does not join the next one, so neither side is marked. In
  // the case below the runs meet between two letters that do join, and both ops have to say so.
  // The second run is listed first, being further left.
  expect(opsOf(textRun("مد", rtl), textRun("رسة", { ...rtl, color: "FF0000" }))).toEqual([
    ["رسة", false, false],
    ["مد", false, false],
  ]);
  expect(opsOf(textRun("المراه", rtl), textRun("قة", { ...rtl, color: "FF0000" }))).toEqual([
    ["قة", true, false],
    ["المراه", false, true],
  ]);
});

test.each(["a³b", "³b", "a³"])(
  "raised letters share the underline of the text beside them: %s",
  (text) => {
    // Each letter becomes a run of its own, and the raised one differs by its position, so the
    // texts must agree on an underline across runs.
    const runs = Array.from(text, (letter) =>
      textRun(letter, { underline: true, ...(letter === "³" && { vertAlign: "superscript" }) }),
    );
    const plain = textsOf(retainedLinesOf([textRun("a", { underline: true })])[0]!);
    // The default makes the test fail at once if the plain letter has no underline to compare
    // with.
    const [{ from, widthPt } = expect.fail()] = plain[0]!.decorations;
    const underlines = textsOf(retainedLinesOf(runs)[0]!).flatMap(({ decorations }) => decorations);
    // Exactly one underline is allowed for the whole line. It starts at 0 even where the raised
    // letter comes first, with the height and thickness that a plain "a" has.
    expect(underlines).toMatchObject([{ from: { xPt: 0, yPt: from.yPt }, widthPt }]);
  },
);
