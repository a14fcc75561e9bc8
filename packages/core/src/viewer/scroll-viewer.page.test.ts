/*
 * Drives a viewer of painted units in a real page by scrolling, zooming, resizing, touching,
 * loading and searching, and reads the outcome from its slots and canvases. A test opens a viewer
 * in a fresh container, and the shared variable lets the cleanup destroy it. Painting is
 * asynchronous, so most outcomes are polled for. Where the order of paints matters, `beforePaint`
 * holds them back until the test lets them go.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UnitSlot } from "./page-slot.ts";
import { PaintedDocument, PaintedUnitsViewer } from "./painted-units.fixture.ts";

let container: HTMLElement;
let viewer: PaintedUnitsViewer | undefined;

beforeEach(() => {
  container = document.createElement("div");
  // Units are fitted into 960 px: the host's width less the insets and the scrollbar.
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:1000px;height:700px";
  document.body.append(container);
});

afterEach(() => {
  // The viewer goes first: the container must then be empty, which shows that it took away
  // whatever it had added.
  viewer?.destroy();
  expect(container.childElementCount).toBe(0);
  container.remove();
});

async function open(
  document: PaintedDocument,
  options: ConstructorParameters<typeof PaintedUnitsViewer>[1] = {},
): Promise<PaintedUnitsViewer> {
  // The given options come last, so a test can replace the width or ratio, even by undefined. The
  // viewer is stored before the wait, so that it can be used and destroyed after an opening that
  // fails.
  viewer = new PaintedUnitsViewer(container, { width: 960, dpr: 1, ...options });
  await viewer.show(document);
  return viewer;
}

function frame(): Promise<number> {
  return new Promise(requestAnimationFrame);
}

/** The units that have a slot, and that it shows them. */
function mountedUnits({ list }: PaintedUnitsViewer): number[] {
  // A Map keeps the order of insertion, which after scrolling need not be that of the units.
  const units = [...list.slots.keys()].sort((one, other) => one - other);
  for (const unit of units) {
    expect(list.slots.get(unit)!.textLayer?.textContent).toBe(`Unit ${unit + 1}`);
  }
  return units;
}

/**
 * Whether the mounted canvases are painted for the present zoom. It holds for units 960 wide at
 * one device pixel to a CSS pixel, and also when nothing is mounted, so callers that may have no
 * slots check that as well.
 */
function isSettled({ list: { slots, zoom } }: PaintedUnitsViewer): boolean {
  return [...slots.values()].every(
    ({ renderedScale, canvas }) =>
      renderedScale === zoom.scale && canvas.width === Math.round(960 * zoom.scale),
  );
}

test("a long document holds slots and pixels only for what is near the viewport", async () => {
  const seen = vi.fn();
  const { list } = await open(new PaintedDocument(500), { onVisibleUnit: seen });
  // Unit 0 ends at 556 px and unit 1 begins at 572, so both show in 700 px; unit 2 is the one kept
  // beyond them.
  expect(mountedUnits(viewer!)).toEqual([0, 1, 2]);
  expect(seen.mock.lastCall).toEqual([0, 500, true]);

  // Gathers slots by identity, to show that they are used again rather than made for each unit
  // passed.
  const everMounted = new Set<UnitSlot>(list.slots.values());
  for (let step = 1; step <= 40; step++) {
    list.viewport.scrollHost.scrollTop += 137 * step;
    await frame();
    for (const slot of list.slots.values()) everMounted.add(slot);
  }
  // 137 × (1 + … + 40) px lie 202 units of 556 px below the top.
  await expect.poll(() => mountedUnits(viewer!)).toEqual([201, 202, 203, 204]);
  expect(seen.mock.lastCall).toEqual([202, 500, true]);
  // A view of 700 px can touch three units, since one with both its gaps takes 540 + 32 = 572 px.
  // One more on each side makes five.
  expect(everMounted.size).toBeLessThanOrEqual(5);
  // At rest, slots without a unit hold no pixels.
  const pixelsHeld = () =>
    [...everMounted].reduce((sum, { canvas }) => sum + canvas.width * canvas.height, 0);
  await expect.poll(pixelsHeld).toBe(4 * 960 * 540);
  expect(list.viewport.scrollHost.querySelectorAll("canvas").length).toBe(4);

  // Beyond the end, the last unit is meant. The content is 16 + 500 × 556 = 278016 px high, so the
  // view stops at about 277316, which still lies in unit 498.
  viewer!.list.goTo(999);
  expect(viewer!.list.topUnit).toBe(498);
  await expect.poll(() => mountedUnits(viewer!)).toEqual([497, 498, 499]);
});

