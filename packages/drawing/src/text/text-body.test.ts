/*
 * Checks where and how the text of a body is painted, by painting it on a canvas that writes down
 * each piece of text with its position and font. Most tests go through `paint`, which reduces the
 * record to text and rounded coordinates; the others read the record itself, the measured height
 * or the runs reported through `onTextRun`. As characters have a fixed width and lines a fixed
 * height, the expected numbers can be worked out by hand. At the scale used here, one point is one
 * unit, and text without a size of its own is 10 high.
 */
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type { TextBody } from "@orvane/core/models/slide";
import { describe, expect, test } from "vitest";
import { SharedParagraphLayouts } from "./paragraph-layouts.ts";
import { measureTextBody, type PaintedTextRun, paintTextBody } from "./text-body.ts";
import { paragraph, pointScale, textBody, textCanvas, textRun } from "./text-canvas.fixture.ts";

/**
 * The EMU in one point, so that `20 * point` in a body comes out as 20 on the canvas.
 */
const point = 12_700;

/** Characters are 5 wide, lines 12 high, and baselines 9.6 below their tops. */
function paint(body: TextBody, w = 100, h = 100) {
  const { context, drawn } = textCanvas();
  paintTextBody(context, body, { x: 0, y: 0, w, h }, pointScale);
  // Tenths are enough to tell the positions apart and hide the rounding errors of sums such as 9.6
  // + 12.
  const round = (length: number) => Math.round(length * 10) / 10;
  return drawn.map(({ text, x, y }) => [text, round(x), round(y)]);
}

const dot = { type: "char", char: "•" } as const;

/** The canvas doesn't turn what is written down: its lines run from the top to the bottom. */
test("Mongolian text has its first line on the left, other text that runs down on the right", () => {
  const lines = [paragraph("one", { bullet: dot }), paragraph("two")];
  const across = (vert: TextBody["vert"]) => paint(textBody(lines, { vert }), 40, 100);
  const text = (rows: ReturnType<typeof paint>) => rows.map(([word, , y]) => [word, y]);
  // Positions are relative to the middle of the turned box, which is 40 high before the turn.
  // Lines start at −20, so the baselines are −20 + 9.6 = −10.4 and, 12 further, 1.6. The quarter
  // turn brings the smaller value to the right.
  expect(text(across("vert"))).toEqual([
    ["•", -10.4],
    ["one", -10.4],
    ["two", 1.6],
  ]);
  // Here the lines are stacked the other way round: the first fills the last 12 before the edge at
  // 20, so its baseline is 8 + 9.6 = 17.6, and the next one is 12 less. The bullet has to stay on
  // the line of its text.
  expect(text(across("mongolianVert"))).toEqual([
    ["•", 17.6],
    ["one", 17.6],
    ["two", 5.6],
  ]);
});

test.each<[TextBody["vert"], string, number]>([
  ["eaVert", "、", 6],
  ["eaVert", "ゃ", 1.2],
  ["wordArtVert", "ゃ", 1.2],
  // It has a form of its own, which is a whole em wide.
  ["wordArtVert", "、", -2.5],
])("in text of the mode %s, %s stands further to the right", (vert, text, aside) => {
  // Only the distance from the や before it counts, so the place of the column itself drops out.
  // The −2.5 comes from centring: a form 10 wide begins (5 − 10) / 2 beside one that is 5 wide.
  const [usual, own] = paint(textBody([paragraph(`や${text}`)], { vert }));
  expect(Number(own![1]) - Number(usual![1])).toBeCloseTo(aside);
});

test("letters of one spacing stand as far apart between runs as within them", () => {
  const runs = ["ab", "cd", "ef"].map((text) => textRun(text, { letterSpacing: 2 }));
  // Each letter takes 5 + 2, so a run of two is 14 long. Were the spacing left out after the last
  // letter of a run, the second would begin at 12.
  const [, second, third] = paint(textBody([paragraph("", { runs: [...runs, textRun("g")] })]));
  expect([second![1], third![1]]).toEqual([14, 28]);
});

