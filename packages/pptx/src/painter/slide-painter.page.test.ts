/*
 * Runs the painter with real workers in a browser page and judges it by its results: pixels and
 * text runs against `renderSlide` on the page, what becomes of overtaken paints, and which slides
 * survive a worker that comes down. The first two tests use the real painting worker. The others
 * put in a fixture that answers without painting, so that they examine only the queue and the
 * restarts. `openPainter` leaves its painter in a shared variable, from which it is destroyed
 * after each test.
 */
import { copyCanvas } from "@orvane/core/canvas/canvas-copy.fixture";
import { testChart } from "@orvane/core/chart/classic/test-chart.fixture";
import { embeddedFamilyName, loadEmbeddedFace } from "@orvane/core/fonts/embedded-face";
import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { buildSentinelFont } from "@orvane/core/fonts/route-sentinels";
import { SourceFonts } from "@orvane/core/fonts/sources/source-fonts";
import type { Slide } from "@orvane/core/models/slide";
import { OfficeFonts } from "@orvane/drawing/fonts/office-fonts";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import { renderSlide } from "@orvane/drawing/paint/render-slide";
import {
  filmAt,
  pictureAt,
  shapeAt,
  slideOf,
  slideSide,
  tableOf,
  twoColourPicture,
} from "@orvane/drawing/paint/slide.fixture";
import { paragraph, textBody } from "@orvane/drawing/text/text-canvas.fixture";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { createDeckPainter, type PainterOptions } from "./deck-painter.ts";
import { paintBeside } from "./paint-beside.ts";
import type { SlidePainter } from "./slide-painter.ts";

/**
 * Goes through `decodeSvg`, the way by which the worker has the page draw what it cannot.
 */
const vector = `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><circle cx="4" cy="4" r="4" fill="#080"/></svg>`;
/**
 * Any path that does not end in ".svg" gives the two-coloured picture, so the poster and the media
 * of the film are served as well.
 */
const fetchImage = async (path: string) =>
  path.endsWith(".svg") ? new Blob([vector]) : twoColourPicture();

/**
 * Holds one painter at a time: a second `openPainter` in the same test would leave the first one
 * running.
 */
let painter: SlidePainter;
afterEach(() => painter.destroy());

/**
 * The defaults have no font sources and no settings; a test changes only the options that it is
 * about.
 */
function openPainter(options: PainterOptions = {}): SlidePainter {
  const facts = { slideCount: 9, slideWidth: slideSide, slideHeight: slideSide, slides: [] };
  const fonts = { sourceFonts: new SourceFonts([]), officeFonts: new OfficeFonts() };
  const sources = { facts, settings: {}, ...fonts, fetchImage };
  painter = createDeckPainter({ ...options }, sources);
  return painter;
}

function pixelsOf(canvas: HTMLCanvasElement): Uint8ClampedArray {
  return copyCanvas(canvas).getImageData(0, 0, canvas.width, canvas.height).data;
}

test("a slide looks the same, whoever paints it", async () => {
  // A face under a name of its own, registered on the page only. The worker can draw with it only
  // if the painter passes registered faces on, and its text would differ if that failed.
  const family = embeddedFamilyName();
  const bytes = buildSentinelFont(512, 900, 300, 700, 0, "Own");
  const face = await loadEmbeddedFace({ weight: 400, style: "normal", bytes }, undefined, family);
  const box = { ...shapeAt([50, 60, 45, 35]), type: "chart" } as const;
  const cells = [{ textBody: textBody([paragraph("Cell")]) }, { textBody: textBody([]) }];
  // One of each kind that takes a different way to the canvas: embedded and office fonts, a
  // bitmap, an SVG, a film with its poster, a table and a chart.
  const slide = slideOf([
    shapeAt([0, 0, 60, 12], { textBody: textBody([paragraph("Own", { defFontFamily: family })]) }),
    shapeAt([0, 14, 60, 12], {
      textBody: textBody([paragraph("Wide", { defFontFamily: "Calibri" })]),
    }),
    pictureAt([60, 0, 20, 20]),
    pictureAt([80, 0, 20, 20], { imagePath: "a.svg", mimeType: "image/svg+xml" }),
    filmAt([60, 22, 38, 30], { posterPath: "a.png", posterMimeType: "image/png", mediaPath: "a" }),
    tableOf([0, 60, 45, 20], [30, 15], [{ height: 2, cells }]),
    { ...box, chart: testChart({}) },
  ]);
  const [here, beside] = [document.createElement("canvas"), document.createElement("canvas")];
  const runs: Record<"here" | "beside", SlideTextRunReport[]> = { here: [], beside: [] };
  const tables: number[] = [];
  const options = { width: 300, dpr: 2 };
  const officeFonts = new OfficeFonts();
  // The painter on the page gets the same loader directly that the worker reaches through
  // `readPart`.
  const own = { ...options, officeFonts, fetchImage, fetchMedia: fetchImage };
  await renderSlide(here, slide, slideSide, slideSide, own, (run) => runs.here.push(run));
  const reports = { onTableExtent: (index: number) => tables.push(index) };
  await paintBeside(openPainter(), beside, slide, { ...options, ...reports }, (run) =>
    runs.beside.push(run),
  );
  // 300 wide at a density of 2 makes 600 pixels, and the slide is square.
  expect([beside.width, beside.height]).toEqual([600, 600]);
  expect(runs.beside).toEqual(runs.here);
  expect(tables).toEqual([]);
  const [wanted, painted] = [pixelsOf(here), pixelsOf(beside)];
  // Each channel may be off by up to 8 of 255, but not a single one by more. Missing pixels would
  // compare as equal, which is why the size is checked first.
  const differing = wanted.filter((value, at) => Math.abs(value - painted[at]!) > 8).length;
  expect(differing).toBe(0);
  // The face is registered for the whole page and would otherwise still be there for the tests
  // that follow.
  if (face.kind === "loaded") releaseRegisteredFaces([face.face]);
});