test("what is out of sight is painted after the last unit has come, or when the reader goes there", async () => {
  const document = new PaintedDocument(5);
  document.isLaidOut = false;
  const { list } = await open(document);
  // While layout goes on, the visible units are mounted without the one beyond them.
  expect(mountedUnits(viewer!)).toEqual([0, 1]);
  document.isLaidOut = true;
  viewer!.relayout();
  await expect.poll(() => mountedUnits(viewer!)).toEqual([0, 1, 2]);

  document.isLaidOut = false;
  // With the layout open again, a scroll of one pixel stands for a reader on the move, and unit 2
  // has to stay.
  list.viewport.scrollHost.scrollTop = 1;
  viewer!.relayout();
  await expect.poll(() => mountedUnits(viewer!)).toEqual([0, 1, 2]);
});

test("pages stay as sharp as the screen when the browser zooms", async () => {
  const { list } = await open(new PaintedDocument(3), { dpr: undefined });
  vi.stubGlobal("devicePixelRatio", 2);
  // Stubbing the ratio fires no event; the new height gives the viewer a resize to act on. Just
  // unit 0 shows in 350 px, and unit 1 is kept beyond it, hence two canvases of 960 × 2 pixels.
  container.style.height = "350px";
  const widths = () => [...list.slots.values()].map(({ canvas }) => canvas.width);
  await expect.poll(widths).toEqual([1920, 1920]);
  vi.unstubAllGlobals();
});

test("a page that fits the width has no scroll bar where the browser rounds widths", async () => {
  vi.stubGlobal("devicePixelRatio", 1.25);
  container.style.width = "800.6px";
  // Without a width the host's is used. Where scroll bars take no room, 800.6 px reads as 801;
  // half a pixel less makes 800.5 with the insets, which still fits.
  const { list } = await open(new PaintedDocument(3), { width: undefined });
  const { spacer } = list.viewport;
  expect(spacer.getBoundingClientRect().width).toBeLessThanOrEqual(800.6);
  vi.unstubAllGlobals();
});

test("wheel zoom keeps the point under the pointer, and paints once it rests", async () => {
  const onScaleChange = vi.fn();
  const document = new PaintedDocument(500);
  await open(document, { onScaleChange });
  viewer!.list.goTo(100);
  await expect.poll(() => isSettled(viewer!)).toBe(true);
  // Watched from here, after the first paints have settled, so that those don't count.
  const paint = vi.spyOn(document, "beforePaint");

  const pointer = { clientX: 600, clientY: 300 };
  // The same slot is measured throughout, so the unit must keep it while the zoom changes.
  const slot = viewer!.list.slots.get(100)!;
  const shareUnderPointer = () => {
    const { left, top, width, height } = slot.wrapper.getBoundingClientRect();
    return [(pointer.clientX - left) / width, (pointer.clientY - top) / height];
  };
  const wheel = (init: WheelEventInit) => {
    // The event has to be cancelable, or `defaultPrevented` would stay false whatever the viewer
    // did.
    const event = new WheelEvent("wheel", { ...pointer, cancelable: true, ...init });
    viewer!.list.viewport.scrollHost.dispatchEvent(event);
    return event.defaultPrevented;
  };
  // A plain wheel is left to the browser for scrolling. With Ctrl it is taken even when it moves
  // sideways, which changes no zoom.
  expect(wheel({ deltaY: -100 })).toBe(false);
  expect(wheel({ deltaX: 5, ctrlKey: true })).toBe(true);
  expect(onScaleChange).not.toHaveBeenCalled();

  // Out, which centres the unit, and in until it is wider than the host.
  for (const deltaY of [60, 60, -200, -200, -200, -10]) {
    const [x, y] = shareUnderPointer();
    expect(wheel({ deltaY, ctrlKey: true })).toBe(true);
    const [nowX, nowY] = shareUnderPointer();
    expect(nowY).toBeCloseTo(y!, 2);
    // A unit narrower than the host is centred, which moves it sideways under the pointer. Above
    // 1.1 it is at least 1056 px wide, more than the host's 1000, and the point can be held.
    if (viewer!.list.zoom.scale > 1.1) expect(nowX).toBeCloseTo(x!, 2);
    // The old canvas is stretched at once, though no new paint of the unit has begun.
    expect(slot.canvas.getBoundingClientRect().width).toBeCloseTo(960 * viewer!.list.zoom.scale, 0);
  }
  expect(onScaleChange).toHaveBeenCalledTimes(6);
  // Neighbours may be mounted and painted as the zoom changes, so the calls for unit 100 are
  // picked out.
  expect(paint.mock.calls.filter(([unit]) => unit === 100)).toEqual([]);
  await expect.poll(() => isSettled(viewer!)).toBe(true);
  expect(paint.mock.calls.filter(([unit]) => unit === 100)).toEqual([
    [100, Math.round(960 * viewer!.list.zoom.scale)],
  ]);
  expect(mountedUnits(viewer!)).toContain(100);
});