/**
 * The first line begins at 20 − 20 = 0, where the bullet goes, and the others at 20.
 */
const hanging = { marL: 20 * point, indent: -20 * point };

// Each row has a name, a body and what is painted in a box of 100 by 100. The right-aligned line
// has 19 characters without its last space, so it begins at 100 − 95 = 5. The centred one is 24 ×
// 5 = 120 long and begins at (100 − 120) / 2 = −10. In the case of two centred lines, the widest
// is 50, so the block reaches from 25 to 75 and "four" ends at 75.
test.each<[string, TextBody, ReturnType<typeof paint>]>([
  [
    "spaces at the end of a line do not count where it is aligned",
    textBody([paragraph("nineteen characters in all", { alignment: "r" })]),
    [
      ["nineteen characters ", 5, 9.6],
      ["in all", 70, 21.6],
    ],
  ],
  [
    "a centred line that is too long sticks out on both sides",
    textBody([paragraph("twenty-four characters..", { alignment: "ctr" })], { wrap: "none" }),
    [["twenty-four characters..", -10, 9.6]],
  ],
  [
    "a tab that leads to nothing does not hold a centred line on the left",
    textBody([paragraph("four\t", { alignment: "ctr" }), paragraph("a\tb", { alignment: "ctr" })]),
    [
      ["four", 40, 9.6],
      ["a", 0, 21.6],
      ["b", 72, 21.6],
    ],
  ],
  [
    "text that stands in the middle as a whole keeps its lines in their order",
    textBody([paragraph("ten letter"), paragraph("four", { alignment: "r" })], { anchorCtr: true }),
    [
      ["ten letter", 25, 9.6],
      ["four", 55, 21.6],
    ],
  ],
  [
    "a bullet stands before the text, whose lines begin below each other",
    textBody([paragraph("sixteen letters. More", { ...hanging, bullet: dot })]),
    [
      ["•", 0, 9.6],
      ["sixteen letters.", 20, 9.6],
      ["More", 20, 21.6],
    ],
  ],
  [
    "text makes way for a bullet that is too wide",
    textBody([paragraph("text", { bullet: { ...dot, char: "(10)" } })]),
    [
      ["(10)", 0, 9.6],
      ["text", 20, 9.6],
    ],
  ],
  [
    "text from right to left has its bullet on the right",
    textBody([paragraph("שלום", { ...hanging, bullet: dot, rtl: true, alignment: "r" })]),
    [
      ["•", 95, 9.6],
      ["שלום", 60, 9.6],
    ],
  ],
  [
    "space before and after paragraphs counts between them only",
    textBody([
      paragraph("a", { spaceBefore: 500, spaceAfter: 300 }),
      paragraph("b", { spaceBeforePct: 50_000, spaceAfter: 300 }),
    ]),
    [
      ["a", 0, 9.6],
      ["b", 0, 30.6],
    ],
  ],
  [
    "an empty paragraph is as high as its end mark says",
    textBody([paragraph("", { endRunProperties: { fontSize: 20 } }), paragraph("a")]),
    [["a", 0, 33.6]],
  ],
  [
    "a raised text is smaller but leaves the line as it is",
    textBody([
      paragraph("", { runs: [textRun("x"), textRun("2", { baseline: 30_000 })] }),
      paragraph("y"),
    ]),
    [
      ["x", 0, 9.6],
      ["2", 5, 6.6],
      ["y", 0, 21.6],
    ],
  ],
  [
    "text that does not fit is shared out over the columns",
    textBody(
      ["a", "b", "c"].map((text) => paragraph(text)),
      { numCol: 2, spcCol: 10 * point, verticalAnchor: "b", tIns: 70 * point },
    ),
    [
      ["a", 0, 85.6],
      ["b", 0, 97.6],
      ["c", 55, 85.6],
    ],
  ],
  [
    "text that fits stays in the first column",
    textBody([paragraph("a"), paragraph("b")], { numCol: 2 }),
    [
      ["a", 0, 9.6],
      ["b", 0, 21.6],
    ],
  ],
])("%s", (_name, body, expected) => {
  // Between the spaced paragraphs lie 3 points after the first and half a line, 6, before the
  // second: 9.6 + 12 + 9 = 30.6. The end mark of size 20 makes a line of 24, so the next baseline
  // is 33.6. In the columns, an inset of 70 leaves room for two lines; the third goes to the
  // second column, which begins at 45 + 10 = 55.
  expect(paint(body)).toEqual(expected);
});

