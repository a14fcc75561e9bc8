/*
 * Runs the scrolling viewer in a real browser page, with decks made from plain slide records, and
 * checks what a reader would see: texts, positions, marks, links and media. Each test opens its
 * deck through open(), which stores the viewer for the shared teardown. That teardown destroys the
 * viewer, checks that it left nothing in the container, and fails the test if an error was
 * reported to the shared onError. Scrolling, painting and loading settle at their own pace, so
 * most expectations poll; those that don't check effects that must already be there.
 */
import { copyCanvas } from "@orvane/core/canvas/canvas-copy.fixture";
import type { Slide, SlideElement } from "@orvane/core/models/slide";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { PptxScrollViewer, type PptxScrollViewerOptions } from "./scroll-viewer.ts";
import { deckOf, slideRecords, sound, textBox } from "./slide-records.fixture.ts";

let container: HTMLElement;
let viewer: PptxScrollViewer | undefined;
const onError = vi.fn();

beforeEach(() => {
  onError.mockReset();
  container = document.createElement("div");
  // Slides are 960 by 540 px, as large as they are at zoom 1.
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:1100px;height:700px";
  document.body.append(container);
});

// The container is checked after destroy() and before its own removal, so anything the viewer
// forgot to take away fails the test. A test that expects an error has to pass its own handler or
// reset the mock before it ends.
afterEach(() => {
  viewer?.destroy();
  viewer = undefined;
  expect(container.childElementCount).toBe(0);
  container.remove();
  expect(onError).not.toHaveBeenCalled();
});

async function open(
  slides: readonly (Partial<Slide> | undefined)[],
  options: PptxScrollViewerOptions = {},
): Promise<PptxScrollViewer> {
  // The test's options are spread last, so they can replace any of these, onError included.
  const common = { width: 960, dpr: 1, legacyPpt: slideRecords, onError };
  viewer = new PptxScrollViewer(container, { ...common, enableTextSelection: true, ...options });
  await viewer.load(deckOf(slides));
  return viewer;
}

/**
 * The text carries the index, so the order of texts on the page tells which slides are shown.
 */
const slideNamed = (index: number): Partial<Slide> => ({ elements: [textBox(`Slide ${index}`)] });
const tenSlides = Array.from({ length: 10 }, (_, index) => slideNamed(index));

/** The texts of the slides that are on the page, from the top. */
function shownTexts(): string[] {
  // Sorted by position, because the order of the elements in the document need not be the order on
  // the screen.
  const layers = [...container.querySelectorAll<HTMLElement>("[data-slide-index]")];
  return layers
    .sort((one, other) => one.getBoundingClientRect().top - other.getBoundingClientRect().top)
    .map(({ textContent }) => textContent);
}

test("a deck opens with its first slides, and tells which one is at the top", async () => {
  const onVisibleSlideChange = vi.fn();
  await open(tenSlides, { progressiveLayout: true, onVisibleSlideChange });
  // The first call comes with false as its third value; by the time the reader has scrolled it is
  // true.
  expect(onVisibleSlideChange.mock.calls[0]).toEqual([0, 10, false]);
  await expect.poll(shownTexts).toEqual(["Slide 0", "Slide 1", "Slide 2"]);
  viewer!.scrollToSlide(6);
  await expect.poll(shownTexts).toEqual(["Slide 5", "Slide 6", "Slide 7", "Slide 8"]);
  await expect.poll(() => onVisibleSlideChange.mock.lastCall).toEqual([6, 10, true]);

  // A second deck in the same viewer starts at its top, though the first was left at slide 6. It
  // has 1 + 10 = 11 slides.
  await viewer!.load(deckOf([slideNamed(42), ...tenSlides]));
  expect(shownTexts()[0]).toBe("Slide 42");
  await expect.poll(() => onVisibleSlideChange.mock.lastCall).toEqual([0, 11, true]);
});