test("the zoom follows the container's width, and a zoom asked for early waits for one", async () => {
  container.style.width = "0px";
  const onScaleChange = vi.fn();
  // A width of 0 counts as not given, and the container has no room either, so nothing can be
  // mounted yet.
  await open(new PaintedDocument(5), { width: 0, onScaleChange });
  viewer!.list.zoom.setScale(1.5);
  expect(viewer!.list.zoom.getScale()).toBe(1.5);
  expect(viewer!.list.slots.size).toBe(0);

  const resize = async (width: number) => {
    container.style.width = `${width}px`;
    await expect.poll(() => viewer!.list.slots.size > 0 && isSettled(viewer!)).toBe(true);
    return viewer!.list.zoom.scale;
  };
  const fitted = (width: number) => {
    const { scrollHost } = viewer!.list.viewport;
    expect(scrollHost.offsetWidth).toBe(width);
    // The two default insets of 16 px are taken off the width before it is compared with a unit's.
    return (scrollHost.clientWidth - 32) / 960;
  };
  expect(await resize(800)).toBe(1.5);
  // The early zoom is announced once, when there is a width for it.
  expect(onScaleChange.mock.calls).toEqual([[1.5]]);
  // What is kept is the zoom relative to the fitted one. Without room for a scroll bar, 800 px
  // fits at 0.8 and the ratio is 1.875; 1000 px fits at about 1.008, which gives about 1.89.
  const ratio = 1.5 / fitted(800);
  await resize(1000);
  await expect.poll(() => viewer!.list.zoom.scale).toBeCloseTo(ratio * fitted(1000));
});

test.each([
  ["a zoom above the limit is held to it", 2, 5, 2],
  ["so is the zoom that would fit the width", 0.5, undefined, 0.5],
  ["the width can be fitted below the lower limit", 2, 0.01, 0.08],
])("%s", async (_name, zoomMax, requested, expected) => {
  // In the last case, 76.8 px fits a unit at 0.08, and a request for 0.01 is raised to that. Where
  // nothing is requested, the zoom is the fitted one: 1, held to 0.5.
  await open(new PaintedDocument(5), { width: expected === 0.08 ? 0.08 * 960 : 960, zoomMax });
  if (requested) viewer!.list.zoom.setScale(requested);
  expect(viewer!.list.zoom.getScale()).toBeCloseTo(expected);
});

test("a unit that changes while it is painted anew shows what it is at the end", async () => {
  const document = new PaintedDocument(1);
  await open(document);
  const finish: (() => void)[] = [];
  // Set after the opening, so that just the later paints wait, and end in the order the test
  // chooses.
  document.beforePaint = () => new Promise((resolve) => finish.push(resolve));
  viewer!.setScale(2);
  await expect.poll(() => finish.length).toBe(1);
  const changed = {};
  document.contents = [changed];
  document.publications.publish({ exact: true, complete: true });
  // Publishing starts the second paint at once, with the first still waiting.
  expect(finish).toHaveLength(2);
  // The overtaken paint ends first, and the slot must still come to show the changed content.
  finish[0]!();
  await frame();
  finish[1]!();
  await expect.poll(() => viewer!.list.slots.get(0)!.shown).toBe(changed);
  expect(isSettled(viewer!)).toBe(true);
});

