/*
 * Paints text bodies on an offscreen canvas of 200 by 200 pixels and judges the pixels that come
 * out, not the calls that were made. A test builds a body, `paint` lays it out and draws it, and
 * `inked` and `inkBox` turn the pixels into points or into the box around them. Many checks
 * compare two paintings or use wide bounds, because letters differ in shape from font to font.
 * Equations need one more step: `prepareSlideEquations` is awaited on the body before it is
 * painted.
 */
import type { GradientFill, Rect } from "@orvane/core/drawingml/drawing-records";
import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import type { Slide, SlideTextRun, TextBody } from "@orvane/core/models/slide";
import { describe, expect, test } from "vitest";
import { prepareSlideEquations } from "./slide-equations.ts";
import { type PaintedTextRun, paintTextBody } from "./text-body.ts";
import { paragraph, pointScale, textBody, textRun } from "./text-canvas.fixture.ts";

/**
 * `inked` works out rows and columns with this number, so pixels that are given to it must come
 * from a canvas of exactly this width.
 */
const side = 200;
const box = { x: 0, y: 0, w: side, h: side };

/**
 * Each call gets a canvas of its own, so two paintings never mix. The pixels are those of the
 * whole canvas, not of `room`, so ink that leaves the room is seen too.
 */
function paint(body: TextBody, room: Rect = box) {
  const context = new OffscreenCanvas(side, side).getContext("2d", { willReadFrequently: true })!;
  paintTextBody(context, body, room, pointScale);
  return context.getImageData(0, 0, side, side).data;
}

type Pixels = ReturnType<typeof paint>;
type Colour = readonly [red: number, green: number, blue: number, alpha: number];

/**
 * Points come row by row from the top, and from left to right within a row. Tests rely on this
 * when they take the first point as the highest ink and the last as the lowest.
 */
function* inked(pixels: Pixels): Generator<{ x: number; y: number; colour: Colour }> {
  for (let at = 0; at < pixels.length; at += 4) {
    const [red, green, blue, alpha] = pixels.subarray(at, at + 4);
    // The faintest edges of smoothed letters don't count as ink, which keeps the boxes from
    // growing by stray pixels.
    if (alpha! < 32) continue;
    // Four bytes make a pixel: byte 1640 is pixel 410, which is x 10 in row 2.
    const index = at / 4;
    yield { x: index % side, y: Math.floor(index / side), colour: [red!, green!, blue!, alpha!] };
  }
}

/**
 * Without any wanted ink, x and y are Infinity and the sizes -Infinity, so a check for a least
 * size fails then.
 */
function inkBox(pixels: Pixels, isWanted: (colour: Colour) => boolean = () => true): Rect {
  const points = Array.from(inked(pixels)).filter(({ colour }) => isWanted(colour));
  const xs = points.map(({ x }) => x);
  const ys = points.map(({ y }) => y);
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  // The last column and row belong to the box: ink in column 5 alone has the width 1.
  return { x, y, w: Math.max(...xs) + 1 - x, h: Math.max(...ys) + 1 - y };
}

function single(text: string, look: Partial<SlideTextRun> = {}, body: Partial<TextBody> = {}) {
  return textBody([paragraph("", { runs: [textRun(text, { fontSize: 40, ...look })] })], body);
}

/**
 * Pixels halfway through a gradient are neither red nor blue. Alpha isn't looked at, so the
 * smoothed edges of red letters count as red too.
 */
const isRed: (colour: Colour) => boolean = ([red, , blue]) => red > 200 && blue < 60;
const isBlue: (colour: Colour) => boolean = ([red, , blue]) => blue > 200 && red < 60;
const redToBlue: GradientFill = {
  fillType: "gradient",
  gradType: "linear",
  angle: 0,
  stops: [
    { position: 0, color: "FF0000" },
    { position: 1, color: "0000FF" },
  ],
};

// The ideographs get another face than the Ms, so one run is drawn in several pieces. The counter
// stands in the inner function, which does the painting, and tells whether the pieces were filled
// one by one.
test.each(["horz", "wordArtVert"] as const)("a line's pieces share one picture: %s", (vert) => {
  const context = new OffscreenCanvas(side, side).getContext("2d", { willReadFrequently: true })!;
  const glyphFill = { fillType: "image", imagePath: "a.png", mimeType: "image/png" } as const;
  let paintings = 0;
  paintTextBody(context, single("M一M一", { glyphFill, fontSize: 20 }, { vert }), box, {
    ...pointScale,
    pictureOf: () => (layer) => {
      paintings += 1;
      layer.fillStyle = "#FF0000";
      layer.fillRect(0, 0, side, side);
    },
  });
  const { data } = context.getImageData(0, 0, side, side);
  // If a piece at either end had kept another colour, the box around all ink would be larger than
  // the one around the red.
  expect(inkBox(data, isRed)).toEqual(inkBox(data));
  expect(paintings).toBe(1);
});

