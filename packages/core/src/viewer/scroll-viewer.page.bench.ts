// How smoothly 500 units are flung and zoomed, and how many pixels that takes. Each run
// prints the frames that came late, and those of a still page, which tell how busy the
// machine was.

import { bench } from "vitest";
import { PaintedDocument, PaintedUnitsViewer } from "./painted-units.fixture.ts";

const container = document.createElement("div");
container.style.cssText = "position:fixed;inset:0;width:1300px;height:800px";
document.body.append(container);
const viewer = new PaintedUnitsViewer(container);
await viewer.show(new PaintedDocument(500));
const { scrollHost } = viewer.list.viewport;
/** All that ever belonged to a slot, mounted or not. */
const canvases = new Set<HTMLCanvasElement>();

/** A frame and a half, at 60 frames a second. */
const lateMs = 25;

async function countLateFrames(frames: number, step: (index: number) => void): Promise<string> {
  let late = 0;
  let longest = 0;
  let pixels = 0;
  let last = await new Promise(requestAnimationFrame);
  for (let index = 0; index < frames; index++) {
    step(index);
    const now = await new Promise(requestAnimationFrame);
    if (now - last > lateMs) late++;
    longest = Math.max(longest, now - last);
    last = now;
    let held = 0;
    for (const { canvas } of viewer.list.slots.values()) canvases.add(canvas);
    for (const { width, height } of canvases) held += width * height;
    pixels = Math.max(pixels, held);
  }
  const megapixels = (pixels / 1e6).toFixed(1);
  return `${late} of ${frames} frames late, the longest ${Math.round(longest)} ms, ${megapixels} megapixels`;
}

const once = { iterations: 1, time: 0, warmupIterations: 1, warmupTime: 0 };

async function report(name: string, frames: number, step: (index: number) => void) {
  const still = await countLateFrames(frames, () => {});
  console.log(`${name}: ${await countLateFrames(frames, step)} (still: ${still})`);
}

bench(
  "flung through 500 units",
  () => {
    const { scrollHeight } = scrollHost;
    return report("flung", 120, (index) => {
      // Fast at first, and slower towards the end.
      scrollHost.scrollTop = scrollHeight * (1 - (1 - index / 120) ** 2);
    });
  },
  once,
);

bench(
  "zoomed in 30 steps",
  () =>
    report("zoomed", 30, (index) => {
      const { clientWidth, clientHeight } = scrollHost;
      const event = new WheelEvent("wheel", {
        ctrlKey: true,
        deltaY: index < 15 ? -30 : 30,
        clientX: clientWidth / 2,
        clientY: clientHeight / 2,
      });
      scrollHost.dispatchEvent(event);
    }),
  once,
);
