/*
 * Takes PptxPresentation through whole loads in a page, with real workers and small decks built in
 * memory. The tests follow a deck from load over its slides, runs and pictures to destroy, then
 * its progressive arrival, the errors of unusable files, a worker that crashes while reading, and
 * painting where no painting worker starts. Each loaded deck is destroyed, which also lets the
 * tests check what a closed deck refuses.
 */
import type { ModelSource } from "@orvane/core/source/model-source";
import { deck, element, frame, paragraph, shape, sheet } from "@orvane/parsers/pptx/deck.fixture";
import { expect, test, vi } from "vitest";
import { PptxPresentation } from "./pptx-presentation.ts";

/**
 * One shape with id 7 at 10, 20 and 300 by 40 in size; the bounds test expects these numbers back.
 */
const slide = (text: string) =>
  sheet("p:sld", shape(7, frame(10, 20, 300, 40), { text: paragraph(text) }));

/**
 * One slide with text, one hidden and one with broken XML. The copy made by slice has a buffer of
 * exactly its own length, which load can take.
 */
const threeSlides = () =>
  deck(
    [slide("One"), element("p:sld", "", 'show="0"'), "<p:sld broken"],
    { 1: ["p image ../media/dot.png"] },
    { "ppt/media/dot.png": new Uint8Array([1, 2, 3]) },
  ).slice().buffer;

test("a deck tells its facts, hands out its slides and their pictures, and what failed", async () => {
  const file = threeSlides();
  const presentation = await PptxPresentation.load(file, { mode: "main" });
  expect(presentation).toMatchObject({ slideCount: 3, slideWidth: 1000, slideHeight: 500 });
  // The broken slide counts as available too: it holds its place with a parse error, so the
  // indexes of the others stay right.
  expect(presentation).toMatchObject({ availableSlideCount: 3, layoutComplete: true });
  expect([0, 1].map((index) => presentation.isHidden(index))).toEqual([false, true]);
  // The number is the deck's own and not the index plus one.
  expect(presentation.slideAt(0)?.slideNumber).toBe(5);
  // No element has the id 8, so it is left out without an error.
  expect(await presentation.getElementBoundsByIds(0, ["7", "8"])).toEqual([
    { elementId: "7", bounds: { x: 10, y: 20, width: 300, height: 40, rotation: 0 } },
  ]);
  const runs = await presentation.collectSlideRuns(0, 500);
  expect(runs.map(({ text }) => text).join("")).toBe("One");
  expect(presentation.partFailures).toMatchObject([{ slideIndex: 2 }]);

  const picture = await presentation.paintOptions.fetchImage("ppt/media/dot.png", "image/png");
  expect(picture.type).toBe("image/png");
  expect(new Uint8Array(await picture.arrayBuffer())).toEqual(new Uint8Array([1, 2, 3]));
  presentation.destroy();
  // destroy closes the reader, so the fetch functions that callers still hold reject from then on.
  await expect(presentation.paintOptions.fetchMedia("ppt/media/dot.png")).rejects.toThrow("closed");
  // The caller's bytes are still the caller's.
  expect(file.byteLength).toBeGreaterThan(0);
});

test("with progressive layout a deck is there with its first slide, and tells of the others", async () => {
  const onLayoutPartial = vi.fn();
  const onLayoutComplete = vi.fn();
  const presentation = await PptxPresentation.load(threeSlides(), {
    progressiveLayout: true,
    onLayoutPartial,
    onLayoutComplete,
  });
  // load waits for the first publication here, not for the last.
  expect(presentation.availableSlideCount).toBe(1);
  await presentation.waitUntilLayoutComplete();
  // Three slides give two partial calls: the third slide completes the layout and is told through
  // onLayoutComplete, which gets no argument on success.
  expect(onLayoutPartial.mock.calls).toEqual([
    [{ availableUnits: 1, exact: false }],
    [{ availableUnits: 2, exact: false }],
  ]);
  expect(onLayoutComplete.mock.calls).toEqual([[]]);
  presentation.destroy();
});

test("failures of the file arrive as what they are", async () => {
  const onResourceMetrics = vi.fn();
  await expect(
    PptxPresentation.load(new TextEncoder().encode("no package").buffer, { onResourceMetrics }),
  ).rejects.toMatchObject({ name: "OoxmlError", code: "not-ooxml" });
  // A file that fails before any deck exists still yields one metrics report, with the same code
  // as the error.
  expect(onResourceMetrics.mock.calls).toMatchObject([
    [{ outcome: { kind: "failed", code: "not-ooxml" } }],
  ]);
  await expect(
    PptxPresentation.load(threeSlides(), { resourceLimits: { maxArchiveEntries: 3 } }),
  ).rejects.toMatchObject({
    name: "OoxmlResourceLimitError",
    details: { violation: { resource: "archive", metric: "entry-count", limit: 3 } },
  });
});

test("what crashes the worker is left out, and another worker reads on", async () => {
  const startWorker = vi.fn(
    () => new Worker(new URL("./crashing.worker.fixture.ts", import.meta.url), { type: "module" }),
  );
  const source: ModelSource<"pptx"> = { target: "pptx", claim: () => true, startWorker };
  const presentation = await PptxPresentation.load(new ArrayBuffer(0), { legacyPpt: source });
  // The slide at index 1 brings the worker down. It is replaced by an empty slide with the error's
  // message, and reading starts again at index 2, the number of slides held by then.
  expect([0, 1, 2].map((index) => presentation.slideAt(index)?.parseError)).toEqual([
    undefined,
    expect.stringContaining("out of memory"),
    undefined,
  ]);
  // The first worker and its one successor; the pictures below have not been asked for yet.
  expect(startWorker).toHaveBeenCalledTimes(2);

  const { fetchImage } = presentation.paintOptions;
  // A picture can crash the worker as well. That request fails, and the next one is answered by a
  // new worker.
  await expect(fetchImage("huge.png", "image/png")).rejects.toThrow("out of memory");
  expect((await fetchImage("small.png", "image/png")).size).toBe(1);
  presentation.destroy();
});

test("where no worker starts, slides are painted on the page's thread", async () => {
  // This worker throws as soon as it runs, so the painter is not usable and paintSlide goes on to
  // renderSlide.
  const startPaintingWorker = () => new Worker("data:text/javascript,throw 1");
  const presentation = await PptxPresentation.load(threeSlides(), { startPaintingWorker });
  const canvas = document.createElement("canvas");
  const onTextRun = vi.fn();
  const paint = (width: number) =>
    presentation.paintSlide(canvas, presentation.slideAt(0)!, { width, dpr: 1 }, onTextRun);
  await paint(100);
  expect(canvas.width).toBe(100);
  expect(onTextRun).toHaveBeenCalled();
  presentation.destroy();
  // Painting after destroy returns early without an error, so the canvas keeps its width of 100
  // instead of taking 200.
  await paint(200);
  expect(canvas.width).toBe(100);
});