test("letters glow on all sides", () => {
  const plain = inkBox(paint(single("M")));
  // A point is 12,700 EMU, so the glow reaches 8 points.
  const glow = { color: "FF0000", alpha: 1, radius: 8 * 12_700 };
  const lit = inkBox(paint(single("M", { glow })));
  expect(lit.x).toBeLessThan(plain.x);
  expect(lit.y).toBeLessThan(plain.y);
  // The glow also moves the left edge, so right edges are compared instead of widths.
  expect(lit.x + lit.w).toBeGreaterThan(plain.x + plain.w);
  expect(lit.y + lit.h).toBeGreaterThan(plain.y + plain.h);
});

test.each([
  ["horizontal text", undefined, "x"],
  ["text that is turned", "vert", "y"],
  ["upright characters in turned text", "eaVert", "y"],
  ["stacked text", "wordArtVert", "y"],
] as const)("a gradient runs along %s", (_name, vert, axis) => {
  // Ideographs stand upright in `eaVert` while Latin letters lie on their side, so that case needs
  // a text of its own.
  const pixels = paint(
    single(vert === "eaVert" ? "一一一一" : "MMMM", { glyphFill: redToBlue }, { vert }),
  );
  // Red is the first stop, so its box has to begin earlier than that of blue on the axis along
  // which the letters follow each other.
  expect(inkBox(pixels, isRed)[axis]).toBeLessThan(inkBox(pixels, isBlue)[axis]);
});

test("a reflection lies below its text and fades", () => {
  const reflection = {
    blur: 0,
    dist: 0,
    dir: 0,
    stA: 0.8,
    endA: 0,
    stPos: 0,
    endPos: 1,
    sx: 1,
    sy: -1,
  };
  const text = inkBox(paint(single("M")));
  const pixels = paint(single("M", { reflection }));
  // The strongest alpha in a row. Points of other rows count as 0, so a row without ink gives 0.
  const rowAlpha = (y: number) =>
    Math.max(...Array.from(inked(pixels), (point) => (point.y === y ? point.colour[3] : 0)));
  // Full letters have an alpha of 255, of which 0.8 is 204: just below the text the value must lie
  // near that, between 150 and 230. Halfway down, an even fade leaves about 102.
  const bottom = text.y + text.h;
  expect(rowAlpha(bottom + 2)).toBeGreaterThan(150);
  expect(rowAlpha(bottom + 2)).toBeLessThan(230);
  expect(rowAlpha(bottom + Math.floor(text.h / 2))).toBeLessThan(150);
});

test.each([
  ["M M", {}],
  ["ש ש", { rtl: true, alignment: "r" }],
] as const)("the line under %s ends with the letters where the text wraps", (text, look) => {
  // The room is 60 wide, enough for one of these letters at size 40 but not for two with a space
  // between them.
  const underlined = (own: string) => {
    const runs = [textRun(own, { fontSize: 40, underline: true })];
    return inkBox(
      paint(textBody([paragraph("", { runs, ...look })]), { x: 60, y: 0, w: 60, h: 99 }),
    );
  };
  const [wrapped, letter] = [underlined(text), underlined(text.slice(0, 1))];
  // Makes sure that the text did wrap, without which the comparison below would say nothing about
  // line ends.
  expect(wrapped.h).toBeGreaterThan(letter.h + 30);
  // The space at which the line breaks must not be underlined: the lines are as wide as a single
  // letter and stand at the same place, also from right to left.
  expect(wrapped).toMatchObject({ x: letter.x, w: letter.w });
});

