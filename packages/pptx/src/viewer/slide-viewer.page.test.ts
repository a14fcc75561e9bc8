/*
 * Drives the slide viewer in a real page: turning, zooming, searching, hidden slides and the sharp
 * close-up of a zoomed slide. Every test gets a fresh container and canvas, and `open` puts a
 * viewer on them with a deck whose slides carry their own index as text, which `shownText` reads
 * back. The cleanup is a test as well: after `destroy` the container must hold the caller's canvas
 * alone, and no error may have been reported.
 */
import { copyCanvas } from "@orvane/core/canvas/canvas-copy.fixture";
import type { Slide } from "@orvane/core/models/slide";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deckOf, slideRecords, textBox } from "./slide-records.fixture.ts";
import { PptxViewer, type PptxViewerOptions } from "./slide-viewer.ts";

let container: HTMLElement;
let canvas: HTMLCanvasElement;
let viewer: PptxViewer;
const onError = vi.fn();

beforeEach(() => {
  onError.mockReset();
  container = document.createElement("div");
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:960px;height:270px";
  canvas = document.createElement("canvas");
  container.append(canvas);
  document.body.append(container);
});

afterEach(() => {
  viewer.destroy();
  expect([...container.children]).toEqual([canvas]);
  container.remove();
  expect(onError).not.toHaveBeenCalled();
});

/**
 * One slide is made for each flag. The viewer is assigned before the load, so that the cleanup can
 * destroy it even if loading fails; the options come last and may override the common ones, as
 * `dpr` does below.
 */
async function open(hidden: readonly boolean[], options: PptxViewerOptions): Promise<void> {
  const slides = hidden.map(
    (isHidden, index): Partial<Slide> => ({
      elements: [textBox(`Slide ${index}`)],
      hidden: isHidden,
    }),
  );
  const common = {
    width: 480,
    dpr: 1,
    enableTextSelection: true,
    legacyPpt: slideRecords,
    onError,
  };
  viewer = new PptxViewer(canvas, { ...common, ...options });
  await viewer.load(deckOf(slides));
}

/**
 * Gives undefined while no slide is there, so that it can be polled.
 */
const shownText = () => container.querySelector("[data-slide-index]")?.textContent;

test("one slide is shown at a time, in the size that is asked for", async () => {
  const onSlideChange = vi.fn();
  const onScaleChange = vi.fn();
  await open([false, false, false], { onSlideChange, onScaleChange, zoomMax: 1.5 });
  expect([shownText(), canvas.width, canvas.height]).toEqual(["Slide 0", 480, 270]);
  expect(onSlideChange.mock.calls).toEqual([[0, 3, true]]);

  // Whoever turns two pages at once wants the second.
  await Promise.all([viewer.nextSlide(), viewer.goToSlide(7)]);
  // 7 is clamped to the last index, 2.
  expect([viewer.slideIndex, shownText()]).toEqual([2, "Slide 2"]);
  expect(onSlideChange.mock.lastCall).toEqual([2, 3, true]);

  await viewer.setScale(10);
  // The scale 10 is held at `zoomMax`: 1.5 times the slide's 960 pixels is 1440.
  expect(canvas.getBoundingClientRect().width).toBe(1440);
  await viewer.fitPage();
  // The container is 270 pixels high and the slide 540 at scale 1, so height decides: 0.5, which
  // makes 480 by 270.
  expect([canvas.width, canvas.height]).toEqual([480, 270]);
  expect(onScaleChange.mock.calls).toEqual([[1.5], [0.5]]);

  expect(await viewer.findText("slide 1")).toHaveLength(1);
  expect((await viewer.findNext())?.location).toEqual({ slide: 1 });
  // `findNext` settles with the match, while the viewer turns to its slide without being waited
  // for. Hence the polling.
  await expect.poll(shownText).toBe("Slide 1");
  await expect.poll(() => container.querySelector("[data-overlay=highlight] mark")).not.toBeNull();
});

// In the first row the viewer opens on 1, as 0 is hidden. Turning on passes 2 and gives 3, and
// then stays there because only 4 follows; turning back passes 2 and gives 1, and stays again.
test.each([
  ["are passed over", [true, false, true, false, true], [1, 3, 3, 1, 1]],
  [
    "are shown where there are no others, until the reader picks one",
    [true, true],
    [0, 0, 0, 0, 0],
  ],
])("hidden slides %s", async (_name, hidden, expected) => {
  await open(hidden, { mode: "main", hiddenSlideMode: "skip", progressiveLayout: true });
  const seen = [viewer.slideIndex];
  for (const turn of ["nextSlide", "nextSlide", "prevSlide", "prevSlide"] as const) {
    await viewer[turn]();
    seen.push(viewer.slideIndex);
  }
  expect(seen).toEqual(expected);
  await viewer.setHiddenSlideMode("show");
  await viewer.goToSlide(0);
  expect(shownText()).toBe("Slide 0");
});

test("a slide that is zoomed far is sharp where it is seen, and costs no more than that", async () => {
  const dpr = 4;
  container.style.overflow = "auto";
  await open([false], { dpr });
  const box = { ...textBox(""), fill: { fillType: "solid", color: "FF0000" } } as const;
  await viewer.load(deckOf([{ elements: [box] }]));
  await viewer.setScale(4);
  // At scale 4 and four device pixels to one of CSS, the whole slide would take 15360 by 8640
  // pixels. The caller's canvas stays far smaller, and a second one covers the part in view.
  const canvases = () => [...container.querySelectorAll("canvas")];
  await vi.waitFor(() => expect(canvases()).toHaveLength(2));
  container.scrollTo(300, 300);
  await vi.waitFor(() => expect(canvases()[1]?.style.left).toBe("300px"));

  const closeUp = canvases()[1]!;
  expect(canvas.width * canvas.height).toBeLessThan(4.1e6);
  expect(closeUp.width * closeUp.height).toBeLessThan(1.6 * 960 * 270 * dpr ** 2);
  // An inch is 384 pixels of the page; the box begins there.
  const edge = (384 - 300) * dpr;
  // Pixels 335 and 336 of the close-up, the last white one and the first red one. A copy that was
  // merely enlarged would blend them.
  const { data } = copyCanvas(closeUp).getImageData(edge - 1, 800, 2, 1);
  expect([...data]).toEqual([255, 255, 255, 255, 255, 0, 0, 255]);
});