test("a box without height grows upwards from its bottom", () => {
  // The bottom edge is at 0 and two lines need 24, so the first baseline is −24 + 9.6 = −14.4.
  const body = textBody([paragraph("a"), paragraph("b")], { verticalAnchor: "b" });
  expect(paint(body, 100, 0)).toEqual([
    ["a", 0, -14.4],
    ["b", 0, -2.4],
  ]);
});

describe("shrinking text", () => {
  // Paints the given number of one-letter paragraphs, each a line of its own, in a box 100 high.
  const lines = (count: number, look: Partial<TextBody>) =>
    paint(
      textBody(
        Array.from({ length: count }, () => paragraph("a")),
        { autoFit: "norm", ...look },
      ),
    );
  // The distance between the first two baselines, which shows any shrinking. It needs at least two
  // painted lines.
  const step = (drawn: ReturnType<typeof paint>) =>
    Math.round((Number(drawn[1]![2]) - Number(drawn[0]![2])) * 10) / 10;

  // Eight lines take 96 and fit. Nine would take 108, but at a step of 10.8 they take 97.2. Ten
  // have to come down to a step of 10. With a stored scale of 0.5, twenty lines keep their step of
  // 6, though they take 120 and overflow.
  test.each<[string, number, Partial<TextBody>, number]>([
    ["what fits stays as it is", 8, { shrinkOnOverflow: true }, 12],
    ["the line spacing goes first", 9, { shrinkOnOverflow: true }, 10.8],
    ["then the text", 10, { shrinkOnOverflow: true }, 10],
    ["the file's own scale is taken as it is", 20, { fontScale: 0.5, shrinkOnOverflow: true }, 6],
  ])("%s", (_name, count, look, expected) => {
    expect(step(lines(count, look))).toBe(expected);
  });

  test("empty lines behind it need no room", () => {
    // Ten lines would take 120 and shrink the text; the eight with a letter take 96, so the step
    // has to stay 12.
    const texts = [..."aaaaaaaa", "", ""].map((text) => paragraph(text));
    const look = { autoFit: "norm", shrinkOnOverflow: true } as const;
    expect(step(paint(textBody(texts, look)))).toBe(12);
  });
});

test("a justified line is spread at its spaces, but not the last one", () => {
  const { context, drawn } = textCanvas();
  const body = textBody([paragraph("three short words that spread", { alignment: "just" })]);
  paintTextBody(context, body, { x: 0, y: 0, w: 100, h: 100 }, pointScale);
  // The 17 characters up to the last letter are 85 wide. The 15 that are left go to the two spaces
  // between the words, 7.5 each. The paragraph's last line is not spread.
  expect(drawn.map(({ text, wordSpacing }) => [text, wordSpacing])).toEqual([
    ["three short words ", "7.5px"],
    ["that spread", "0px"],
  ]);
});

test("lines keep to the metrics of their face where the machine has it", () => {
  // Names the face as installed, in lower case, while the paragraph writes it with a capital.
  const paint = { dpr: 1, officeInstalledFamilies: new Set(["calibri"]) };
  const { context, drawn } = textCanvas();
  const body = textBody([paragraph("a", { defFontFamily: "Calibri" })]);
  paintTextBody(context, body, { x: 0, y: 0, w: 100, h: 100 }, { ...pointScale, paint });
  // The baseline follows the metrics of the face, at 9.36 instead of the usual 9.6.
  expect(drawn[0]!.y).toBeCloseTo(12 * 0.78, 6);
});