test.each([
  ["M M", {}],
  ["ש ש", { rtl: true }],
] as const)("underlined words of %s leave the space between them free", (text, look) => {
  const underlined = (underlineStyle: string) => {
    const runs = [textRun(text, { fontSize: 40, underline: true, underlineStyle })];
    return Array.from(inked(paint(textBody([paragraph("", { runs, ...look })]))));
  };
  const whole = underlined("sng");
  // The last point lies in the lowest inked row. That is the underline, since neither letter
  // reaches below it.
  const bottom = whole.at(-1)!.y;
  const line = (points: typeof whole) => points.filter(({ y }) => y === bottom).map(({ x }) => x);
  const words = line(underlined("words"));
  expect(words[0]).toBe(line(whole)[0]);
  expect(words.at(-1)).toBe(line(whole).at(-1));
  // Both lines begin and end at the same columns, so the missing pixels can only be a gap within.
  expect(line(whole).length - words.length).toBeGreaterThan(5);
});

test.each([
  ["     ", "l"],
  ["     ", "r"],
  ["\t", "l"],
] as const)("a blank %j to be filled in is underlined, aligned %s", (written, alignment) => {
  // The M isn't underlined, so whatever the box gains in width comes from the line under the
  // blank.
  const paintLine = (text: string) => {
    const runs = [textRun("M", { fontSize: 40 }), textRun(text, { fontSize: 40, underline: true })];
    return inkBox(paint(textBody([paragraph("", { runs, alignment })])));
  };
  const [blank, none] = [paintLine(written), paintLine("")];
  expect(blank.w).toBeGreaterThan(none.w + 30);
  expect(blank.x + blank.w).toBeLessThanOrEqual(side);
});

test("a full stop ends a line where its paragraph does, whatever its words are", () => {
  // A full stop has no direction of its own and takes that of the paragraph: it stands left of the
  // Ms in the first case, right of them in the second.
  const [leftmost, rightmost] = [{ rtl: true }, {}].map((look) => {
    const runs = [textRun("MM.", { fontSize: 40 })];
    const points = Array.from(inked(paint(textBody([paragraph("", { runs, ...look })]))));
    // Only the letters are high.
    const letters = points.filter(({ y }) => y < points[0]!.y + 9).map(({ x }) => x);
    const all = points.map(({ x }) => x);
    // How far the ink goes beyond the letters on either side, which is where the full stop stands.
    return {
      before: Math.min(...letters) - Math.min(...all),
      after: Math.max(...all) - Math.max(...letters),
    };
  });
  expect(leftmost).toMatchObject({ after: 0 });
  expect(leftmost!.before).toBeGreaterThan(4);
  expect(rightmost!.after).toBeGreaterThan(4);
});

test("letters without a fill show their outline only", () => {
  const outline = { width: 12_700, color: "FF0000" };
  // The height shows that the outline goes around the whole letter.
  expect(inkBox(paint(single("M", { noFill: true, outline })), isRed).h).toBeGreaterThan(20);
  expect(Array.from(inked(paint(single("M", { noFill: true }))))).toEqual([]);
});

