/*
 * Paints whole slides in a browser and checks single pixels, the reports of text runs and the
 * callbacks for failure and completion. Most tests build a slide from fixtures, paint it with
 * `paintSlide` and read colours as three digits, 9 being full strength; those that need the canvas
 * itself call `renderSlide`. Shapes are placed on a slide of 100 by 100, so coordinates in the
 * tests can be compared with the frames directly. Several tests use pictures whose left half is
 * red and right half blue, which shows where a picture lies and how it is stretched.
 */
import { testChart } from "@orvane/core/chart/classic/test-chart.fixture";
import type { ImageFill } from "@orvane/core/drawingml/drawing-records";
import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import type { TextBody } from "@orvane/core/models/slide";
import { expect, test, vi } from "vitest";
import { paragraph, textBody } from "../text/text-canvas.fixture.ts";
import type { SlideTextRunReport } from "./element-text-run.ts";
import { renderSlide } from "./render-slide.ts";
import {
  colourAt,
  filmAt,
  paintSlide,
  pictureAt,
  shapeAt,
  slideOf,
  slideSide,
  tableOf,
  twoColourPicture,
} from "./slide.fixture.ts";

const pictureFill: ImageFill = {
  fillType: "image",
  imagePath: "a.png",
  mimeType: "image/png",
};
const solid = (color: string) => ({ fillType: "solid", color }) as const;
/**
 * One path fails as a missing file would; any other gives the picture in two colours.
 */
const fetchImage = async (path: string) => {
  if (path === "missing.png") throw new Error("not there");
  return twoColourPicture();
};

test.each([
  ["a film shows a button", "film.mp4", "999"],
  ["but not one that is elsewhere, which cannot be played", undefined, "111"],
])("%s", async (_name, mediaPath, middle) => {
  // Without a path the field is left out, which stands for a film kept elsewhere. The middle then
  // shows the dark film instead of the white button.
  const film = filmAt([0, 0, 100, 100], mediaPath ? { mediaPath } : {});
  const colour = await paintSlide(slideOf([film]));
  expect(colour(50, 50)).toBe(middle);
});

test.each(["shadow", "softEdge"] as const)(
  "a group has one %s, not one for each member",
  async (effect) => {
    // Sharp, opaque and moved 10 to the right, so that each point tells plainly whether a shadow
    // lies there.
    const shadow = { color: "0000FF", alpha: 1, blur: 0, dist: 12_700 * 10, dir: 0 };
    const effects = effect === "shadow" ? { shadow } : { softEdge: { radius: 12_700 * 4 } };
    const group = { frame: { x: 0, y: 0, width: slideSide, height: slideSide }, effects };
    const words = { textBody: textBody([paragraph("one")]) };
    const slide = slideOf([
      shapeAt([10, 10, 50, 50], { fill: solid("FF0000"), group, ...words }),
      shapeAt([20, 20, 20, 20], { fill: solid("00FF00"), group }),
    ]);
    const onTextRun = vi.fn();
    const colour = await paintSlide(slide, {}, onTextRun);
    // In the second shape, beside it, and beside the first one.
    const right = effect === "shadow" ? "009" : "999";
    // The first shape ends at 60 and its shadow at 70, so 65 is blue. A shadow of the second shape
    // alone would reach from 30 to 50 and turn 45, 30 blue; it has to stay red.
    expect([colour(30, 30), colour(45, 30), colour(65, 50)]).toEqual(["090", "900", right]);
    // The group's effect must not make its text be reported a second time.
    expect(onTextRun).toHaveBeenCalledOnce();
  },
);

test("signs of a font that the machine lacks are drawn with others", async () => {
  // The spy still lets the text be drawn, and it sits on the prototype because the context is made
  // inside `paintSlide`.
  const fillText = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, "fillText");
  const words = { textBody: textBody([paragraph("4\uf036", { defFontFamily: "Webdings" })]) };
  await paintSlide(slideOf([shapeAt([0, 0, 100, 100], words)]));
  // Trials come first.
  expect(fillText.mock.lastCall?.[0]).toBe("⏵⏷");
  fillText.mockRestore();
});

test("the canvas takes the slide's size, in whole pixels of the device", async () => {
  const canvas = document.createElement("canvas");
  await renderSlide(canvas, slideOf([]), 12_192_000, 6_858_000, { dpr: 2 });
  // No width is given and the canvas is not in the page, so its `offsetWidth` is 0 and the default
  // of 960 holds. The height follows as 540, and two device pixels to each CSS pixel make 1920 by
  // 1080.
  expect([canvas.width, canvas.height, canvas.style.width]).toEqual([1920, 1080, "960px"]);
  expect(colourAt(canvas, 1919, 1079)).toBe("999");
});