test("a paint that ends after its unit has scrolled away leaves the slot alone", async () => {
  const document = new PaintedDocument(100);
  await open(document);
  const finish: (() => void)[] = [];
  document.beforePaint = (unit) =>
    unit < 3 ? new Promise((resolve) => finish.push(resolve)) : undefined;
  viewer!.list.zoom.setScale(0.9);
  await expect.poll(() => finish.length).toBe(3);
  viewer!.list.goTo(50);
  await expect.poll(() => isSettled(viewer!)).toBe(true);
  // Noted before the old paints are let go: none of them may exchange a canvas that now serves
  // another unit.
  const canvases = [...viewer!.list.slots.values()].map(({ canvas }) => canvas);
  for (const resolve of finish) resolve();
  await frame();
  // At 0.9 a unit is 486 px high, so 50 and 51 fill the view, with one more on each side.
  expect(mountedUnits(viewer!)).toEqual([49, 50, 51, 52]);
  expect([...viewer!.list.slots.values()].map(({ canvas }) => canvas)).toEqual(canvases);
});

test("a unit that fails to render fails the opening, and is reported later on", async () => {
  const onError = vi.fn();
  const document = new PaintedDocument(100);
  document.beforePaint = async (unit) => {
    if (unit === 1 || unit === 50) throw new Error(`no paint for ${unit}`);
  };
  // A failure during the opening rejects its promise and is kept from `onError`; the one met later
  // by scrolling has no promise to reject and goes there.
  await expect(open(document, { onError })).rejects.toThrow("no paint for 1");
  expect(onError).not.toHaveBeenCalled();
  viewer!.list.goTo(50);
  await expect.poll(() => onError.mock.calls).toEqual([[new Error("no paint for 50")]]);
});

test("of two loads the later one wins, and a destroyed viewer loads nothing", async () => {
  await open(new PaintedDocument(1));
  const [first, second] = [new PaintedDocument(2), new PaintedDocument(3)];
  // Both promises resolve, though the first document is dropped and destroyed.
  await Promise.all([viewer!.show(first), viewer!.show(second)]);
  expect(mountedUnits(viewer!)).toEqual([0, 1, 2]);
  expect([first.isDestroyed, second.isDestroyed]).toEqual([true, false]);

  const late = viewer!.show(new PaintedDocument(4));
  // The cleanup destroys this viewer again, so `destroy` has to bear being called twice.
  viewer!.destroy();
  await expect(late).rejects.toThrow("PaintedUnitsViewer is destroyed");
  expect(second.isDestroyed).toBe(true);
});

test("found text is highlighted wherever it is mounted, and stepping shows it", async () => {
  await open(new PaintedDocument(200));
  const marks = () =>
    Array.from(
      viewer!.list.viewport.scrollHost.querySelectorAll("mark"),
      (mark) => mark.dataset.active,
    );
  const overtaken = viewer!.findText("nothing");
  const found = (await viewer!.findText("unit 15")).map(({ location }) => location.unit);
  // The search ignores case and matches parts of numbers: "Unit 15", and "Unit 150" to "Unit 159".
  expect(found).toEqual([14, 149, 150, 151, 152, 153, 154, 155, 156, 157, 158]);
  expect(await overtaken).toEqual([]);
  // Units 0 to 2 are mounted and none of them matches, so there is nothing to mark yet.
  expect(marks()).toEqual([]);
  // Going back from the top wraps round to the last match. Unit 157 is mounted beside it and has a
  // mark that isn't active.
  expect((await viewer!.findPrev())?.location).toEqual({ unit: 158 });
  await expect.poll(marks).toEqual(["false", "true"]);
  expect((await viewer!.findNext())?.location).toEqual({ unit: 14 });
  await expect.poll(marks).toEqual(["true"]);
  // Another search begins where the reader is.
  viewer!.scrollToUnit(100);
  await viewer!.findText("unit 15");
  expect((await viewer!.findNext())?.location).toEqual({ unit: 149 });
  expect(await viewer!.findText("")).toEqual([]);
  expect(marks()).toEqual([]);
});

test("a document that breaks off is searched as far as it goes", async () => {
  const broken = new PaintedDocument(3);
  broken.layoutFailure = new Error("The rest can't be laid out");
  // The failure stands in the place of the last unit, so three units are counted and two have text
  // to search.
  broken.contents = [...broken.contents.slice(0, 2), broken.layoutFailure];
  const onVisibleUnit = vi.fn();
  viewer = new PaintedUnitsViewer(container, { onVisibleUnit });
  await viewer.show(broken);
  expect(onVisibleUnit).toHaveBeenLastCalledWith(0, 3, true);
  expect(await viewer.findText("unit")).toHaveLength(2);
});