describe("bent text", () => {
  // Size 9 is far too small to fill the room by itself, so ink near the corners proves that the
  // letters were stretched.
  const bend = (preset: string) =>
    paint(single("MMMM", { fontSize: 9 }, { textWarp: { preset }, wrap: "none" }), {
      x: 20,
      y: 40,
      w: 160,
      h: 100,
    });
  // The tolerance is wide because letters needn't have ink right in a corner.
  const touches = (pixels: Pixels, [left, top]: readonly [number, number]) =>
    Array.from(inked(pixels)).some(({ x, y }) => Math.abs(x - left) < 25 && Math.abs(y - top) < 12);

  test.each([
    ["textPlain", [true, true, true, true]],
    ["textSlantUp", [false, true, true, false]],
    ["textFadeRight", [true, false, true, false]],
  ] as const)("%s fills its shape, whatever the size of the text", (preset, expected) => {
    // Each point lies 5 pixels inside the room, in the order top left, top right, bottom left,
    // bottom right. Slanted text thus misses the first and the last, and text that fades to the
    // right misses both on the right.
    const corners = [
      [25, 45],
      [175, 45],
      [25, 135],
      [175, 135],
    ] as const;
    const pixels = bend(preset);
    expect(corners.map((corner) => touches(pixels, corner))).toEqual(expected);
  });

  test("letters along a path grow with their shape in word art of older files only", () => {
    const width = (growsWithShape: boolean) => {
      const body = { textWarp: { preset: "textArchUp", growsWithShape }, wrap: "none" } as const;
      return inkBox(paint(single("MM", { fontSize: 9 }, body), { x: 20, y: 40, w: 160, h: 100 })).w;
    };
    // Two Ms of size 9 are less than 25 pixels wide as they are, and only stretched letters get
    // beyond 60.
    expect([width(false) < 25, width(true) > 60]).toEqual([true, true]);
  });

  test.each([
    ["vert", "MMMM"],
    ["vert270", "MMMM"],
    // Fonts that have ideographs aren't on every machine.
    ["eaVert", "①①①①"],
  ] as const)("text that runs %s fills its shape too", (vert, text) => {
    const body = { textWarp: { preset: "textPlain" }, wrap: "none", vert } as const;
    // Turned text runs down the page, so the room is high here: the length of the text has to fill
    // the 160 and its letter height the 80.
    const ink = inkBox(paint(single(text, { fontSize: 9 }, body), { x: 40, y: 20, w: 80, h: 160 }));
    expect([ink.w > 50, ink.h > 140]).toEqual([true, true]);
  });

  test.each([
    ["wide", { x: 20, y: 80, w: 160, h: 40 }, true],
    ["high", { x: 80, y: 20, w: 40, h: 160 }, false],
  ])("stacked word art of older files runs across a %s shape", (_name, box, runsAcross) => {
    const textWarp = { preset: "textPlain", growsWithShape: true };
    const body = { textWarp, wrap: "none", vert: "wordArtVert" } as const;
    const ink = inkBox(paint(single("MMMM", { fontSize: 9 }, body), box));
    // A width between 20 and 140 gives false twice and fits neither row, so text that is only
    // partly stretched fails in both shapes.
    expect([ink.w > 140, ink.w < 20]).toEqual([runsAcross, !runsAcross]);
  });

  test("the line around its letters is equally wide on all sides", () => {
    // Nothing but the outline of 4 points leaves ink, so counting red pixels measures the line
    // itself.
    const look = { fontSize: 9, noFill: true, outline: { width: 12_700 * 4, color: "FF0000" } };
    const body = { textWarp: { preset: "textPlain" }, wrap: "none" } as const;
    // One L of size 9 is stretched by different factors across and down. An outline that was
    // stretched along with it would be thicker in one direction.
    const pixels = paint(single("L", look, body), { x: 20, y: 40, w: 160, h: 100 });
    const reds = Array.from(inked(pixels)).filter(({ colour }) => isRed(colour));
    // Row 70 crosses the upright stroke well above the foot, and column 130 crosses the foot well
    // right of the stroke.
    const stem = reds.filter(({ y }) => y === 70).length;
    const foot = reds.filter(({ x }) => x === 130).length;
    // Two counts of zero would be equal as well, so there must be a line at all.
    expect(stem).toBeGreaterThan(5);
    expect(Math.abs(stem - foot)).toBeLessThan(3);
  });

  test("each of its runs is told with the part of the room that it takes", () => {
    const told: PaintedTextRun[] = [];
    const runs = [textRun("MM"), textRun("MM", { color: "FF0000" })];
    const body = textBody([paragraph("", { runs }), paragraph("MMMM")], {
      textWarp: { preset: "textPlain" },
      wrap: "none",
    });
    const context = new OffscreenCanvas(side, side).getContext("2d")!;
    const onTextRun = (run: PaintedTextRun) => told.push(run);
    paintTextBody(context, body, { x: 20, y: 40, w: 160, h: 100 }, { ...pointScale, onTextRun });
    const boxes = told.map(({ inShapeX, inShapeY, w, h }) => [inShapeX, inShapeY, w, h]);
    // Positions count from the corner of the room, not of the canvas. Two paragraphs share the
    // height of 100, and the two equal runs of the first share the width of 160.
    expect(boxes.map((box) => box.map(Math.round))).toEqual([
      [0, 0, 80, 50],
      [80, 0, 80, 50],
      [0, 50, 160, 50],
    ]);
  });
});