test("of two paintings only the one that was asked for last touches the canvas", async () => {
  const canvas = document.createElement("canvas");
  const onPaintComplete = vi.fn();
  const paint = (color: string) => {
    // The tiny picture gives both paintings something to load, and lies far from the point that is
    // read.
    const slide = slideOf([pictureAt([0, 0, 1, 1])], { background: solid(color) });
    return renderSlide(canvas, slide, slideSide, slideSide, {
      width: 100,
      dpr: 1,
      fetchImage,
      onPaintComplete,
    });
  };
  const results = await Promise.all([paint("FF0000"), paint("0000FF")]);
  // The painting that was overtaken resolves with the canvas too instead of rejecting, but it does
  // not report completion.
  expect(results).toEqual([canvas, canvas]);
  expect(onPaintComplete).toHaveBeenCalledOnce();
  expect(colourAt(canvas, 50, 50)).toBe("009");
});

test("a slide that cannot be painted says so, and is heard of", async () => {
  const failure = new Error("out of order");
  const onPictureFailure = vi.fn();
  const errorPlaceholder = vi.fn(() => undefined);
  // Fonts are needed by the slide as a whole, so this failure leaves nothing to paint but the
  // placeholder.
  const fontSources = { names: new Map(), ensure: () => Promise.reject(failure) };
  // The promise still resolves; the failure reaches the caller through the two callbacks.
  await paintSlide(slideOf([]), { errorPlaceholder, onPictureFailure, fontSources });
  expect(onPictureFailure).toHaveBeenCalledExactlyOnceWith(failure);
  expect(errorPlaceholder).toHaveBeenCalledWith(
    expect.objectContaining({ message: failure.message }),
  );
});

test("a chart that can't be had is missing alone", async () => {
  const failure = new Error("out of order");
  const onPictureFailure = vi.fn();
  const fontSources = {
    names: new Map(),
    ensure: async (needs: Iterable<{ readonly text?: string }>) => {
      // Only the chart has this word, in its title, so the fonts for the rest of the slide are
      // still found.
      for (const { text } of needs) if (text?.includes("Sales")) throw failure;
    },
  };
  // Borrows the frame of a shape and drops its type, so that the chart can set its own.
  const { type: _type, ...frame } = shapeAt([0, 0, 50, 50]);
  const chart = testChart({ title: "Sales" });
  const slide = slideOf([
    { ...frame, type: "chart", chart },
    shapeAt([60, 60, 40, 40], { fill: solid("FF0000") }),
  ]);
  const at = await paintSlide(slide, { onPictureFailure, fontSources });
  expect(onPictureFailure).toHaveBeenCalledExactlyOnceWith(failure);
  expect(at(80, 80)).toBe("900");
});

test("a slide that could not be read says so in the words of the page", async () => {
  const errorPlaceholder = vi.fn(() => ({ title: "Broken", detail: null }));
  const onPaintComplete = vi.fn();
  const slide = slideOf([], { index: 4, slideNumber: 5, parseError: "x".repeat(2000) });
  const at = await paintSlide(slide, { errorPlaceholder, onPaintComplete });
  // Of the 2000 letters 1021 are kept, and with the ellipsis that makes 1024 bytes in UTF-8.
  expect(errorPlaceholder).toHaveBeenCalledExactlyOnceWith({
    kind: "slide",
    slideIndex: 4,
    slideNumber: 5,
    message: `${"x".repeat(1021)}…`,
  });
  expect(at(1, 1)).toBe("999");
  // A slide that shows only its error counts as painted.
  expect(onPaintComplete).toHaveBeenCalledOnce();
});

/**
 * An effect that the engine doesn't know makes it refuse this picture, although the file itself
 * can be loaded.
 */
const refused = pictureAt([0, 0, 50, 50], {
  blipEffects: [{ type: "unsupported", effect: "sparkle" }],
});

test("pictures that are missing or refused leave a sign, and the others on the slide", async () => {
  const missing = pictureAt([0, 0, 50, 50], { imagePath: "missing.png" });
  const slide = slideOf([missing, refused, pictureAt([0, 50, 100, 50])]);
  const onPictureFailure = vi.fn();
  const at = await paintSlide(slide, { fetchImage, onPictureFailure });
  // Both failed pictures have this frame, and anything but white shows that a sign was left there.
  expect(at(25, 25)).not.toBe("999");
  expect([at(25, 75), at(75, 75)]).toEqual(["900", "009"]);
  expect(onPictureFailure).toHaveBeenCalledTimes(2);
});