test("what was overtaken is given up, and the worker keeps the slides that it was given", async () => {
  const slide = slideOf([shapeAt([0, 0, 60, 12], { textBody: textBody([paragraph("Text")]) })]);
  const canvas = document.createElement("canvas");
  const onPaintComplete = vi.fn();
  const paint = (width: number) =>
    paintBeside(openedOnce, canvas, slide, { width, dpr: 1, onPaintComplete });
  const openedOnce = openPainter();
  // None of the three is awaited before the next begins, so the first two are overtaken on their
  // canvas. They still have to resolve, or `Promise.all` would fail.
  await Promise.all([paint(100), paint(200), paint(300)]);
  expect(onPaintComplete).toHaveBeenCalledTimes(1);
  expect(canvas.width).toBe(300);
  // The same slide object goes out without its JSON this time, so this succeeds only if the worker
  // has kept it.
  await paint(120);
  expect(canvas.width).toBe(120);
});

describe("a slide that brings the worker down", () => {
  const request = { width: 100, height: 100, dpr: 1, wantsRuns: true, wantsPicture: true };
  const workers: Worker[] = [];
  // The fixture reports an error and then loops for ever, so it can give no further answer; the
  // error event is all that the page gets from it.
  const onDownfall = vi.fn();
  beforeEach(() => {
    workers.length = 0;
    const startPaintingWorker = () => {
      const url = new URL("./crashing.worker.fixture.ts", import.meta.url);
      const worker = new Worker(url, { type: "module" });
      // Added before the painter gets the worker, so that `onDownfall` runs ahead of the painter's
      // own listeners.
      worker.addEventListener("error", onDownfall);
      workers.push(worker);
      return worker;
    };
    openPainter({ startPaintingWorker });
  });

  // The fixture looks for the quoted name in the slide's JSON, where the shape's `id` puts it.
  const slideCalled = (id: string, index: number) =>
    slideOf([shapeAt([0, 0, 1, 1], { id })], { index });

  test("costs only itself, whoever asks for it", async () => {
    // `map` hands over the position too, so the slides get the indexes 0, 1 and 2, and the two
    // fine ones are different slides.
    const [one, crash, other] = ["fine", "crash", "fine"].map(slideCalled) as [Slide, Slide, Slide];
    const paint = (slide: Slide) => painter.paint(slide, request, () => true);
    // The crashing slide is asked for twice in one go, and both callers have to hear of the
    // failure.
    const outcomes = await Promise.allSettled([one, crash, other, crash].map(paint));
    const [fine, failed] = ["fulfilled", "rejected"];
    expect(outcomes.map(({ status }) => status)).toEqual([fine, failed, fine, failed]);
    await expect(paint(crash)).rejects.toThrow("The slide cannot be painted");
    await paint(other);
    // Two workers fall to the crashing slide before it is refused, and the third serves the rest.
    // Asking for it once more just above has started no fourth.
    expect(workers.length).toBe(3);
    expect(painter.isUsable).toBe(true);
  });

  test.each([1, 2])("costs nothing once the reader has left it in try %i", async (lastTry) => {
    let isInSight = true;
    // Decides at the moment of the fall whether the reader is still there. With `lastTry` 1, the
    // first fall finds 1 < 1 false and the slide is dropped; with 2, it finds 1 < 2 true, and only
    // the second fall ends it.
    onDownfall.mockImplementation(() => {
      isInSight = workers.length < lastTry;
    });
    await painter.paint(slideCalled("fine", 0), request, () => true);
    // Out of sight means overtaken: the paint resolves with nothing where it would otherwise be
    // refused.
    expect(await painter.paint(slideCalled("crash", 1), request, () => isInSight)).toBe(undefined);
    // Each of these waits in the worker for the other. They finish only if the new worker is given
    // both at once; sent one by one, the first would never be answered.
    const pair = [2, 3].map((index) => slideCalled("pair", index));
    await Promise.all(pair.map((slide) => painter.paint(slide, request, () => true)));
    // One worker for each fall and one that paints the pair: 2 for the first case, 3 for the
    // second.
    expect(workers.length).toBe(lastTry + 1);
  });
});