describe("equations", () => {
  // A filled box of 2000 by 1000 units that stands on the baseline, in keeping with the 2 em and 1
  // em that the typesetter reports.
  const svg =
    '<svg viewBox="0 -1000 2000 1000"><rect x="0" y="-1000" width="2000" height="1000"/></svg>';
  // Answers at once with a fixed picture, so the tests need no real typesetting and know every
  // size beforehand.
  const typesetter: MathRenderer = {
    loadMathJax: async () => undefined,
    mathMLToSvg: async () => ({ svg, widthEm: 2, ascentEm: 1, descentEm: 0 }),
  };
  const slideWith = (body: TextBody) =>
    ({ elements: [{ type: "shape", textBody: body }] }) as unknown as Slide;
  // Builds a new body on each call, so that tests don't share runs.
  const equation = () =>
    textBody([
      paragraph("", {
        runs: [
          {
            type: "math",
            nodes: [{ kind: "run", text: "x" }],
            display: false,
            fontSize: 20,
            color: "FF0000",
            fallbackText: "x",
          },
        ],
      }),
    ]);

  test("are as large as they were typeset, in the colour of their text", async () => {
    const body = equation();
    await prepareSlideEquations(slideWith(body), typesetter);
    // At size 20, 2 em by 1 em are 40 by 20 pixels.
    expect(inkBox(paint(body), isRed)).toMatchObject({ x: 0, w: 40, h: 20 });
  });

  test("stand in the middle of a line of their own, clear of the text below", async () => {
    const math = { type: "math", nodes: [{ kind: "run", text: "x" }], color: "FF0000" } as const;
    const body = textBody([
      paragraph("", { runs: [{ ...math, display: true, fontSize: 20 }] }),
      paragraph("", { runs: [textRun("H", { fontSize: 20 })] }),
    ]);
    // All of the height is below the baseline here, so the text that follows stays clear only if
    // the depth counts for the height of the line.
    const deep = async () => ({
      svg: svg.replace("-1000 2000", "0 2000"),
      widthEm: 2,
      ascentEm: 0,
      descentEm: 1,
    });
    await prepareSlideEquations(slideWith(body), { ...typesetter, mathMLToSvg: deep });
    const canvas = paint(body);
    const equation = inkBox(canvas, isRed);
    // The precision of 0 digits lets the middle be off by less than half a pixel.
    expect(equation.x + equation.w / 2).toBeCloseTo(side / 2, 0);
    expect(inkBox(canvas, (pixel) => !isRed(pixel)).y).toBeGreaterThanOrEqual(
      equation.y + equation.h,
    );
  });

  test("go on from left to right in several parts, whatever the text around them does", async () => {
    // 59 characters with a plus sign after each word, which is too long for one line part and
    // gives places to divide it.
    const text = Array(12).fill("long").join("+");
    const run = { type: "math", nodes: [{ kind: "run", text }], display: false } as const;
    const body = textBody([paragraph("", { rtl: true, runs: [{ ...run, fontSize: 10 }] })]);
    // The later parts are lower.
    const mathMLToSvg = async (markup: string) => ({
      svg: markup.includes("<mi></mi>") ? svg.replaceAll('y="-1000"', 'y="-400"') : svg,
      widthEm: 2,
      ascentEm: 1,
      descentEm: 0,
    });
    await prepareSlideEquations(slideWith(body), { ...typesetter, mathMLToSvg });
    const pixels = paint(body);
    // Later parts begin 0.6 em lower, so the highest row has ink of the first part only.
    const { y } = inkBox(pixels);
    const first = Math.min(
      ...Array.from(inked(pixels)).flatMap((ink) => (ink.y === y ? ink.x : [])),
    );
    // Were the parts ordered like the paragraph, from right to left, a later part would stand left
    // of the first.
    expect(first).toBe(inkBox(pixels).x);
  });

  test("show their text when the typesetter does not load", async () => {
    const body = equation();
    // The awaited call below must not pass this rejection on, or the test would fail there.
    const missing = { ...typesetter, loadMathJax: () => Promise.reject(new Error("offline")) };
    await prepareSlideEquations(slideWith(body), missing);
    const ink = inkBox(paint(body));
    expect(ink.w).toBeGreaterThan(2);
    // The typeset box would be 40 wide; a single x of size 20 stays under 20.
    expect(ink.w).toBeLessThan(20);
  });
});

test("letters reach over what lies behind the next line", () => {
  const letters = (highlight?: string) => {
    const runs = [textRun("gggg", { fontSize: 40 })];
    const next = [textRun("\u00a0".repeat(4), { fontSize: 40, highlight })];
    // At half the line distance the second line lies over the lower parts of the first, where the
    // g goes below the baseline.
    const spaceLine = { type: "pct", val: 50_000 } as const;
    const lines = [runs, next].map((own) => paragraph("", { runs: own, spaceLine }));
    // Only fully black pixels count. Smoothed edges are half transparent without a highlight and
    // tinted by the yellow with one, so they would make the two boxes differ.
    return inkBox(paint(textBody(lines)), ([, green, , alpha]) => alpha === 255 && green === 0);
  };
  expect(letters("FFFF00")).toEqual(letters());
});