test("lines of a font that is taller than they are stay evenly spaced", () => {
  const { context, drawn } = textCanvas();
  const body = textBody(
    ["a", "b", "c"].map((text) => paragraph(text)),
    { autoFit: "sp" },
  );
  paintTextBody(context, body, { x: 0, y: 0, w: 100, h: 100 }, pointScale);
  // Compared without rounding. The first baseline is at 10 and not at 9.6, yet the steps between
  // the lines must remain exactly 12.
  expect(drawn.map(({ y }) => y)).toEqual([10, 22, 34]);
});

test("a body is measured as high as it is painted", () => {
  const { context } = textCanvas();
  const body = textBody([paragraph("a"), paragraph("b", { spaceBefore: 500 })], {
    tIns: 3 * point,
    bIns: 4 * point,
  });
  // Insets of 3 and 4, two lines of 12 and 5 points of space between them make 36.
  expect(measureTextBody(context, body, 100, pointScale)).toBeCloseTo(36, 6);
  const turned = textBody([paragraph("a"), paragraph("four")], { vert: "vert" });
  // Turned text is as high as its longest line is long: "four" takes 4 × 5 = 20. Where the given
  // size is only 15, the result is 15.
  expect(measureTextBody(context, turned, 100, pointScale)).toBe(20);
  expect(measureTextBody(context, turned, 15, pointScale)).toBe(15);
});

test("lines that were found for measuring are not looked for again", () => {
  const layouts = new SharedParagraphLayouts();
  const { context, measured } = textCanvas();
  const body = textBody([paragraph("some words that do not fit on a single line")]);
  measureTextBody(context, body, 100, { ...pointScale, layouts });
  // Paints the same body again and counts how many measurements were added by it.
  const paint = () => {
    const before = measured.length;
    paintTextBody(context, body, { x: 0, y: 0, w: 100, h: 100 }, { ...pointScale, layouts });
    return measured.length - before;
  };
  // Has to come before the eviction, while the lines found for measuring are still shared. The
  // second painting must find them anew and shows what the work costs without sharing.
  const shared = paint();
  layouts.evict(body.paragraphs);
  expect(shared).toBeLessThan(paint() / 2);
});

test("text that runs up its box is reported with its turn and the box of the shape", () => {
  const runs: PaintedTextRun[] = [];
  const { context } = textCanvas();
  const body = textBody([paragraph("up")], { vert: "vert270" });
  const options = {
    ...pointScale,
    rotation: 30,
    onTextRun: (run: PaintedTextRun) => runs.push(run),
  };
  paintTextBody(context, body, { x: 10, y: 20, w: 40, h: 100 }, options);
  // The turned box is 100 by 40 around the same middle as the shape of 40 by 100. Its corner is
  // therefore at (40 − 100) / 2 = −30 and (100 − 40) / 2 = 30, counted from the shape and before
  // any turn. The turn of the text, −90, is reported apart from the shape's own 30.
  expect(runs).toMatchObject([
    {
      text: "up",
      inShapeX: -30,
      inShapeY: 30,
      w: 10,
      h: 12,
      shapeX: 10,
      shapeW: 40,
      shapeH: 100,
      rotation: 30,
      textBodyRotation: -90,
    },
  ]);
});

test("text makes way for a picture that is too wide, too", () => {
  const { context, drawn } = textCanvas();
  const pictures: unknown[] = [];
  // Leaves out the picture itself and writes down only where it is drawn and how large.
  Object.assign(context, { drawImage: (...[, ...place]: unknown[]) => pictures.push(place) });
  const body = textBody([
    paragraph("text", { bullet: { type: "blip", imagePath: "a.png", mimeType: "" } }),
  ]);
  // Only width and height are given, hence the cast. At 40 wide, the picture pushes the text from
  // 0 to 40.
  const bulletImage = () => ({ width: 40, height: 10 }) as ImageBitmap;
  const box = { x: 0, y: 0, w: 100, h: 100 };
  paintTextBody(context, body, box, { ...pointScale, bulletImage });
  expect(pictures).toEqual([[0, expect.any(Number), 40, 10]]);
  expect(drawn).toMatchObject([{ text: "text", x: 40 }]);
});