test("an element that fails costs only itself", async () => {
  const onPictureFailure = vi.fn();
  const fill = { fillType: "solid", color: "FF0000" } as const;
  const [broken, whole] = [
    shapeAt([50, 0, -20, 50], { fill }),
    shapeAt([0, 50, 100, 50], { fill }),
  ];
  const at = await paintSlide(slideOf([broken, whole]), { onPictureFailure });
  expect([at(40, 20), at(40, 70), onPictureFailure.mock.calls.length]).toEqual(["999", "900", 1]);
});

test("a refused picture is a failure when nobody else is told of it", async () => {
  const canvas = new OffscreenCanvas(1, 1);
  const onPaintComplete = vi.fn();
  const slide = slideOf([refused, shapeAt([50, 50, 50, 50], { fill: solid("0000FF") })]);
  const options = { width: 100, dpr: 1, fetchImage, onPaintComplete };
  const painting = renderSlide(canvas, slide, slideSide, slideSide, options);
  // Without `onPictureFailure` the promise rejects, but only after the rest of the slide is
  // painted: the blue shape is there, while completion is not reported.
  await expect(painting).rejects.toMatchObject({ code: "unsupported-image-effect" });
  expect(colourAt(canvas, 75, 75)).toBe("009");
  expect(onPaintComplete).not.toHaveBeenCalled();
});

test.each([
  ["leaves a part of its frame free", { l: 0.5 }, ["999", "999", "900", "009"]],
  ["is cut at its frame", { l: -1, r: -0.25 }, ["999", "009", "009", "009"]],
])("a picture %s", async (_name, fillRect, colours) => {
  const at = await paintSlide(slideOf([pictureAt([20, 0, 80, 100], { fillRect })]), { fetchImage });
  // The frame runs from 20 to 100. With `l` at 0.5 the picture begins at 60 and changes colour at
  // 80. With -1 and -0.25 it runs from -60 to 120 and changes at 30, so 40 and beyond are blue,
  // and 10 stays white because it is outside the frame.
  expect([10, 40, 70, 90].map((x) => at(x, 50))).toEqual(colours);
});

test("a picture that keeps its shape stands in the middle of its frame", async () => {
  const slide = slideOf([pictureAt([0, 0, 100, 20], { keepsShape: true })]);
  const at = await paintSlide(slide, { fetchImage });
  // The height of 20 limits the picture, so it reaches neither 30 nor 70, and its two halves meet
  // at 50.
  expect([30, 45, 55, 70].map((x) => at(x, 10))).toEqual(["999", "900", "009", "999"]);
});

test.each<[string, Partial<ImageFill>, string]>([
  ["as it is", {}, "900"],
  ["changed for the size at which it shows", { blipEffects: [{ type: "grayscale" }] }, "222"],
])("a picture fills a chart %s", async (_name, look, colour) => {
  const chartFill = { ...pictureFill, ...look };
  const chart = testChart({ authoredWithoutSeries: true, chartFill });
  const { type: _type, ...frame } = shapeAt([0, 0, 100, 100]);
  const at = await paintSlide(slideOf([{ ...frame, type: "chart", chart }]), { fetchImage });
  // The right side has to differ from the left, which shows that the whole picture is spread over
  // the chart.
  expect([at(10, 50), at(90, 50)]).toEqual([colour, expect.not.stringMatching(colour)]);
});

test("a veil lies over everything", async () => {
  const slide = slideOf([shapeAt([0, 0, 100, 100], { fill: solid("FF0000") })]);
  const at = await paintSlide(slide, { dim: { color: "#000000", opacity: 0.6 } });
  // Black at 0.6 leaves 0.4 of the red, 102 of 255, which is 3.6 on a scale to 9 and reads as 4.
  expect(at(50, 50)).toBe("400");
});