test("slides that cannot be had say so in their place", async () => {
  const onFailure = vi.fn();
  // One unreadable slide is skipped; after two the rest is given up.
  const slides = [...tenSlides.slice(0, 2), undefined, undefined, ...tenSlides];
  // Its own handler replaces the shared one, as a failure is expected here and would otherwise
  // trip the teardown.
  await open(slides, { progressiveLayout: true, onError: onFailure });
  viewer!.scrollToSlide(10);
  // Matches the whole list of calls, so a second report of the same failure would fail too.
  await expect.poll(() => onFailure.mock.calls).toMatchObject([[{ message: "out of reach" }]]);
  const isWritten = (canvas: HTMLCanvasElement) => {
    const { width, height } = canvas;
    // getImageData throws for an area without width, so a canvas that has no size yet counts as
    // not written.
    if (width === 0) return false;
    const { data } = copyCanvas(canvas).getImageData(0, 0, width, height);
    return data.some((value) => value < 128);
  };
  const shown = () => Array.from(container.querySelectorAll("canvas"), isWritten);
  await expect.poll(shown).toEqual([true, true, true, true]);
});

test("hidden slides can be left out, and the reader stays where they were", async () => {
  const slides = tenSlides.map((slide, index) => ({
    ...slide,
    hidden: index === 2 || index === 5,
  }));
  await open(slides, { mode: "main" });
  // The container is fixed to the top of the window, so this is also the distance from the top of
  // the viewer.
  const top = () => {
    const slide = container.querySelector(`[data-slide-index="${viewer!.topVisibleSlide}"]`)!;
    return Math.round(slide.getBoundingClientRect().top);
  };
  viewer!.scrollToSlide(4);
  const scrollHost =
    container.querySelector<HTMLElement>("[data-slide-index]")!.offsetParent!.parentElement!;
  // Slide 4 is now 100 px past the top, a position that only survives if the offset within the
  // slide is kept and not just its index.
  scrollHost.scrollTop += 100;
  await expect.poll(top).toBe(-100);
  await viewer!.setHiddenSlideMode("skip");
  // Slide 5 has gone from between 4 and 6, and 10 - 2 = 8 slides remain visible. Slide 4 must
  // still be at -100, although slide 2 above it has vanished and moved everything up.
  expect(shownTexts()).toEqual(["Slide 3", "Slide 4", "Slide 6", "Slide 7"]);
  expect([viewer!.topVisibleSlide, top()]).toEqual([4, -100]);
  expect(viewer!.visibleSlideCount).toBe(8);
});

test("text is selected as it was written, and links lead where they say", async () => {
  const link = { kind: "internal", ref: "ppaction://hlinkshowjump?jump=nextslide" } as const;
  const onSelectionContextChange = vi.fn();
  await open(
    [
      { elements: [textBox("One line\nand another")] },
      { elements: [textBox("Go on", { hyperlink: link })] },
      ...tenSlides,
    ],
    { onSelectionContextChange },
  );
  getSelection()!.selectAllChildren(container.querySelector('[data-slide-index="0"]')!);
  await expect
    .poll(() => onSelectionContextChange.mock.lastCall)
    .toMatchObject([
      {
        kind: "text",
        text: expect.stringMatching(/^One line\nand another\n*$/),
        places: [{ slideIndex: 0, elementIndex: 0, elementId: "7", origin: "slide" }],
      },
    ]);
  // Marked text can hold back a click on a link, so the selection is cleared first.
  getSelection()!.empty();
  // It stands on the second slide, whichever is at the top.
  await userEvent.click(container.querySelector('[data-slide-index="1"] span')!);
  // The slide after 1 is 2. Counted from slide 0, which is at the top, the link would have led to
  // 1.
  await expect.poll(() => viewer!.topVisibleSlide).toBe(2);
});