test.each([
  ["l", "●", "8px"],
  ["v", "❖", "10px"],
])("the bullet %s of a missing symbol font is as large as there", (char, sign, size) => {
  const { context, drawn } = textCanvas();
  const bullet = { ...dot, char, fontFamily: "Wingdings" };
  const body = textBody([paragraph("text", { bullet })]);
  paintTextBody(context, body, { x: 0, y: 0, w: 100, h: 100 }, pointScale);
  // Whatever is painted besides "text" must be the bullet. Its size is read from the font string
  // and compared with the 10 px of the text.
  const { text, font } = drawn.find((piece) => piece.text !== "text")!;
  expect([text, /\S+px/.exec(font)?.[0]]).toEqual([sign, size]);
});

test("texts are reported as they are read, with tabs, and the space at which a line was broken", () => {
  const texts = (body: TextBody) => {
    const runs: PaintedTextRun[] = [];
    const onTextRun = (run: PaintedTextRun) => runs.push(run);
    const { context } = textCanvas();
    // The box is 50 wide, so "ten letter" fills a line exactly and the space behind it is where
    // the line breaks. It must still be reported, or the joined words would run together.
    paintTextBody(context, body, { x: 0, y: 0, w: 50, h: 100 }, { ...pointScale, onTextRun });
    return runs.map(({ text }) => text).join("");
  };
  expect(texts(textBody([paragraph("ten letter words")]))).toBe("ten letter words");
  const near = { defTabSz: 20 * EMU_PER_POINT };
  expect(texts(textBody([paragraph("a\tb\t\tc", near)], { wrap: "none" }))).toBe("a\tb\t\tc");
  expect(texts(textBody([paragraph("ab\tבג", near)]))).toBe("ab\tבג");
  // The tab leads from 35 to the stop at 40, and another 35 does not fit into 50. The line breaks
  // at the tab, which is then reported as a space.
  expect(texts(textBody([paragraph("letters\tletters", near)]))).toBe("letters letters");
  // The spaces belong to the outer runs and the bold word stands between them. Joined in the order
  // of reading, not from left to right, they give the sentence as it was written.
  const runs = [textRun("אחד "), textRun("שתיים", { bold: true }), textRun(" שלוש")];
  const mixed = paragraph("", { runs, rtl: true });
  expect(texts(textBody([mixed], { wrap: "none" }))).toBe("אחד שתיים שלוש");
});

test.each([
  ["ab.", { rtl: true }, "→ab ←."],
  ["אב", {}, "←אב"],
])("each run of %s goes one way, so that its letters can be found", (text, look, expected) => {
  const runs: string[] = [];
  // The arrow shows the direction reported for the run. In a paragraph from right to left, "ab."
  // therefore comes as two runs: the letters go one way and the full stop the other.
  const onTextRun = (run: PaintedTextRun) => runs.push(`${run.isRtl ? "←" : "→"}${run.text}`);
  const body = textBody([paragraph(text, look)]);
  const { context } = textCanvas();
  paintTextBody(context, body, { x: 0, y: 0, w: 50, h: 100 }, { ...pointScale, onTextRun });
  expect(runs.join(" ")).toBe(expected);
});

test.each([
  ["zh-CN", "Noto Sans SC"],
  ["zh-TW", "Noto Sans TC"],
  ["ja-JP", "Noto Sans JP"],
])("ideographs in %s have the forms of their country", (lang, expected) => {
  const { context, drawn } = textCanvas();
  const body = textBody([paragraph("", { runs: [textRun("直角", { lang })] })]);
  paintTextBody(context, body, { x: 0, y: 0, w: 100, h: 100 }, pointScale);
  // The characters are the same in each row, so the language alone decides. `exec` finds the first
  // Noto family in the font string, the one that comes before any others.
  expect(/Noto Sans \w+/.exec(drawn[0]!.font)?.[0]).toBe(expected);
});