test("a paint of an old zoom that ends late is stretched like any other", async () => {
  const document = new PaintedDocument(1);
  let finish = () => {};
  document.beforePaint = () =>
    new Promise((resolve) => {
      finish = resolve;
    });
  viewer = new PaintedUnitsViewer(container, { width: 960, dpr: 1 });
  const opened = viewer.show(document);
  await expect.poll(() => viewer!.list.slots.size).toBe(1);
  // Zoomed while the opening paint is held, which was begun for a width of 960.
  viewer.list.zoom.setScale(2);
  finish();
  await opened;
  const { canvas, renderedScale } = viewer.list.slots.get(0)!;
  expect([canvas.width, renderedScale]).toEqual([960, -1]);
  // The canvas still has 960 pixels across, but its style holds it to the size of its slot, which
  // is 1920 by 1080 at a zoom of 2.
  expect(canvas.getBoundingClientRect()).toMatchObject({ width: 1920, height: 1080 });
});

test("a later viewer of a document goes on where its reader was, at another width too", async () => {
  await open(new PaintedDocument(50));
  viewer!.setScale(0.5);
  viewer!.list.viewport.scrollHost.scrollTop = 5000;
  const place = viewer!.readingPlace!;
  const read = viewer!.mainUnit;
  viewer!.destroy();

  const growing = new PaintedDocument(50);
  const { contents } = growing;
  Object.assign(growing, { isLaidOut: false, contents: contents.slice(0, 2) });
  await open(growing, { width: 480 });
  // Not awaited yet: the place lies beyond the two units that have come, so the reader stays at
  // the top until the rest is published.
  const back = viewer!.goToPlace(place);
  expect(viewer!.mainUnit).toBe(0);
  Object.assign(growing, { isLaidOut: true, contents });
  growing.publications.publish({ exact: true, complete: true });
  await back;
  // The zoom is carried over relative to the width: 0.5 was half of what fits 960 px, and half of
  // what fits 480 px is 0.25.
  expect([viewer!.mainUnit, viewer!.getScale()]).toEqual([read, 0.25]);
});

test.each([
  ["a strip of the unit above doesn't count", 530, 1],
  ["nor does one of the unit below", 580, 1],
  ["at the end it is the last one, whatever fills more", 1e6, 9],
])("the unit that is being read fills most of the view: %s", async (_name, top, unit) => {
  await open(new PaintedDocument(10), { paddingBottom: 300 });
  // At 530, unit 0 has 26 px left in view and unit 1 shows whole. At 580, unit 1 has 532 px and
  // unit 2 has 152. The browser holds 1e6 to the end of the scroll range.
  viewer!.list.viewport.scrollHost.scrollTop = top;
  expect(viewer!.mainUnit).toBe(unit);
});

test("two fingers zoom what lies between them, and scroll it along", async () => {
  await open(new PaintedDocument(50));
  viewer!.setScale(1.5);
  viewer!.scrollToUnit(20);
  const { scrollHost } = viewer!.list.viewport;
  const touch = (type: string, ...xs: number[]) => {
    const touches = xs.map(
      (clientX, identifier) => new Touch({ target: scrollHost, identifier, clientX, clientY: 300 }),
    );
    const event = new TouchEvent(type, { touches, cancelable: true });
    scrollHost.dispatchEvent(event);
    return event.defaultPrevented;
  };
  const { wrapper } = viewer!.list.slots.get(20)!;
  const under = (x: number) => {
    const { left, top, width, height } = wrapper.getBoundingClientRect();
    return [(x - left) / width, (300 - top) / height];
  };
  const [x, y] = under(500);
  touch("touchstart", 400, 600);
  // The fingers go from 200 to 400 px apart, which doubles 1.5 to 3. Their middle goes from 500 to
  // 520, so what lay under 500 must now lie under 520.
  expect(touch("touchmove", 320, 720)).toBe(true);
  expect(viewer!.getScale()).toBeCloseTo(3);
  const [nowX, nowY] = under(520);
  expect([nowX, nowY]).toEqual([expect.closeTo(x!, 2), expect.closeTo(y!, 2)]);
  // One finger is no pinch, so the browser is left to scroll with it.
  expect(touch("touchmove", 320)).toBe(false);
});