test("all words of a link are known before it leads out", async () => {
  const hyperlink = { kind: "external", url: "https://evil.example/" } as const;
  const linked = textBox("bank.example", { hyperlink });
  if (linked.type !== "shape" || !linked.textBody) throw new Error("It has no text");
  // The same link is split over a bold and a plain run, which are painted as separate pieces of
  // text.
  const run = (text: string, bold: boolean) =>
    ({ type: "text", text, fontSize: 18, bold, hyperlink }) as const;
  const [paragraph] = linked.textBody.paragraphs;
  const runs = [run("https://bank", true), run(".example", false)];
  const textBody = { ...linked.textBody, paragraphs: [{ ...paragraph!, runs }] };
  // Here the link belongs to the shape and not to its text. The shape is put 3 inches down, away
  // from the other one.
  const button = { ...textBox("bank.example"), y: 3 * 914_400, hyperlink };
  // Refuses every link, so nothing is opened, while the calls record the address and the words.
  const mayOpenLink = vi.fn(() => false);
  await open([{ elements: [{ ...linked, textBody }, button] }], { mayOpenLink });
  const words = [...container.querySelectorAll("span")];
  const clickOn = (text: string) =>
    userEvent.click(words.find(({ textContent }) => textContent === text)!);
  // Only the second piece is clicked, yet the words of both must be handed over.
  await clickOn(".example");
  await expect
    .poll(() => mayOpenLink.mock.lastCall)
    .toEqual([hyperlink.url, "https://bank.example"]);
  await clickOn("bank.example");
  await expect.poll(() => mayOpenLink.mock.lastCall).toEqual([hyperlink.url, "bank.example"]);
});

test("a button leads on wherever it is clicked, unless its text is being marked", async () => {
  const hyperlink = { kind: "internal", ref: "ppaction://hlinkshowjump?jump=nextslide" } as const;
  await open([{ elements: [{ ...textBox("Next"), hyperlink }] }, ...tenSlides]);
  const word = container.querySelector<HTMLElement>('[data-slide-index="0"] span')!;
  await userEvent.hover(word);
  await expect.poll(() => getComputedStyle(word).cursor).toBe("pointer");
  getSelection()!.selectAllChildren(word);
  // A click made by script leaves the selection alone, while a real press of the mouse would clear
  // it before the click arrives.
  word.click();
  expect(viewer!.topVisibleSlide).toBe(0);
  getSelection()!.empty();
  await userEvent.click(word);
  expect(viewer!.topVisibleSlide).toBe(1);
});

test("links and films aren't reached through what lies over them", async () => {
  // In EMU. An inch is 96 px here, so the shared place covers 96 to 480 px across and 96 to 192 px
  // down.
  const inch = 914_400;
  const next = { kind: "internal", ref: "ppaction://hlinkshowjump?jump=nextslide" } as const;
  const upright = { rotation: 0, flipH: false, flipV: false };
  const place = { x: inch, y: inch, width: 4 * inch, height: inch, ...upright };
  const written = textBox("x\n".repeat(12));
  // Its text makes it far longer than its frame.
  const table: SlideElement = {
    ...place,
    type: "table",
    height: 1000,
    cols: [4 * inch],
    rows: [{ height: 1000, cells: [{ textBody: "textBody" in written && written.textBody }] }],
  } as SlideElement;
  // On slide 1 it covers the linked text, and moved to the corner it covers the sound on slide 2.
  const chart = { type: "chart", chart: { chartType: "pie", series: [] }, ...place };
  await open(
    [
      { elements: [{ ...textBox("Below"), y: 2 * inch, hyperlink: next }, table] },
      { elements: [textBox("Below", { hyperlink: next }), chart as unknown as SlideElement] },
      { elements: [sound, { ...chart, x: 0, y: 0 } as unknown as SlideElement] },
      { elements: [textBox("Free", { hyperlink: next })] },
      ...tenSlides,
    ],
    { mode: "main", enableMediaPlayback: true },
  );
  // Slide, point of the click, and the slide expected at the top afterwards. The point 120, 260 is
  // far below the table's frame, which is about 0.1 px high, but within the text that has grown
  // out of it. The last row is the counterpart: with nothing above the link, the click leads from
  // 3 to 4.
  for (const [slide, x, y, reached] of [
    [0, 120, 260, 0],
    [1, 110, 110, 1],
    [2, 40, 40, 2],
    [3, 110, 110, 4],
  ] as const) {
    viewer!.scrollToSlide(slide);
    const layer = () => container.querySelector(`[data-slide-index="${slide}"]`);
    // On slide 2 the layer only has to exist, as 0 children already pass; the others must have
    // their text before the click.
    await expect.poll(() => layer()?.childElementCount).toBeGreaterThan(slide === 2 ? -1 : 0);
    // Clicks a point of the slide's parent element, so that whatever lies topmost there receives
    // it.
    await userEvent.click(layer()!.parentElement!, { position: { x, y } });
    await expect.poll(() => viewer!.topVisibleSlide).toBe(reached);
  }
  expect(container.querySelector("video")).toBeNull();
});