test("texts tell which element they belong to, and where it has turned them", async () => {
  const runs: SlideTextRunReport[] = [];
  const text = (words: string) => textBody([paragraph(words)]);
  const cells = [{ textBody: text("cell") }, { textBody: text("next") }];
  const table = tableOf([0, 50, 80, 20], [40, 40], [{ height: 20, cells }], { id: "8" });
  const turned = shapeAt([20, 0, 60, 20], { id: "7", rotation: 90, textBody: text("shape") });
  // The arrow's text stands at its blunt end, which is on the right when it is mirrored.
  const mirrored = shapeAt([0, 80, 40, 20], {
    geometry: "homePlate",
    flipH: true,
    textBody: text("arrow"),
  });
  // Sources belong to elements by index, so the second entry makes the turned shape one of the
  // layout.
  const slide = slideOf([shapeAt([0, 0, 1, 1]), turned, table, mirrored], {
    elementSources: [{ origin: "slide" }, { origin: "layout" }],
  });
  await paintSlide(slide, {}, (run) => runs.push(run));
  // The list must match in length too: the first shape has no text and gives no report. Frames are
  // told as they are before turning, with the rotation beside them. The arrow's point is 10 deep
  // and its text takes half of that, so it is 35 wide and, once mirrored, starts at 5.
  expect(runs).toMatchObject([
    {
      text: "shape",
      shapeId: "7",
      elementIndex: 1,
      origin: "layout",
      rotation: 90,
      shapeX: 20,
      shapeY: 0,
      shapeW: 60,
      shapeH: 20,
    },
    { text: "cell", shapeId: "8", tableCell: { row: 0, column: 0 }, cellHorzOverflow: "clip" },
    { text: "next", elementIndex: 2, tableCell: { row: 0, column: 1 }, shapeX: 40 },
    { text: "arrow", shapeX: 5, shapeW: 35, rotation: 0 },
  ]);
});

test("text of diagrams that has no colour is readable on a dark slide", async () => {
  // Full blocks colour the whole area of a letter, so one pixel is enough to read the text's
  // colour.
  const block = textBody([paragraph("\u2588\u2588\u2588\u2588")]);
  const at = async (inDiagram: boolean) => {
    const shape = shapeAt([0, 0, 100, 20], { textBody: block, inDiagram });
    return (await paintSlide(slideOf([shape], { background: solid("101010") })))(10, 6);
  };
  // The ground would read as "111", so "000" is really the black text and not the bare slide.
  expect([await at(true), await at(false)]).toEqual(["999", "000"]);
});

test("text may turn on its own, or not with its shape", async () => {
  const text = (look: Partial<TextBody>) => textBody([paragraph("text")], look);
  const shapes = [
    shapeAt([0, 0, 40, 20], { rotation: 180, textBody: text({ rotation: 180 }) }),
    shapeAt([50, 0, 40, 20], { rotation: 90, textBody: text({ upright: true }) }),
    shapeAt([0, 30, 40, 20], { textBody: text({ rotation: 90 }) }),
    shapeAt([50, 30, 10, 40], {
      textBody: text({ rotation: 270 }),
      textRect: shapeAt([35, 45, 40, 10]),
    }),
  ];
  const runs: SlideTextRunReport[] = [];
  await paintSlide(slideOf(shapes), {}, (run) => runs.push(run));
  // The turns of shape and text are added and not reduced, hence 360. Upright text in a shape
  // turned by 90 gets the box that the turned shape fills: around the middle at 70 it is 20 wide
  // and starts at 60. Text turned by 90 alone swaps width and height in the same way, while a
  // `textRect` is taken as it is given.
  expect(runs).toMatchObject([
    { rotation: 360, shapeX: 0, shapeW: 40 },
    { rotation: 0, shapeX: 60, shapeW: 20, shapeH: 40 },
    { rotation: 90, shapeX: 10, shapeW: 20, shapeH: 40 },
    { rotation: 270, shapeX: 35, shapeW: 40, shapeH: 10 },
  ]);
});

test("where an equation cannot be typeset, its stand-in is painted", async () => {
  const equation = { type: "math", nodes: [], display: false } as const;
  const standIn = shapeAt([0, 0, 100, 50], { fill: solid("0000FF") });
  const host = shapeAt([0, 0, 100, 50], {
    fill: solid("FF0000"),
    textBody: textBody([{ ...paragraph(""), runs: [equation] }]),
    mathFallback: { before: 0, after: 0, elements: [standIn] },
  });
  const math: MathRenderer = {
    loadMathJax: async () => {},
    mathMLToSvg: async () => Promise.reject(new Error("no fonts")),
  };
  const slide = slideOf([host]);
  expect((await paintSlide(slide, { math }))(50, 25)).toBe("009");
  expect((await paintSlide(slide))(95, 45)).toBe("900");
});