test("found text is marked, also on slides that were never shown", async () => {
  await open(tenSlides);
  // The query is in lower case and still finds the text, which is returned as it was written.
  const matches = await viewer!.findText("slide 8");
  expect(matches).toEqual([{ matchIndex: 0, text: "Slide 8", location: { slide: 8 } }]);
  expect(await viewer!.findNext()).toEqual(matches[0]);
  const mark = () => container.querySelector("[data-overlay=highlight] mark");
  const written = () => container.querySelector('[data-slide-index="8"] span');
  // Going to the match brings slide 8 onto the page. Its text has to be there before the two can
  // be measured against each other.
  await expect.poll(written).not.toBeNull();
  const [marked, text] = [mark()!, written()!].map((element) => element.getBoundingClientRect());
  // A precision of 0 digits allows less than half a pixel of difference.
  expect(marked!.x).toBeCloseTo(text!.x, 0);
  expect(marked!.width).toBeCloseTo(text!.width, 0);
  viewer!.clearFind();
  expect(mark()).toBeNull();
});

test("a sound plays where it lies, until its slide has scrolled away", async () => {
  await open([{ elements: [sound] }, ...tenSlides], { mode: "main", enableMediaPlayback: true });
  await userEvent.click(container.querySelector("button")!);
  await expect.poll(() => container.querySelector("video")?.paused).toBe(false);
  // Kept, because the element leaves the page with its slide and could not be queried afterwards.
  const player = container.querySelector("video")!;
  viewer!.scrollToSlide(9);
  // Not polled: the sound has to stop with the scroll itself.
  expect(player.paused).toBe(true);
  viewer!.scrollToSlide(0);
  expect(container.querySelector("video")).toBeNull();
  expect(container.querySelector("button")).not.toBeNull();
});

test("a film that cannot be played says so in its place", async () => {
  const film = { ...sound, mediaPath: "film.wmv" };
  await open([{ elements: [film] }], { mode: "main", enableMediaPlayback: true });
  const button = container.querySelector("button")!;
  await userEvent.click(button);
  await expect.poll(() => button.textContent).toBe("⚠");
  expect(onError).toHaveBeenCalledOnce();
  // The error was expected, so it is cleared before the teardown checks the shared mock.
  onError.mockReset();
});

test("a clicked element is outlined where its slide shows it", async () => {
  await open(tenSlides, { mode: "main", enableElementSelection: true });
  // Nothing is marked as text here, so the context falls through to the clicked element.
  await userEvent.click(container.querySelector('[data-slide-index="1"] span')!);
  await expect
    .poll(() => viewer!.getSelectionContext())
    .toMatchObject({
      kind: "element",
      slideIndex: 1,
      text: "Slide 1",
    });
});
